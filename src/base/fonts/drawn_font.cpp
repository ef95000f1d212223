#include "base/fonts/drawn_font.h"

#include <cmath>
#include <span>
#include <vector>

#include "base/fonts/font_face.h"
#include "base/fonts/font_outline.h"

// Writes a font in the Compact Font Format (CFF), which PDF files can embed. Such a font is a row
// of tables:
//
// - Lists (`list_of`) hold texts, dictionaries or glyphs, and the position of each item.
// - Dictionaries (`entry`) hold numbers. The operator behind the numbers of an entry tells their
//   meaning.
//
// The top dictionary holds the positions of the tables behind it. So these positions are calculated
// before the dictionary is written.
namespace quv::fonts {
namespace {

void append(std::string& out, std::size_t value, int bytes) {
    while (bytes-- > 0) out += static_cast<char>(value >> (8 * bytes));
}

/// Writes the outline of one glyph. Its steps are numbers with an operator behind them: 0x15 moves
/// the pen, 0x05 draws a line, 0x08 draws a Bézier curve, and 0x0E ends the glyph. Coordinates are
/// in thousandths of an em, and count from the point before.
class Strokes {
  public:
    explicit Strokes(double units_per_em) : scale_(1000 / units_per_em) {}

    void move(const FT_Vector& to) { add({to}, '\x15'); }
    void line(const FT_Vector& to) { add({to}, '\x05'); }
    void conic(const FT_Vector& control, const FT_Vector& to) {
        const Place bend(control);
        const auto towards = [&](const Place& end) {
            return Place((end.x + 2 * bend.x) / 3, (end.y + 2 * bend.y) / 3);
        };
        add({towards(last_), towards(to), to}, '\x08');
    }
    void cubic(const FT_Vector& first, const FT_Vector& second, const FT_Vector& to) {
        add({first, second, to}, '\x08');
    }
    std::string take() { return std::move(strokes_ += '\x0E'); }

  private:
    struct Place {
        double x, y;
        Place(double x, double y) : x(x), y(y) {}
        Place(const FT_Vector& v) : x(static_cast<double>(v.x)), y(static_cast<double>(v.y)) {}
    };
    void add(std::initializer_list<Place> places, char operation) {
        for (const Place& place : places) {
            step(place.x, x_);
            step(place.y, y_);
        }
        last_ = *(places.end() - 1);
        strokes_ += operation;
    }
    /// Appends the distance from `from` to `to`, in units of 1/65536, and sets `from` to the
    /// rounded end. So rounding errors don't add up along the outline.
    void step(double to, std::int32_t& from) {
        const auto there = static_cast<std::int32_t>(std::lround(to * scale_ * 65536));
        strokes_ += '\xFF';
        append(strokes_, static_cast<std::uint32_t>(there - from), 4);
        from = there;
    }

    double scale_;
    Place last_{0, 0};
    std::int32_t x_ = 0, y_ = 0;
    std::string strokes_;
};

std::string strokes_of(FT_Face face, std::span<const PlacedGlyph> glyphs) {
    Strokes strokes(face->units_per_EM);
    for (const PlacedGlyph& placed : glyphs) {
        if (FT_Load_Glyph(face, placed.number, FT_LOAD_NO_SCALE) != 0 ||
            face->glyph->format != FT_GLYPH_FORMAT_OUTLINE) {
            continue;
        }
        FT_Outline_Translate(&face->glyph->outline, placed.x, placed.y);
        draw(face->glyph->outline, strokes);
    }
    return strokes.take();
}

std::string list_of(const std::vector<std::string>& items) {
    std::string list;
    append(list, items.size(), 2);
    if (items.empty()) return list;
    list += '\4';  // each offset in the list has 4 bytes
    std::size_t place = 1;
    append(list, place, 4);
    for (const std::string& item : items) append(list, place += item.size(), 4);
    for (const std::string& item : items) list += item;
    return list;
}

/// Returns an entry of a dictionary: its numbers, then the operator `key`. Every number takes five
/// bytes, so the size of a dictionary doesn't depend on the values of its numbers.
std::string entry(std::initializer_list<std::size_t> numbers, std::string_view key) {
    std::string entry;
    for (const std::size_t number : numbers) {
        entry += '\x1D';
        append(entry, number, 4);
    }
    return entry += key;
}

}  // namespace

std::string drawn_font(const Face& face, const std::map<std::uint32_t, char32_t>& letters) {
    const std::lock_guard lock(freetype_mutex());
    // The glyph for missing characters comes first and has no code.
    const PlacedGlyph missing{0};
    std::vector<std::string> strokes{strokes_of(face.freetype(), {&missing, 1})};
    std::string codes(1, '\0');
    for (const auto& [code, letter] : letters) {
        if (code == 0) continue;
        append(codes, code, 2);
        strokes.push_back(strokes_of(face.freetype(), face.glyphs_of(letter).glyphs));
    }
    const std::string drawn = list_of(strokes);
    const std::string widths = "\x8B\x14";  // default width 0: the PDF file states the widths
    std::string all_of_one_font("\3\0\1\0\0\0", 6);
    append(all_of_one_font, strokes.size(), 2);

    const std::string head = std::string("\1\0\4\4", 4) + list_of({"QUVDrafting"});
    const std::string names = list_of({"Adobe", "Identity"}) + list_of({});
    const auto places = [&](std::size_t start) {
        const std::size_t fonts = start + codes.size(), first = fonts + all_of_one_font.size();
        return list_of({entry({391, 392, 0}, "\x0C\x1E") + entry({0x10000}, "\x0C\x22") +
                        entry({start}, "\x0F") + entry({fonts}, "\x0C\x25") +
                        entry({first}, "\x11") +
                        entry({first + drawn.size() + widths.size()}, "\x0C\x24")});
    };
    const std::size_t start = head.size() + places(0).size() + names.size();
    std::string font = head + places(start) + names + codes + all_of_one_font + drawn;
    const std::size_t widths_at = font.size();
    return font + widths + list_of({entry({widths.size(), widths_at}, "\x12")});
}

}  // namespace quv::fonts
