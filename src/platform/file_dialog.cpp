/*
 * Asks the user for a file by running zenity and waiting for its result. For a save,
 * `ask_for_file` completes the chosen name and asks before replacing a file; after a refusal it
 * shows the dialog again, starting from that name. While `automatic_answer` holds a function, this
 * function answers instead and no program is started.
 */
#include "platform/file_dialog.h"

#include <algorithm>
#include <mutex>

#include "base/text.h"
#include "platform/process.h"

namespace quv::platform {
namespace {

namespace fs = std::filesystem;

// Guards `automatic_answer` and stays locked while that function runs. So the function must not
// call `ask_for_file` itself.
std::mutex answer_mutex;
AutomaticAnswers::Answer automatic_answer;

/// Returns the dialog's argument for a filter. It lists each extension twice, such as "*.quvcad
/// *.QUVCAD", since the dialog distinguishes letter case.
std::string filter_argument(const FileFilter& filter) {
    // The first "|" separates the name from the patterns, so the name itself must not contain one.
    std::string text = "--file-filter=" + replace_all(filter.name, "|", " ") + " |";
    for (const std::string& extension : filter.extensions) {
        text += extension == "*" ? " *"
                                 : " *." + ascii_lower(extension) + " *." + ascii_upper(extension);
    }
    return text;
}

Result<FileAnswer> show_dialog(const FileQuestion& question, const fs::path& start,
                               const std::stop_token& stop) {
    // The dialog program returns this number when the user cancels. Its default number for this
    // would also stand for an error, such as a missing display.
    constexpr int cancelled = 77;
    // `env` sets the two variables for the dialog program only, not for this process.
    std::vector<std::string> arguments = {"env",
                                          message("ZENITY_CANCEL={}", cancelled),
                                          message("ZENITY_ESC={}", cancelled),
                                          "zenity",
                                          "--file-selection",
                                          "--title=" + question.title,
                                          "--filename=" + start.string()};
    if (question.save) arguments.push_back("--save");
    for (const FileFilter& filter : question.filters) arguments.push_back(filter_argument(filter));
    Result<Finished> finished = run_program(arguments, stop);
    if (!finished) return Failure{finished.reason()};
    if (finished->status == cancelled) return FileAnswer();
    std::string& path = finished->output;
    // Removes just the line break that the dialog adds after the path.
    if (path.ends_with('\n')) path.pop_back();
    if (finished->status != 0 || path.empty()) return Failure{"There is no file dialog."};
    return FileAnswer(path);
}

bool may_replace(const fs::path& file, const std::stop_token& stop) {
    std::error_code ignored;
    if (!fs::exists(file, ignored)) return true;
    const Result<Finished> finished = run_program(
        {"zenity", "--question", "--no-markup", "--title=Replace file",
         "--text=" + message("\"{}\" exists already. Replace it?", file.filename().string())},
        stop);
    // Only a clear yes permits the replacement. A refusal, or a question that could not be shown,
    // leaves the file alone.
    return finished && finished->status == 0;
}

}  // namespace

bool has_extension(const fs::path& file, const std::vector<std::string>& extensions) {
    // `extension()` includes the point and takes only the last part: "plan.tar.gz" gives ".gz".
    const std::string own = file.extension().string();
    return std::ranges::any_of(extensions, [&](const std::string& extension) {
        return extension == "*" || equal_ignoring_case(own, "." + extension);
    });
}

fs::path complete_name(fs::path file, const FileQuestion& question, std::size_t filter) {
    // A name without an extension is never refused, even if `refused` contains "*", so "plan"
    // still gets one.
    const bool refused = file.has_extension() && has_extension(file, question.refused);
    const bool belongs = std::ranges::any_of(question.filters, [&](const FileFilter& kind) {
        return has_extension(file, kind.extensions);
    });
    if (question.filters.empty() || refused || belongs) return file;
    const std::vector<std::string>& extensions = question.filters[filter].extensions;
    // Appends to the whole name instead of replacing what follows the last point. The extension
    // can't be "*" here, since that would have matched every name above.
    return extensions.empty() ? file : file += "." + extensions[0];
}

bool has_file_dialog() { return has_program("zenity"); }

Result<FileAnswer> ask_for_file(const FileQuestion& question, const std::stop_token& stop) {
    {
        const std::lock_guard lock(answer_mutex);
        if (automatic_answer) {
            const FileAnswer chosen = automatic_answer(question);
            // An automatic answer for a save gets its extension like a user's, but an existing
            // file causes no question.
            return chosen && question.save ? complete_name(*chosen, question) : chosen;
        }
    }
    fs::path start = question.folder / question.name;
    for (;;) {
        const Result<FileAnswer> chosen = show_dialog(question, start, stop);
        if (!chosen || !*chosen || !question.save) return chosen;
        // The dialog doesn't tell which filter the user has chosen, so the first one gives the
        // extension.
        const fs::path file = complete_name(**chosen, question);
        if (may_replace(file, stop)) return FileAnswer(file);
        start = file;
    }
}

AutomaticAnswers::AutomaticAnswers(Answer answer) : before_(std::move(answer)) {
    const std::lock_guard lock(answer_mutex);
    // After the swap, `before_` holds the former function, which the destructor swaps back. Nested
    // objects must therefore end in reverse order.
    before_.swap(automatic_answer);
}

AutomaticAnswers::~AutomaticAnswers() {
    const std::lock_guard lock(answer_mutex);
    before_.swap(automatic_answer);
}

}  // namespace quv::platform
