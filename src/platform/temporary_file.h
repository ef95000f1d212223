#pragma once

#include <sys/stat.h>

#include <optional>
#include <utility>

#include "platform/files.h"

namespace quv::platform {

/// A file that stands somewhere, as it was when somebody looked.
struct PresentFile {
    fs::path path;
    struct stat info;
    /// Whether it is there now, unchanged.
    bool is_at(const fs::path& place) const;
    bool still_stands() const { return is_at(path); }
};
/// What stands there, if anything does.
Result<std::optional<PresentFile>> find_present(const fs::path& place);

/// Where that can't be told, they differ.
bool have_same_content(const fs::path& a, const fs::path& b);

/// A file beside its place, or what has stood there. It is deleted in the end unless it is left.
class TemporaryFile {
  public:
    explicit TemporaryFile(fs::path place) : place_(std::move(place)) {}
    TemporaryFile(const TemporaryFile&) = delete;
    ~TemporaryFile();

    bool stands() const { return !path_.empty(); }
    const fs::path& path() const { return path_; }
    fs::path leave() { return std::exchange(path_, {}); }

    /// Writes and flushes it, for those who have access to `old`.
    Outcome write(const Content& content, const std::optional<PresentFile>& old);
    /// Another name for a present file, or a copy of it.
    Outcome link_or_copy(const PresentFile& present);
    /// "Plan-replaced1.quvcad", or with the next number that is free.
    Outcome take_name(const MissedFile& names);

    struct Exchange {
        const MissedFile* names = nullptr;  // it has one of these, and so has what comes out
        const Cancellation* cancellation = nullptr;
    };
    /// The file comes to a place, and what stood there gets its name, whoever has written that
    /// last. A place where nothing stood leaves nothing here.
    Outcome change_places(const fs::path& place, const Exchange& how);
    /// Takes that back.
    Outcome change_back(const fs::path& place);

  private:
    template <class Make>
    int create(const Make& make);
    std::optional<Outcome> replace(const PresentFile& present, const Exchange& how);

    fs::path place_, path_;
};

}  // namespace quv::platform
