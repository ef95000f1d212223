#pragma once

#include <filesystem>

namespace quv::session {

/// Gives the process an empty home folder, working folder and folder for temporary files. Deletes
/// them when this object is destroyed. If the folder `files` exists, its contents are copied into
/// the working folder.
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
