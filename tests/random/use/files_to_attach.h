#pragma once

#include <atomic>
#include <cstddef>
#include <filesystem>

#include "platform/file_dialog.h"

namespace quv::random_use {

/// Files that the program can open during a session: two drawings to attach and two tables to link.
/// As long as this object exists, it answers each file dialog for opening with one of these files.
class FilesToAttach {
  public:
    FilesToAttach();
    ~FilesToAttach();
    FilesToAttach(const FilesToAttach&) = delete;

    /// Chooses whether the first or the second file answers the next file dialog.
    void choose(std::size_t number) { chosen_ = number; }
    /// Exchanges the contents of the two drawings on the disk, as if another user had saved both.
    void save_others();

  private:
    std::filesystem::path folder_;
    std::size_t saved_ = 0;
    std::atomic<std::size_t> chosen_ = 0;  // atomic, as another thread reads it
    platform::AutomaticAnswers answers_;
};

}  // namespace quv::random_use
