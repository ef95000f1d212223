#include "platform/file_dialog.h"

#include <unistd.h>

#include <mutex>

#include "base/text.h"
#include "platform/process.h"

namespace quv::platform {
namespace {

namespace fs = std::filesystem;
using Answer = std::function<std::optional<fs::path>(const FileQuestion&)>;

std::mutex answer_mutex;
Answer test_answer;

/// "quvCAD drawing | *.quvcad *.QUVCAD": the dialog's patterns know letter case.
std::string filter_argument(const FileFilter& filter) {
    std::string text = "--file-filter=" + replace_all(filter.name, "|", " ") + " |";
    for (const std::string& extension : filter.extensions) {
        text += extension == "*" ? " *"
                                 : " *." + ascii_lower(extension) + " *." + ascii_upper(extension);
    }
    return text;
}

std::optional<fs::path> show_dialog(const FileQuestion& question, const fs::path& start) {
    std::vector<std::string> arguments = {"zenity", "--file-selection", "--title=" + question.title,
                                          "--filename=" + start.string()};
    if (question.save) arguments.push_back("--save");
    for (const FileFilter& filter : question.filters) arguments.push_back(filter_argument(filter));
    Result<Finished> finished = run_program(arguments);
    if (!finished || finished->status != 0) return std::nullopt;
    std::string& path = finished->output;
    if (path.ends_with('\n')) path.pop_back();
    if (path.empty()) return std::nullopt;
    return path;
}

bool may_replace(const fs::path& file) {
    std::error_code ignored;
    if (!fs::exists(file, ignored)) return true;
    const Result<Finished> finished = run_program(
        {"zenity", "--question", "--no-markup", "--title=Replace file",
         "--text=" + message("\"{}\" exists already. Replace it?", file.filename().string())});
    return finished && finished->status == 0;
}

}  // namespace

// The dialog does not tell which filter was chosen; saving offers only one.
fs::path with_extension(fs::path file, const std::vector<FileFilter>& filters) {
    if (file.has_extension() || filters.empty() || filters[0].extensions.empty()) return file;
    const std::string& extension = filters[0].extensions[0];
    return extension == "*" ? file : file += "." + extension;
}

std::optional<fs::path> ask_for_file(const FileQuestion& question) {
    {
        const std::lock_guard lock(answer_mutex);
        if (test_answer) {
            const std::optional<fs::path> chosen = test_answer(question);
            return chosen && question.save ? with_extension(*chosen, question.filters) : chosen;
        }
    }
    fs::path start = question.folder / question.name;
    for (;;) {
        const std::optional<fs::path> chosen = show_dialog(question, start);
        if (!chosen || !question.save) return chosen;
        const fs::path file = with_extension(*chosen, question.filters);
        if (may_replace(file)) return file;
        start = file;
    }
}

bool has_file_dialog() {
    {
        const std::lock_guard lock(answer_mutex);
        if (test_answer) return true;
    }
    const std::string folders = environment("PATH").value_or("/usr/bin:/bin");
    for (const std::string_view folder : split(folders, ':')) {
        if (::access((fs::path(folder) / "zenity").c_str(), X_OK) == 0) return true;
    }
    return false;
}

void answer_file_questions(Answer answer) {
    const std::lock_guard lock(answer_mutex);
    test_answer = std::move(answer);
}

}  // namespace quv::platform
