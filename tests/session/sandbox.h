#pragma once

#include <filesystem>

namespace quv::session {

/// Empty folders for one run; gone afterwards. `files` are copied to where it works.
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
