#pragma once

#include <atomic>
#include <cstddef>
#include <filesystem>

#include "platform/file_dialog.h"

namespace quv::random_use {

/// The files beside a drawing: other drawings to attach, and tables to link. Every
/// question for a file is answered by one of them.
class FilesBeside {
  public:
    FilesBeside();
    ~FilesBeside();
    FilesBeside(const FilesBeside&) = delete;

    /// By which file the next question is answered.
    void choose(std::size_t number) { chosen_ = number; }
    /// The drawings change: each gets what the next one had.
    void save_others();

  private:
    std::filesystem::path folder_;
    std::size_t saved_ = 0;
    std::atomic<std::size_t> chosen_ = 0;  // the question comes from a thread of its own
    platform::AutomaticAnswers answers_;
};

}  // namespace quv::random_use
