/*
 * Finds, loads and measures fonts for drawing. face() keeps one Face for each family name it was
 * asked for, and a Face keeps an Entry for each character it has met. A lookup goes through
 * entry(), which reads a known character without a lock and otherwise calls add() to make it: from
 * the face itself, from the default font, or as a sign for a missing character. Entries are
 * neither replaced nor freed, so references to them stay valid. One mutex guards the calls to
 * FreeType, another the map of faces.
 */
#include "base/fonts.h"

#include <algorithm>
#include <array>
#include <atomic>
#include <filesystem>
#include <fstream>
#include <map>
#include <mutex>

#include "base/embedded_font.h"
#include "base/font_outline.h"
#include "base/system_fonts.h"
#include "base/text.h"
#include FT_TRUETYPE_TABLES_H

namespace quv::fonts {
namespace {

/// FreeType is used by one thread at a time; what it gives is kept.
std::mutex& freetype_mutex() {
    static auto* mutex = new std::mutex;
    return *mutex;
}
FT_Library library() {
    static const FT_Library library = [] {
        FT_Library made = nullptr;
        FT_Init_FreeType(&made);
        return made;
    }();
    return library;
}

// The height of the capitals in font units. Without a usable value in the font it is 72% of the
// em, so 1474 for 2048 units. It is at least 1, because other code divides by it.
double capital_height(FT_Face face) {
    const auto* table = static_cast<const TT_OS2*>(FT_Get_Sfnt_Table(face, FT_SFNT_OS2));
    if (table && table->version >= 2 && table->version != 0xFFFF && table->sCapHeight > 0) {
        return table->sCapHeight;
    }
    return std::max(1, face->units_per_EM * 72 / 100);
}

}  // namespace

class Face {
  public:
    /// `bytes` stay valid as long as the face; null when they are no font.
    static FacePtr open(std::string_view bytes, int index) {
        // Held until the constructor has run, since that reads the OS/2 table through FreeType.
        // FreeType doesn't copy `bytes`, hence the rule above.
        const std::lock_guard lock(freetype_mutex());
        FT_Face face = nullptr;
        if (FT_New_Memory_Face(library(), reinterpret_cast<const FT_Byte*>(bytes.data()),
                               static_cast<FT_Long>(bytes.size()), index, &face) != 0) {
            return nullptr;
        }
        // Fonts that consist of bitmaps alone have no outlines to flatten, and widths are
        // calculated from the units per em.
        if (!FT_IS_SCALABLE(face) || face->units_per_EM == 0) {
            FT_Done_Face(face);
            return nullptr;
        }
        return FacePtr(new Face(bytes, face));
    }

    std::string_view bytes() const { return bytes_; }

    /// One character: its outline, and its advance in font units.
    struct Entry {
        Glyph glyph;
        double advance = 0;
    };
    const Entry& entry(char32_t character) const {
        // Values beyond Unicode would index past the end of `pages_`, so they become the
        // replacement character.
        if (character > 0x10FFFF) character = 0xFFFD;
        // The high bits choose the page and the low eight the place: U+0416 is place 22 of page 4.
        // Acquire pairs with the release in add(), so a thread that sees a pointer also sees the
        // finished object behind it.
        Page* page = pages_[character / page_size].load(std::memory_order_acquire);
        if (page) {
            const Entry* known = (*page)[character % page_size].load(std::memory_order_acquire);
            if (known) return *known;
        }
        return add(character);
    }

    double width(std::string_view line, double height) const {
        double units = 0;
        for (std::size_t at = 0; at < line.size();)
            units += entry(next_character(line, at)).advance;
        // A line of 3000 units at height 5 is 10 wide if the capitals are 1500 units high.
        return units * height / capital_height_;
    }

  private:
    static constexpr std::size_t page_size = 256;
    using Page = std::array<std::atomic<const Entry*>, page_size>;

    Face(std::string_view bytes, FT_Face face)
        : bytes_(bytes), face_(face), capital_height_(capital_height(face)) {}

    const Entry& add(char32_t character) const {
        // Made before the lock is taken, because load() and missing() lock the same mutex, which
        // isn't recursive. Two threads may therefore make the same entry, and the later one drops
        // its own.
        const Entry* made = make(character);
        const std::lock_guard lock(freetype_mutex());
        std::atomic<Page*>& page = pages_[character / page_size];
        if (!page.load()) page.store(new Page{}, std::memory_order_release);
        std::atomic<const Entry*>& place = (*page.load())[character % page_size];
        if (const Entry* known = place.load()) {  // another thread was quicker
            delete made;
            return *known;
        }
        place.store(made, std::memory_order_release);
        return *made;
    }

