#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <string>
#include <vector>

namespace quv::platform {

struct FileFilter {
    std::string name;                     // "quvCAD drawing"
    std::vector<std::string> extensions;  // "quvcad", without the point
};

struct FileQuestion {
    bool save = false;
    std::string title;
    std::vector<FileFilter> filters;
    std::filesystem::path folder;
    std::string name;  // proposed
};

/// Asks with the desktop's own dialog and waits for the answer; absent when the
/// user cancels. A save name without an extension gets the chosen filter's, and
/// the user is asked before a file is replaced.
std::optional<std::filesystem::path> ask_for_file(const FileQuestion& question);
/// Whether the desktop has such a dialog; without one the program shows its own.
bool has_file_dialog();

/// A name without an extension gets the first filter's.
std::filesystem::path with_extension(std::filesystem::path file,
                                     const std::vector<FileFilter>& filters);

/// Answers instead of a person, for tests: called for every question.
void answer_file_questions(
    std::function<std::optional<std::filesystem::path>(const FileQuestion&)> answer);

}  // namespace quv::platform
