#pragma once

#include <filesystem>

namespace quv::session {

/// Gives the process empty folders for its home, temporary and working folder, and deletes them at
/// the end. The folder `files`, if it exists, is copied into the working folder.
class Sandbox {
  public:
    explicit Sandbox(const std::filesystem::path& files = {});
    ~Sandbox();
    Sandbox(const Sandbox&) = delete;
    Sandbox& operator=(const Sandbox&) = delete;

  private:
    std::filesystem::path root_;
};

}  // namespace quv::session