    const Entry* make(char32_t character) const {
        if (Entry* own = load(character)) return own;
        // face() locks the map of faces and may then lock FreeType in open(). So this call must
        // not be made with the FreeType lock held.
        static const FacePtr fallback = face(default_family);
        if (fallback.get() != this) {
            if (Entry* other = fallback->load(character)) {
                // The glyph's advance is in text heights, while the entry needs units of this
                // face, not of the fallback. An advance of 0.8 becomes 1200 if capitals here are
                // 1500 units high.
                other->advance = other->glyph.advance * capital_height_;
                return other;
            }
        }
        return new Entry(missing(character));
    }

    /// Null when the face lacks the character.
    Entry* load(char32_t character) const {
        const std::lock_guard lock(freetype_mutex());
        const FT_UInt number = FT_Get_Char_Index(face_, character);
        return number == 0 ? nullptr : new Entry(load_glyph(number));
    }

    // The caller holds the FreeType lock, as the result is read from the face's shared glyph slot.
    // If loading fails, the entry keeps half an em of advance and no contours.
    Entry load_glyph(FT_UInt number) const {
        Entry entry;
        entry.advance = face_->units_per_EM / 2.0;
        if (FT_Load_Glyph(face_, number, FT_LOAD_NO_SCALE) == 0) {
            entry.advance = static_cast<double>(face_->glyph->metrics.horiAdvance);
            if (face_->glyph->format == FT_GLYPH_FORMAT_OUTLINE) {
                entry.glyph.contours = flatten(face_->glyph->outline, 1 / capital_height_);
            }
        }
        entry.glyph.advance = static_cast<float>(entry.advance / capital_height_);
        return entry;
    }

    /// The face's own sign for what it lacks; control characters show nothing.
    Entry missing(char32_t character) const {
        Entry entry;
        // Glyph 0 is the font's sign for missing characters. Codes below 0x20 and from 0x7F to
        // 0x9F stay without contours, but get the same half em of advance.
        if (character >= 0x20 && !(character >= 0x7F && character < 0xA0)) {
            const std::lock_guard lock(freetype_mutex());
            entry = load_glyph(0);
        }
        entry.advance = face_->units_per_EM / 2.0;
        entry.glyph.advance = static_cast<float>(entry.advance / capital_height_);
        return entry;
    }

    std::string_view bytes_;
    FT_Face face_;
    double capital_height_;
    /// Filled once for each character and read without a lock.
    mutable std::array<std::atomic<Page*>, 0x110000 / page_size> pages_{};
};

namespace {

// Each failure on the way ends in the same shared fallback, so the result still draws when a file
// is missing, unreadable or no font.
FacePtr load_face(const std::string& family) {
    static const FacePtr fallback = Face::open(embedded_font(), 0);
    if (family == default_family) return fallback;
    const std::optional<FontFile> file = find_system_font(family);
    if (!file) return fallback;
    std::error_code error;
    const std::uintmax_t size = std::filesystem::file_size(file->path, error);
    if (error) return fallback;
    // Kept for the life of the program, like the face.
    auto* bytes = new std::string(size, '\0');
    std::ifstream(file->path, std::ios::binary)
        .read(bytes->data(), static_cast<std::streamsize>(size));
    if (FacePtr face = Face::open(*bytes, file->index)) return face;
    // No face was made, so nothing points into the buffer any more.
    delete bytes;
    return fallback;
}

}  // namespace

FacePtr face(std::string_view family) {
    // Never destroyed: workers may still measure text while the program ends.
    static auto* mutex = new std::mutex;
    static auto* faces = new std::map<std::string, FacePtr, std::less<>>;
    // Held while the font loads, so threads that ask for the same family at once load it one time.
    // Unknown families are kept under their own name too, which saves another search.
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

std::string_view file_bytes(const Face& face) { return face.bytes(); }

double line_width(std::string_view family, std::string_view line, double height) {
    // Workers measure many lines of one style after the other.
    thread_local std::string last_family;
    // Spares the lock and the search in face() while the family stays the same. The null check
    // matters for an empty family name, which equals the initial `last_family`.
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
    // unique() drops only neighbours that are equal, so the names must be sorted first. The
    // default family may be installed as well.
    std::sort(names.begin(), names.end());
    names.erase(std::unique(names.begin(), names.end()), names.end());
    return names;
}

}  // namespace quv::fonts
