#include "platform/files.h"

#include <gtest/gtest.h>
#include <sys/stat.h>
#include <unistd.h>

#include <algorithm>

#include "platform/system_call.h"

namespace quv::platform {
namespace {

/// An empty folder for one test.
class Files : public testing::Test {
  protected:
    void SetUp() override {
        std::string name = (fs::temp_directory_path() / "quvcad-test-XXXXXX").string();
        ASSERT_NE(::mkdtemp(name.data()), nullptr);
        folder = name;
    }
    void TearDown() override {
        fail_file_operation(0);
        fs::remove_all(folder);
    }
    fs::path make(const char* name, std::string_view content) const {
        EXPECT_TRUE(replace_file(folder / name, content));
        return folder / name;
    }
    std::vector<std::string> names() const {
        std::vector<std::string> result;
        for (const auto& entry : fs::directory_iterator(folder)) {
            result.push_back(entry.path().filename().string());
        }
        std::sort(result.begin(), result.end());
        return result;
    }
    static std::string content(const fs::path& path) {
        const Result<std::string> read = read_file(path);
        return read ? *read : "<" + read.reason() + ">";
    }
    static mode_t mode(const fs::path& path) {
        struct stat info {};
        ::stat(path.c_str(), &info);
        return info.st_mode & 0777;
    }
    fs::path folder;
};

TEST_F(Files, WhateverFailsTheTargetIsTheOldFileOrTheNewOne) {
    const fs::path target = make("plan", "old"), backup = folder / "plan.bak";
    int step = 0;
    for (bool reached = true; reached;) {
        ASSERT_TRUE(replace_file(target, "old"));
        fail_file_operation(++step);
        const Outcome outcome = replace_file(target, "new", {.backup = backup});
        reached = operations_until_failure == 0;
        fail_file_operation(0);
        EXPECT_TRUE(content(target) == "new" || (!outcome && content(target) == "old")) << step;
        for (const std::string& name : names()) {
            EXPECT_TRUE(name == "plan" || name == "plan.bak") << name;
        }
    }
    EXPECT_GT(step, 10);
    EXPECT_EQ(content(backup), "old");
}

TEST_F(Files, TheBackupIsTheFileAsItWasBeforeTheSave) {
    const fs::path target = make("plan", "1"), backup = folder / "plan.bak";
    for (const char* next : {"2", "3"}) {
        const std::string before = content(target);
        ASSERT_TRUE(replace_file(target, next, {.backup = backup}));
        EXPECT_EQ(content(target), next);
        EXPECT_EQ(content(backup), before);
    }
    ASSERT_TRUE(replace_file(folder / "fresh", "1", {.backup = folder / "fresh.bak"}));
    EXPECT_EQ(names(), (std::vector<std::string>{"fresh", "plan", "plan.bak"}));
}

TEST_F(Files, AProtectedFileStaysAsItIs) {
    const fs::path target = make("plan", "old"), backup = folder / "plan.bak";
    ::chmod(target.c_str(), 0444);
    for (int i = 0; i < 2; ++i) {  // the second time the backup is there already
        const Outcome outcome = replace_file(target, "new", {.backup = backup});
        ASSERT_FALSE(outcome);
        EXPECT_EQ(outcome.reason(), "Permission denied");
        EXPECT_EQ(content(target), "old");
        EXPECT_EQ(names(), (std::vector<std::string>{"plan", "plan.bak"}));
    }
}

TEST_F(Files, ModeAndLinksStay) {
    const fs::path target = make("plan", "old"), link = folder / "link";
    ::chmod(target.c_str(), 0640);
    fs::create_symlink("plan", link);
    ASSERT_TRUE(replace_file(link, "new"));
    EXPECT_TRUE(fs::is_symlink(link));
    EXPECT_EQ(content(target), "new");
    EXPECT_EQ(mode(target), 0640u);

    fs::create_symlink("later", folder / "dangling");
    ASSERT_TRUE(replace_file(folder / "dangling", "x"));
    EXPECT_EQ(content(folder / "later"), "x");

    fs::create_symlink("loop", folder / "loop");
    EXPECT_FALSE(replace_file(folder / "loop", "x"));
}

TEST_F(Files, LongNamesAndStrangeTargets) {
    const std::string longest(255, 'n');
    EXPECT_TRUE(replace_file(folder / longest, "x"));
    EXPECT_EQ(content(folder / longest), "x");
    EXPECT_FALSE(replace_file(folder, "x"));
    EXPECT_FALSE(replace_file(folder / "missing" / "plan", "x"));
    ASSERT_EQ(::mkfifo((folder / "pipe").c_str(), 0600), 0);
    EXPECT_FALSE(replace_file(folder / "pipe", "x"));
    EXPECT_EQ(content(folder / "pipe"), "<Not a regular file>");  // and does not wait
    EXPECT_EQ(content(folder), "<Is a directory>");
    EXPECT_EQ(content(folder / "missing"), "<No such file or directory>");
    EXPECT_GT(content("/proc/self/status").size(), 100u);
}

TEST_F(Files, APrivateFolderIsOursAlone) {
    const fs::path wanted = folder / "saves";
    ASSERT_TRUE(private_folder(wanted));
    EXPECT_EQ(mode(wanted), 0700u);
    ::chmod(wanted.c_str(), 0777);
    EXPECT_EQ(*private_folder(wanted), wanted);
    EXPECT_EQ(mode(wanted), 0700u);

    // Where a link or a file is in the way, a folder beside it serves.
    fs::create_directory_symlink(wanted, folder / "link");
    const fs::path beside = folder / ("link-" + std::to_string(::geteuid()));
    EXPECT_EQ(*private_folder(folder / "link"), beside);
    EXPECT_EQ(mode(beside), 0700u);
    fs::remove(beside);
    make(beside.filename().c_str(), "");
    EXPECT_FALSE(private_folder(folder / "link"));
}

TEST_F(Files, PlainFilesInAFolder) {
    const fs::path file = make("a", "");
    fs::create_symlink("a", folder / "link");
    fs::create_directory(folder / "sub");
    EXPECT_TRUE(is_plain_file_in(file, folder));
    EXPECT_TRUE(is_plain_file_in(folder / "sub" / ".." / "a", folder));
    EXPECT_FALSE(is_plain_file_in(file, folder / "sub"));
    EXPECT_FALSE(is_plain_file_in(folder / "link", folder));
    EXPECT_FALSE(is_plain_file_in(folder / "sub", folder));
    EXPECT_FALSE(is_plain_file_in(folder / "missing", folder));
}

}  // namespace
}  // namespace quv::platform
