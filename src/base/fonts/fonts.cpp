#include "base/fonts/fonts.h"

#include <algorithm>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>
#include <span>

#include "base/fonts/embedded_font.h"
#include "base/fonts/font_face.h"
#include "base/fonts/system_fonts.h"
#include "base/fonts/text_order.h"
#include "base/in_time.h"

namespace quv::fonts {
namespace {

/// Empty when it can't be read.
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
    // Kept for the life of the program, like the faces. Large ones have several families.
    static auto* files = new std::map<std::string, std::string>;
    const auto [kept, is_new] = files->try_emplace(file->path);
    // Fonts may lie in a home folder that has fallen silent. The fallback then stays, so that
    // screen and paper agree.
    if (is_new)
        kept->second = in_time([path = file->path] { return read_font(path); }).value_or("");
    const FacePtr face = Face::open(kept->second, file->index, family);
    return face ? face : fallback;
}

struct StoredLetter {
    /// What has no form of its own goes with the letter before it.
    static constexpr std::size_t with_last = std::string::npos, none = with_last - 1;
    std::size_t run = with_last;
    bool leftwards = false;
};

/// Gives each run its part of a line. Where that goes on in another run, marks say how letters are
/// joined, and which way numbers, blanks and brackets run that take their direction from others.
void store(std::string_view line, std::span<const StoredLetter> letters, std::vector<Run>& runs) {
    constexpr std::size_t none = StoredLetter::none;
    const bool to_left = begins_leftwards(line);
    const std::u32string_view along = to_left ? leftward_mark : rightward_mark;
    std::size_t run = none;
    std::u32string_view before = along, after;
    std::u32string guides;  // before the first letter
    char32_t last = 0;
    for (std::size_t at = 0; at < line.size();) {
        const StoredLetter letter = letters[at];
        const char32_t character = next_character(line, at);
        if (character == soft_hyphen) continue;
        const std::u32string_view own = mark_like(character);
        if (letter.run == StoredLetter::with_last) {
            (run == none ? guides : runs[run].stored) += character;
        } else {
            if (letter.run != run) {
                const std::u32string_view joined = are_joined(last, character) ? U"\u200D" : U"";
                if (run != none) runs[run].stored.append(joined).append(after);
                run = letter.run;
                if (run != none) {
                    std::u32string& stored = runs[run].stored;
                    if (!stored.empty()) stored += along;  // other runs stand between
                    const bool turned = own.empty() && before != along;
                    stored.append(guides).append(turned ? before : U"").append(joined);
                }
                guides.clear();
            }
            if (run != none) runs[run].stored += character;
            after = !own.empty() || letter.leftwards == to_left ? U""
                    : to_left                                   ? rightward_mark
                                                                : leftward_mark;
            if (character < 0x300 || !is_mark(character)) last = character;
        }
        if (!own.empty()) before = own;
    }
    if (run != none && runs.size() > 1) runs[run].stored += after;
    if (!to_left) return;
    // The mark at the end keeps blanks before it on the left.
    for (Run& part : runs) part.stored = U'\u202B' + part.stored + U"\u200F\u202C";
}

}  // namespace

FacePtr face(std::string_view family) {
    // Never destroyed: workers may still measure text while the program ends.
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
    std::vector<StoredLetter> letters(line.size());  // by where they begin
    double place = 0;
    bool gap = true;
    for (const ShownCharacter& shown : shown_order(line)) {
        if (shown.form == 0) continue;
        const Face::Entry& entry = face->entry(shown.form);
        const FacePtr& source = entry.glyph.lender ? entry.glyph.lender : face;
        const bool shows = entry.glyph.number != 0 || !entry.glyph.contours.empty();
        if (shows && (gap || runs.back().face != source)) runs.push_back({source, place, {}, {}});
        if (shows) runs.back().characters += shown.form;
        letters[shown.begin] = {shows ? runs.size() - 1 : StoredLetter::none, shown.leftwards};
        if (shown.form != soft_hyphen) gap = !shows;
        place += entry.advance / face->capital_height();
    }
    store(line, letters, runs);
    return runs;
}

double line_width(std::string_view family, std::string_view line, double height) {
    // Workers measure many lines of one style after the other.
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
