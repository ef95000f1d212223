#include "app/files/autosave.h"

#include <locale.h>
#include <wctype.h>
#include <algorithm>
#include <cwctype>

#include "base/numbers.h"
#include "base/text.h"
#include "platform/clock.h"
#include "platform/files.h"
#include "platform/process.h"

namespace quv {

namespace fs = std::filesystem;

void AutosaveFile::discard() {
    // In this order: a worker that moves its file here afterwards sees the mark.
    discarded = true;
    std::error_code ignored;
    fs::remove(path, ignored);
}

namespace autosave {
namespace {

constexpr std::string_view extension = ".quvcad", recovered = "recovered-";
constexpr char beside = '+';

/// The tables of this locale know every script, whatever the user's own is. They are read
/// at the start, since files are also named when the program has broken down.
const locale_t all_scripts = ::newlocale(LC_CTYPE_MASK, "C.UTF-8", nullptr);

bool is_letter_or_digit(char32_t character) {
    if (character < 0x80) return std::isalnum(static_cast<int>(character)) != 0;
    return !all_scripts || ::iswalnum_l(static_cast<wint_t>(character), all_scripts);
}

/// Takes "-4120" off the end of the text.
std::optional<std::uint64_t> take_number(std::string_view& text) {
    const std::size_t dash = text.rfind('-');
    if (dash == text.npos) return {};
    const auto number = parse_whole<std::uint64_t>(text.substr(dash + 1));
    if (number) text = text.substr(0, dash);
    return number;
}

void drop_marks(std::string_view& stem) {
    while (stem.starts_with(recovered)) stem.remove_prefix(recovered.size());
    while (stem.ends_with(beside)) stem.remove_suffix(1);
}

/// The name beside which later files of the same drawing stand.
std::string first_name(const RecoveryEntry& entry) {
    std::string stem = entry.file.stem().string();
    while (stem.ends_with(beside)) stem.pop_back();
    return stem;
}

fs::path marked(fs::path file) {
    return file.replace_filename(file.stem().string() + beside + std::string(extension));
}

bool stands(const fs::path& file) {
    std::error_code ignored;
    return fs::exists(fs::symlink_status(file, ignored));
}

/// Of files in the order of their age.
std::vector<RecoveryEntry> newest_of_each_drawing(std::vector<RecoveryEntry> files) {
    std::vector<RecoveryEntry> drawings;
    for (RecoveryEntry& file : files) {
        const auto newer = std::ranges::find(drawings, first_name(file), first_name);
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

}  // namespace

Result<fs::path> folder() {
    return platform::private_folder(platform::temporary_folder() / "quvCAD-autosave");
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

std::string file_name(std::string_view drawing, std::uint64_t serial) {
    // Names have at most 255 bytes, "recovered-" and the numbers included.
    constexpr std::size_t longest = 160;
    return message("{}-{}-{}{}", start_of(sanitize_file_stem(drawing), longest), serial,
                   platform::process_id(), extension);
}

fs::path name_beside(const fs::path& earlier) {
    fs::path name = marked(earlier);
    while (stands(name)) name = marked(name);
    return name;
}

std::vector<RecoveryEntry> files_of_ended_programs(const std::vector<fs::path>& own_files) {
    std::vector<RecoveryEntry> found;
    const Result<fs::path> place = folder();
    if (!place) return found;
    std::error_code error;
    for (fs::directory_iterator entry(*place, error), end; !error && entry != end;
         entry.increment(error)) {
        const fs::path& file = entry->path();
        if (file.extension() != extension || !platform::is_plain_file_in(file, *place) ||
            std::ranges::find(own_files, file) != own_files.end() || platform::is_locked(file)) {
            continue;
        }
        found.push_back({file, changed_at(file)});
    }
    std::ranges::sort(found, std::ranges::greater(), &RecoveryEntry::time);
    return newest_of_each_drawing(std::move(found));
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

RecoveredFile take_newest(const fs::path& file) {
    const platform::FileLock lock = platform::lock_file(file);
    const std::string whole = file.stem().string();
    std::string_view name = whole;
    drop_marks(name);
    take_number(name);  // of the process that has ended
    for (std::uint64_t number = take_number(name).value_or(1);; ++number) {
        std::string taken(recovered);
        taken += name;
        taken += message("-{}-{}{}", number, platform::process_id(), extension);
        const fs::path place = file.parent_path() / taken;
        if (stands(marked(place))) continue;  // left by another drawing
        // A second name, unlike a move, never replaces what has it already.
        std::error_code error;
        fs::create_hard_link(file, place, error);
        if (error == std::errc::file_exists) continue;
        if (error) return {file, lock};
        fs::remove(file, error);
        return {place, lock};
    }
}

}  // namespace

RecoveredFile take_for_recovery(const RecoveryEntry& entry) {
    RecoveredFile taken = take_newest(entry.file);
    for (const fs::path& older : entry.older) {
        const platform::FileLock lock = platform::lock_file(older);
        if (!lock) continue;  // another program was faster
        const fs::path place = name_beside(taken.path);
        std::error_code error;
        fs::rename(older, place, error);
        taken.older.push_back({error ? older : place, lock});
    }
    return taken;
}

}  // namespace autosave
}  // namespace quv
