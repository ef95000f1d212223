#include "app/files/autosave.h"

#include <locale.h>
#include <wctype.h>
#include <algorithm>
#include <cwctype>
#include <ranges>
#include <utility>

#include "base/numbers.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/process.h"

namespace quv {

namespace fs = std::filesystem;

void AutosaveFile::discard() {
    // `discarded` is set before the file is removed. If a job writes the file after the removal,
    // the job finds `discarded` set and removes the file itself.
    discarded = true;
    std::error_code ignored;
    fs::remove(path, ignored);
}

namespace autosave {
namespace {

constexpr std::string_view extension = ".quvcad", recovered = "recovered-";
constexpr char beside = '+';

/// A locale that knows the letters of all scripts, whatever the user's own locale is. It is loaded
/// at the start of the program, since autosaves also need names after a crash.
const locale_t all_scripts = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);

bool is_letter_or_digit(char32_t character) {
    if (character < 0x80) return std::isalnum(static_cast<int>(character)) != 0;
    return !all_scripts || ::iswalnum_l(static_cast<wint_t>(character), all_scripts);
}

/// Removes a number such as "-4120" from the end of a text and returns it. If the text ends in no
/// number, returns nothing and leaves the text unchanged.
std::optional<std::uint64_t> take_number(std::string_view& text) {
    const std::size_t dash = text.rfind('-');
    if (dash == text.npos) return {};
    const auto number = parse_whole<std::uint64_t>(text.substr(dash + 1));
    if (number) text = text.substr(0, dash);
    return number;
}

/// Removes the marks of an autosave from its file name: "recovered-" at the start, and each "+" at
/// the end. `stem` is the name without extension. "recovered-Plan-3-4120+" becomes "Plan-3-4120".
void drop_marks(std::string_view& stem) {
    while (stem.starts_with(recovered)) stem.remove_prefix(recovered.size());
    while (stem.ends_with(beside)) stem.remove_suffix(1);
}

/// Returns the path that the first autosave of a drawing has, without its extension. Each later
/// autosave of the same drawing has one "+" more at the end of its name. So "Plan-3-4120++.quvcad"
/// gives "Plan-3-4120".
fs::path first_name(const fs::path& file) {
    const std::string stem = file.stem().string();
    return file.parent_path() / stem.substr(0, stem.find_last_not_of(beside) + 1);
}

/// Returns the name for the next autosave of the same drawing, which has one "+" more:
/// "Plan-3-4120.quvcad" gives "Plan-3-4120+.quvcad".
fs::path marked(fs::path file) {
    return file.replace_filename(file.stem().string() + beside + std::string(extension));
}

bool stands(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(file, ignored));
}

std::vector<RecoveryEntry> newest_of_each_drawing(std::vector<RecoveryEntry> files) {
    // Each later autosave of a drawing has one "+" more, so the longest name is the newest. The
    // times of the files may be wrong, if the clock was set back.
    std::ranges::sort(files, std::ranges::greater(),
                      [](const RecoveryEntry& entry) { return entry.file.native().size(); });
    std::vector<RecoveryEntry> drawings;
    for (RecoveryEntry& file : files) {
        const auto newer =
            std::ranges::find(drawings, first_name(file.file),
                              [](const RecoveryEntry& entry) { return first_name(entry.file); });
        if (newer == drawings.end()) {
            drawings.push_back(std::move(file));
        } else {
            newer->older.push_back(std::move(file.file));
        }
    }
    return drawings;
}

std::chrono::system_clock::time_point changed_at(const fs::path& file) {
    std::error_code ignored;
    const fs::file_time_type time = fs::last_write_time(file, ignored);
    return std::chrono::time_point_cast<std::chrono::system_clock::duration>(
        std::chrono::file_clock::to_sys(time));
}

fs::path wanted_folder() { return platform::temporary_folder() / "quvCAD-autosave"; }

/// Whether `name` is free for the first autosave of a drawing. Later autosaves of the drawing have
/// the same name with one "+" more each, so these names must be free, too. Asks the system for one
/// name after the other. Listing the folder would take memory from the heap, which may be damaged
/// after a crash.
Result<bool> is_free(fs::path name, const std::vector<fs::path>& taken) {
    // The first autosave of a drawing, which has no "+" in its name, may have been deleted while
    // later ones still exist. So the loop also looks for files that have up to 9 "+" in their
    // names.
    constexpr int most_marks = 9;
    for (int marks = 0; marks <= most_marks; ++marks, name = marked(name)) {
        std::error_code error;
        const fs::file_type present = fs::symlink_status(name, error).type();
        if (present == fs::file_type::none) return Failure{error.message()};
        if (present != fs::file_type::not_found || std::ranges::count(taken, name)) return false;
    }
    return true;
}

/// Returns a free file name for an autosave, such as "Plan-3-4120.quvcad". `start` is "Plan",
/// `number` is 3, and 4120 is the id of this process. Counts `number` up while the name is in
/// `taken`, or belongs to a file of an ended process that had the same id.
Result<fs::path> free_name(const fs::path& folder, std::string_view start, std::uint64_t number,
                           const std::vector<fs::path>& taken = {}) {
    for (;; ++number) {
        const fs::path name =
            folder / message("{}-{}-{}{}", start, number, platform::process_id(), extension);
        const Result<bool> free = is_free(name, taken);
        if (!free) return Failure{free.reason()};
        if (*free) return name;
    }
}

}  // namespace

