#pragma once

#include <filesystem>
#include <functional>
#include <optional>
#include <stop_token>
#include <string>
#include <vector>

#include "base/result.h"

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
    /// A save name may also end in one of these, or in any ("*"), which the command
    /// refuses: the user hears why instead of getting a name with two endings.
    std::vector<std::string> refused = {};
};

/// Whether the desktop has a dialog of its own for such questions.
bool has_file_dialog();

/// Asks with the desktop's own dialog and waits for the answer; absent when the
/// user cancels, a failure when there is no such dialog or it can't run. A save name
/// is complete (`complete_name`), and the user is asked before a file is replaced. Who waits no
/// longer closes the dialog.
using FileAnswer = std::optional<std::filesystem::path>;
Result<FileAnswer> ask_for_file(const FileQuestion& question, const std::stop_token& stop = {});

/// Whether a file's name ends in one of these, whatever the letter case; "*" stands
/// for every name.
bool has_extension(const std::filesystem::path& file, const std::vector<std::string>& extensions);
/// A save name as it was typed or chosen, with the extension of a filter unless it has
/// one that belongs there: "Plan v1.2" becomes "Plan v1.2.quvcad".
std::filesystem::path complete_name(std::filesystem::path file, const FileQuestion& question,
                                    std::size_t filter = 0);

/// Answers instead of a person, for tests: called for every question as long as it lives.
/// Without a function the person is asked.
class AutomaticAnswers {
  public:
    using Answer = std::function<FileAnswer(const FileQuestion&)>;
    explicit AutomaticAnswers(Answer answer);
    ~AutomaticAnswers();
    AutomaticAnswers(const AutomaticAnswers&) = delete;
    AutomaticAnswers& operator=(const AutomaticAnswers&) = delete;

  private:
    Answer before_;
};

}  // namespace quv::platform
