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
    std::string name;                     // for the user, such as "quvCAD drawing"
    std::vector<std::string> extensions;  // such as "quvcad", without the point
};

struct FileQuestion {
    bool save = false;
    std::string title;
    std::vector<FileFilter> filters;
    std::filesystem::path folder;
    std::string name;  // the file name that the dialog proposes
    /// Extensions that the command refuses to write; "*" stands for any. If the user types a name
    /// with such an extension, it stays as it is: "plan.xyz" doesn't become "plan.xyz.dxf". So the
    /// command can tell the user why it refuses the extension.
    std::vector<std::string> refused = {};
};

/// Whether the desktop has a file dialog that the program can use.
bool has_file_dialog();

/// The file that the user has chosen, or nothing if he has cancelled the dialog.
using FileAnswer = std::optional<std::filesystem::path>;
/// Shows the desktop's file dialog and waits for the answer. Fails if there is no dialog or it
/// can't run. The name for a save gets its extension (`complete_name`), and the user is asked
/// before a file is replaced. `stop` closes the dialog.
Result<FileAnswer> ask_for_file(const FileQuestion& question, const std::stop_token& stop = {});

/// Whether a file's name ends in one of the extensions, in any letter case. "*" stands for every
/// name.
bool has_extension(const std::filesystem::path& file, const std::vector<std::string>& extensions);
/// Returns the name for a save with the extension of a filter, unless it already has an extension
/// that fits: "Plan v1.2" becomes "Plan v1.2.quvcad". `filter` is the index of the filter.
std::filesystem::path complete_name(std::filesystem::path file, const FileQuestion& question,
                                    std::size_t filter = 0);

/// Answers file dialogs in place of the user, for tests. `answer` is called for every question as
/// long as this object lives. An empty function lets the dialogs appear.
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
