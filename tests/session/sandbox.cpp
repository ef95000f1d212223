/*
 * Creates a new folder tree, points the process at it and removes it in the end. The environment
 * and the working folder belong to the whole process, so a Sandbox must be created before the
 * program that is to run in it.
 */
#include "session/sandbox.h"

#include <cstdlib>

#include "session/session.h"

namespace quv::session {

namespace fs = std::filesystem;

Sandbox::Sandbox(const fs::path& files) {
    std::string name = (fs::temp_directory_path() / "quvcad-session-XXXXXX").string();
    if (!mkdtemp(name.data())) throw ScriptError{"There is no place for temporary files."};
    root_ = name;
    for (const char* part : {"home", "tmp", "work"}) fs::create_directory(root_ / part);
    // This comes before the change of the working folder, on which a relative `files` depends.
    if (fs::is_directory(files)) fs::copy(files, root_ / "work", fs::copy_options::recursive);
    setenv("HOME", (root_ / "home").c_str(), 1);
    // The path is relative, so that messages that contain it are the same in every run.
    setenv("TMPDIR", "../tmp", 1);
    for (const char* other : {"XDG_CONFIG_HOME", "XDG_DATA_HOME", "XDG_CACHE_HOME",
                              "QUVCAD_PLOT_DIR", "QUVCAD_UPDATE_URL"}) {
        unsetenv(other);
    }
    fs::current_path(root_ / "work");
}

Sandbox::~Sandbox() {
    // Errors are dropped, since a destructor must not throw.
    std::error_code ignored;
    fs::current_path("/", ignored);
    fs::remove_all(root_, ignored);
}

}  // namespace quv::session
