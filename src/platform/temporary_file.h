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
// Now the temporary file contains the version that was really replaced: version X, not version 1.
// The caller (replace_file.cpp) looks at this version. It deletes the version, makes it the backup,
// or keeps it as "plan-replaced1.quvcad". Some disks can't exchange names. temporary_file.cpp tells
// what is done there.
namespace quv::platform {

/// A file that exists: its path, and the size, times and permissions that `find_present` has read.
struct PresentFile {
    fs::path path;
    struct stat info;
    /// Whether the file at the path `place` is this file. Compares the size and the time of the
    /// last change with those in `info`.
    bool is_at(const fs::path& place) const;
    bool is_unchanged() const { return is_at(path); }
};
/// Returns the file at the path `place`, or nothing if there is none. Fails if the path leads to a
/// folder or a device.
Result<std::optional<PresentFile>> find_present(const fs::path& place);

/// Whether two files have the same content. Returns false if one of them can't be read.
bool have_same_content(const fs::path& a, const fs::path& b);

/// The temporary file of a save. At first, it contains the new version. After `change_places`, it
/// contains the old version. The destructor deletes the file, unless `release` was called.
class TemporaryFile {
  public:
    /// `place` is the path of the file that the save replaces. The name of the temporary file is
    /// made from this path.
    explicit TemporaryFile(fs::path place) : place_(std::move(place)) {}
    TemporaryFile(const TemporaryFile&) = delete;
    ~TemporaryFile();

    /// Whether there is a temporary file now.
    bool exists() const { return !path_.empty(); }
    const fs::path& path() const { return path_; }
    /// Returns the path of the temporary file. The destructor won't delete the file any more.
    fs::path release() { return std::exchange(path_, {}); }

    /// Creates the temporary file, writes the content and flushes it to the disk. If the save
    /// replaces a file (`old`), the new file gets the permissions of the old one.
    Outcome write(const Content& content, const std::optional<PresentFile>& old);
    /// Creates the temporary file from an existing file: as a second name (a hard link), or as a
    /// copy.
    Outcome link_or_copy(const PresentFile& present);
    /// Renames the temporary file to the first free name of `names`, such as
    /// "plan-replaced1.quvcad".
    Outcome take_name(const KeepRule& names);

    /// Options of `change_places`.
    struct Exchange {
        /// The rule for the name under which the old file is kept, such as "plan-replaced1.quvcad".
        /// Null if a temporary name is enough. Before `change_places`, the caller must call
        /// `take_name` with the same rule.
        const KeepRule* names = nullptr;
        const Cancellation* cancellation = nullptr;
    };
    /// Moves the temporary file to the path `place`. If there is a file at this path, the two files
    /// exchange their names, and the old file is the temporary file from now on. Otherwise there is
    /// no temporary file any more.
    Outcome change_places(const fs::path& place, const Exchange& how);
    /// Undoes `change_places`. The file at `place` becomes the temporary file again. If it has
    /// replaced an old file, that file gets its path back.
    Outcome change_back(const fs::path& place);

  private:
    template <class Make>
    int create(const Make& make);
    std::optional<Outcome> replace(const PresentFile& present, const Exchange& how);

    fs::path place_, path_;
};

}  // namespace quv::platform
