#pragma once

#include <gtest/gtest.h>

#include <filesystem>
#include <fstream>
#include <thread>

#include "app/files/files.h"
#include "platform/files.h"
#include "typing.h"
#include "variable.h"

namespace quv {

namespace fs = std::filesystem;

/// Base class of tests with files. Each test has a folder of its own, `root`. The program reads its
/// settings from there, and writes its autosaves there.
class FilesTest : public testing::Test {
  protected:
    ~FilesTest() override {
        platform::fail_file_operation(0);
        fs::remove_all(root);
    }

    static void finish_jobs(App& app) {
        while (app.jobs.running()) {
            app.jobs.take_results(app);
            std::this_thread::yield();
        }
    }
    static std::string content(const fs::path& file) { return *platform::read_file(file); }
    static void write(const fs::path& file, std::string_view text) { std::ofstream(file) << text; }
    static std::size_t objects_in(const fs::path& file) {
        Typing reader;
        files::open(reader.app, file);
        finish_jobs(reader.app);
        return reader.doc().entities.live_count();
    }

    static fs::path new_folder() {
        std::string name = (fs::temp_directory_path() / "quvcad-test-XXXXXX").string();
        return ::mkdtemp(name.data());
    }

    const fs::path root = new_folder();
    const Variable temporary{"TMPDIR", root}, home{"HOME", root};
};

}  // namespace quv