Result<fs::path> folder() { return platform::private_folder(wanted_folder()); }

fs::path trace_file() {
    const Result<fs::path> beside = folder();
    return beside ? *beside / message("breakdown-{}.txt", platform::process_id()) : fs::path();
}

bool is_in_folder(const fs::path& file) {
    return std::ranges::any_of(
        platform::private_folders(wanted_folder()),
        [&](const fs::path& folder) { return platform::is_plain_file_in(file, folder); });
}

std::string sanitize_file_stem(std::string_view name) {
    std::string stem;
    for (std::size_t at = 0; at < name.size();) {
        const char32_t character = next_character(name, at);
        const bool stays = character == ' ' || character == '-' || character == '_' ||
                           is_letter_or_digit(character);
        append_utf8(stem, stays ? character : U'_');
    }
    return stem;
}

std::string stem_for(std::string_view drawing) {
    // A file name has at most 255 bytes. 160 bytes for the name of the drawing leave enough for
    // everything else in the file name, such as "recovered-" and the id of the process.
    constexpr std::size_t longest = 160;
    return std::string(start_of(sanitize_file_stem(drawing), longest));
}

Result<fs::path> new_file(const fs::path& folder, std::string_view drawing, std::uint64_t serial,
                          const std::vector<fs::path>& taken) {
    return free_name(folder, stem_for(drawing), serial, taken);
}

fs::path later_name(const fs::path& earlier) {
    fs::path name = marked(earlier);
    while (stands(name)) name = marked(name);
    return name;
}

std::vector<RecoveryEntry> files_of_ended_programs(const std::vector<fs::path>& own_files) {
    std::vector<RecoveryEntry> found;
    for (const fs::path& folder : platform::private_folders(wanted_folder())) {
        std::error_code error;
        for (fs::directory_iterator entry(folder, error), end; !error && entry != end;
             entry.increment(error)) {
            const fs::path& file = entry->path();
            if (file.extension() == extension && platform::is_plain_file_in(file, folder) &&
                !std::ranges::count(own_files, file) && !platform::is_locked(file)) {
                found.push_back({file, changed_at(file)});
            }
        }
    }
    std::vector<RecoveryEntry> drawings = newest_of_each_drawing(std::move(found));
    std::ranges::sort(drawings, std::ranges::greater(), &RecoveryEntry::time);
    return drawings;
}

void remove_unfinished_files() {
    for (const fs::path& folder : platform::private_folders(wanted_folder())) {
        platform::remove_temporary_files_in(folder);
    }
}

std::string shown_name(const fs::path& file) {
    const std::string stem = clean_utf8(file.stem().string());
    return stem.substr(0, stem.rfind('-'));
}

std::string age(std::chrono::system_clock::duration since) {
    const auto seconds =
        std::max<std::int64_t>(std::chrono::duration_cast<std::chrono::seconds>(since).count(), 0);
    if (seconds < 3600) return message("{} min ago", seconds / 60);
    if (seconds < 86400) return message("{} h ago", seconds / 3600);
    return message("{} days ago", seconds / 86400);
}

std::string recovered_name(std::string_view stem) {
    drop_marks(stem);
    if (take_number(stem)) take_number(stem);
    return clean_utf8(stem);
}

namespace {

/// Returns a new name for an autosave of an ended process that this process takes over. The id of
/// this process replaces that of the ended one: "Plan-3-4120.quvcad" gives
/// "recovered-Plan-3-5300.quvcad" in process 5300.
Result<fs::path> recovery_name(const fs::path& file) {
    const std::string stem = file.stem().string();
    std::string_view name = stem;
    drop_marks(name);
    take_number(name);  // removes the id of the ended process from the name
    const std::uint64_t number = take_number(name).value_or(1);
    return free_name(file.parent_path(), std::string(recovered) + std::string(name), number);
}

/// Renames a file and returns its new path. If the new name can't be given, returns the old path.
fs::path give_name(const fs::path& file, const fs::path& name) {
    // Unlike renaming, a hard link never replaces a file that already has this name.
    std::error_code error;
    fs::create_hard_link(file, name, error);
    if (error) return file;
    fs::remove(file, error);
    return name;
}

}  // namespace

RecoveredFile take_for_recovery(const RecoveryEntry& entry) {
    Result<fs::path> name = recovery_name(entry.file);
    const auto take = [&](const fs::path& file) {
        const platform::FileLock lock = platform::lock_file(file);
        if (!name) return RecoveredFile{file, lock};
        return RecoveredFile{give_name(file, std::exchange(*name, marked(*name))), lock};
    };
    // The autosaves of a drawing get the same name, except for the number of "+" at its end. The
    // newest file gets the most, so the oldest one is renamed first.
    std::vector<RecoveredFile> others;
    for (const fs::path& older : entry.older | std::views::reverse) {
        if (platform::is_locked(older)) continue;  // another program has taken the file over
        others.insert(others.begin(), take(older));
    }
    RecoveredFile newest = take(entry.file);
    newest.others = std::move(others);
    return newest;
}

}  // namespace autosave
}  // namespace quv
