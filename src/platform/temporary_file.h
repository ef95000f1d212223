#pragma once

#include <sys/stat.h>

#include <optional>
#include <utility>

#include "platform/files.h"

// A save must replace a file without losing anything. A disk may fail at any step, the program may
// end at any step, and another user may save the same file at the same moment. Whatever happens,
// the file must be whole: the old version or the new one. And a version that another user has just
// saved must not disappear unseen.
//
// So a save has two steps:
//
// 1. `write` writes the new version to a temporary file in the same folder.
// 2. `change_places` exchanges the names of the two files. The file system does this in one step.
//
// An example:
//
//                                        plan.quvcad   .plan.quvcad.4120-0.tmp
//   before the save                      version 1     -
//   after `write`                        version 1     version 2
//   another user saves version X         version X     version 2
//   after `change_places`                version 2     version X
//
// The temporary file now holds what was really replaced, not what was there when the save began.
// The caller (replace_file.cpp) looks at this version. It deletes the version, makes it the backup,
// or keeps it as "plan-replaced1.quvcad". temporary_file.cpp tells what is done on disks that can't
// exchange names.
namespace quv::platform {

/// A file as it was when `find_present` looked at it.
struct PresentFile {
    fs::path path;
    struct stat info;
    /// Whether the file at `place` is this file: whether it has the size and the time of the last
    /// change that `info` contains.
    bool is_at(const fs::path& place) const;
    bool is_unchanged() const { return is_at(path); }
};
/// Returns the file at the path `place`, or nothing if there is none. Fails if the path leads to a
/// folder or a device.
Result<std::optional<PresentFile>> find_present(const fs::path& place);

/// Whether two files have the same content. Returns false if one of them can't be read.
bool have_same_content(const fs::path& a, const fs::path& b);

/// The temporary file of a save. At first it holds the new version, and after `change_places` the
/// old one. The destructor deletes the file, unless `release` was called.
class TemporaryFile {
  public:
    /// `place` is the file to be replaced. The temporary file gets its name from it.
    explicit TemporaryFile(fs::path place) : place_(std::move(place)) {}
    TemporaryFile(const TemporaryFile&) = delete;
    ~TemporaryFile();

    /// Whether there is a temporary file now.
    bool exists() const { return !path_.empty(); }
    const fs::path& path() const { return path_; }
    /// Returns the path. The destructor won't delete the file any more.
    fs::path release() { return std::exchange(path_, {}); }

    /// Creates the file, writes the content and flushes it to the disk. If there is an old file,
    /// the new one gets its permissions.
    Outcome write(const Content& content, const std::optional<PresentFile>& old);
    /// Creates the temporary file as a second name (a hard link) of a present file, or as a copy of
    /// it.
    Outcome link_or_copy(const PresentFile& present);
    /// Renames the file to the first free name of `names`, such as "plan-replaced1.quvcad".
    Outcome take_name(const KeepRule& names);

    /// Options of `change_places`.
    struct Exchange {
        /// The permanent names of which the old file gets one, such as "plan-replaced1.quvcad".
        /// Null if a temporary name is enough for the old file. With permanent names, `take_name`
        /// must be called before `change_places`. It gives the new file a permanent name, and the
        /// old file receives this name when the two files exchange theirs.
        const KeepRule* names = nullptr;
        const Cancellation* cancellation = nullptr;
    };
    /// Moves this file to `place`. If there is a file at `place`, it gets the temporary name, and
    /// this object holds that file from now on. Otherwise this object no longer holds a file.
    Outcome change_places(const fs::path& place, const Exchange& how);
    /// Undoes `change_places`: the file at `place` comes back to this object, and the file that
    /// this object holds goes back to `place`.
    Outcome change_back(const fs::path& place);

  private:
    template <class Make>
    int create(const Make& make);
    std::optional<Outcome> replace(const PresentFile& present, const Exchange& how);

    fs::path place_, path_;
};

}  // namespace quv::platform
