#include "base/fonts/fonts.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <utility>

#include "base/fonts/embedded_font.h"
#include "base/fonts/font_face.h"
#include "base/fonts/system_fonts.h"
#include "base/fonts/text_order.h"
#include "base/run_with_timeout.h"

namespace quv::fonts {
namespace {

/// Returns the content of a font file, or an empty text if it can't be read.
std::string read_font(const std::string& path) {
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(path, error);
    std::string bytes(error ? 0 : size, '\0');
    std::ifstream(path, std::ios::binary)
        .read(bytes.data(), static_cast<std::streamsize>(bytes.size()));
    return bytes;
}

FacePtr load_face(const std::string& family) {
    static const FacePtr fallback = Face::open(embedded_font(), 0, default_family);
    if (family == default_family) return fallback;
    const std::optional<FontFile> file = find_system_font(family);
    if (!file) return fallback;
    // Font files stay in memory until the program ends, since faces refer to them. A large file may
    // hold several families.
    static auto* files = new std::map<std::string, std::string>;
    const auto [kept, is_new] = files->try_emplace(file->path);
    // Reading the file has a time limit: a font in the home folder may be on a network disk that
    // doesn't answer. When the time is up, "DejaVu Sans" replaces the family until the program
    // ends. The file isn't read again later, since a plot would then have another font than the
    // window.
    if (is_new)
        kept->second =
            run_with_timeout([path = file->path] { return read_font(path); }).value_or("");
    const FacePtr face = Face::open(kept->second, file->index, family);
    return face ? face : fallback;
}

/// The run that a character of a line belongs to, and the character's writing direction.
struct StoredLetter {
    /// Special values of `run`, which is otherwise an index in the line's list of `Run` objects.
    /// `with_last`: the character is drawn as one glyph with the character before it, and belongs
    /// to that character's run. `none`: nothing is drawn for the character.
    static constexpr std::size_t with_last = std::string::npos, none = with_last - 1;
    std::size_t run = with_last;
    int level = 0;
};

bool begins_or_ends_part(char32_t character) {
    return (character >= 0x202A && character <= 0x202E) ||
           (character >= 0x2066 && character <= 0x2069);
}

/// Appends Unicode's control characters for a change of the writing direction. Directions are
/// nested: text at an even level runs from left to right, and at an odd level from right to left.
/// Level -1 is outside of all nested parts.
void append_direction_controls(std::u32string& stored, int from, int to) {
    for (; from > to; --from) stored += U'\u202C';
    for (; from < to; ++from) stored += from % 2 == 0 ? U'\u202E' : U'\u202D';
}

/// Fills `Run::stored`, the text that SVG files contain, for all runs of a line. An SVG viewer
/// arranges each run without knowing the runs beside it. So two kinds of invisible characters are
/// added:
///
/// - Control characters tell the direction of each character, if the line runs in both directions.
/// - Joiners tell that a letter at the end of a run is joined to a letter of the next run.
void fill_stored_texts(std::string_view line, std::vector<StoredLetter> letters,
                       std::vector<Run>& runs) {
    constexpr int outside = -1;
    const bool is_parted = runs.size() > 1;
    // For each run: how deeply writing directions are nested at the end of the text written so far.
    // Empty if the run needs no control characters for its direction.
    std::vector<std::optional<int>> levels(runs.size());
    const auto first = std::ranges::find_if(
        letters, [](StoredLetter letter) { return letter.run != StoredLetter::with_last; });
    std::size_t run = first == letters.end() ? StoredLetter::none : first->run;
    for (StoredLetter& letter : letters) {
        if (letter.run == StoredLetter::with_last) letter.run = run;
        run = letter.run;
        if (is_parted && run != StoredLetter::none && letter.level > 0) levels[run] = outside;
    }
    run = StoredLetter::none;
    const auto write = [&](std::u32string_view part, int level) {
        if (run == StoredLetter::none) return;
        if (levels[run])
            append_direction_controls(runs[run].stored, *std::exchange(levels[run], level), level);
        runs[run].stored += part;
    };
    char32_t last = 0;
    for (std::size_t at = 0; at < line.size();) {
        const StoredLetter letter = letters[at];
        const char32_t character = next_character(line, at);
        if (character == soft_hyphen || (is_parted && begins_or_ends_part(character))) continue;
        if (letter.run != run) {
            const bool is_joined = are_joined(last, character);
            if (is_joined) write(U"\u200D", letter.level);
            run = letter.run;
            if (is_joined) write(U"\u200D", letter.level);
        }
        write({&character, 1}, letter.level);
        if (character < 0x300 || !is_mark(character)) last = character;
    }
    // If a run has control characters for the writing direction, it ends with an invisible
    // character (U+200E). Otherwise SVG viewers could show the blanks at the end of the run on its
    // other side.
    for (run = 0; run < runs.size(); ++run) {
        if (!levels[run]) continue;
        write(U"\u200E", *levels[run]);
        write({}, outside);
    }
    if (runs.size() == 1 && begins_leftwards(line))
        runs[0].stored = U'\u202B' + runs[0].stored + U"\u200F\u202C";
}

}  // namespace

FacePtr face(std::string_view family) {
    // The mutex and the map are never destroyed: workers may still measure text while the program
    // ends.
    static auto* mutex = new std::mutex;
    static auto* faces = new std::map<std::string, FacePtr, std::less<>>;
    const std::lock_guard lock(*mutex);
    auto found = faces->find(family);
    if (found == faces->end()) {
        std::string name(family);
        FacePtr loaded = load_face(name);
        found = faces->emplace(std::move(name), std::move(loaded)).first;
    }
    return found->second;
}

const Glyph& glyph(const Face& face, char32_t character) { return face.entry(character).glyph; }

FacePtr face_with(char32_t character) {
    FacePtr found = face(default_family);
    if (found->has(character)) return found;
    for (const std::string& family : families_with(letters_of(character)[0])) {
        found = face(family);
        if (found->has(character)) return found;
    }
    return nullptr;
}

bool is_listed(const Face& face, char32_t character) {
    const std::lock_guard lock(freetype_mutex());
    return FT_Get_Char_Index(face.freetype(), character) != 0;
}

std::string_view file_bytes(const Face& face) { return face.bytes(); }
int index_in_file(const Face& face) { return face.index(); }
const std::string& family_name(const Face& face) { return face.family(); }

double font_size_for_height(const Face& face, double height) {
    return height * face.units_per_em() / face.capital_height();
}

std::vector<Run> runs(const FacePtr& face, std::string_view line) {
    std::vector<Run> runs;
    std::vector<StoredLetter> letters(line.size());  // index: offset of a character's first byte
    double place = 0;
    bool gap = true;
    for (const ShownCharacter& shown : shown_order(line)) {
        letters[shown.begin].level = shown.level;
        if (shown.form == 0) continue;
        const Face::Entry& entry = face->entry(shown.form);
        const FacePtr& source = entry.glyph.lender ? entry.glyph.lender : face;
        const bool shows = entry.glyph.number != 0 || !entry.glyph.contours.empty();
        if (shows && (gap || runs.back().face != source)) runs.push_back({source, place, {}, {}});
        if (shows) runs.back().characters += shown.form;
        letters[shown.begin].run = shows ? runs.size() - 1 : StoredLetter::none;
        if (shown.form != soft_hyphen) gap = !shows;
        place += entry.advance / face->capital_height();
    }
    fill_stored_texts(line, std::move(letters), runs);
    return runs;
}

double line_width(std::string_view family, std::string_view line, double height) {
    // Keeps the last face, since a thread measures many lines of the same style in a row.
    thread_local std::string last_family;
    thread_local FacePtr last_face;
    if (!last_face || last_family != family) {
        last_face = face(family);
        last_family = family;
    }
    return last_face->width(line, height);
}

std::vector<std::string> families() {
    std::vector<std::string> names = system_families();
    names.emplace_back(default_family);
    std::sort(names.begin(), names.end());
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

}  // namespace quv::fonts
