#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Fonts for drawings and for the interface: widths, outlines and pixels of characters. All
// functions may be called from any thread. "DejaVu Sans" is part of the program, and replaces all
// families that the system lacks.
namespace quv::fonts {

inline constexpr std::string_view default_family = "DejaVu Sans";

/// One loaded font. Faces never change, and all parts of the program share them.
class Face;
using FacePtr = std::shared_ptr<const Face>;

/// The outline of a character: closed contours of straight lines, to be filled by the non-zero
/// rule, and the distance to the next character. The unit is the text height, that is the height of
/// capitals. If the font doesn't state that, it is 0.72 em. A character that the face lacks comes
/// from "DejaVu Sans", or else from any font of the system.
struct Glyph {
    struct Point {
        float x, y;
    };
    std::vector<std::vector<Point>> contours;
    float advance = 0;
    /// The glyph's number in the font that it comes from, or 0 if no font has the character. A
    /// syllable, a group of characters that is drawn as one sign, has the number of its first
    /// glyph.
    std::uint32_t number = 0;
    FacePtr lender;  // the other face from which the glyph comes; null if it is the face's own
};

/// Returns the face of a font family, or "DejaVu Sans" if the system lacks the family. Never
/// returns null.
FacePtr face(std::string_view family);

/// Returns the glyph of a character. It is made once and then kept, so the reference stays valid.
const Glyph& glyph(const Face& face, char32_t character);

/// Returns a face whose font file has a glyph for the character: "DejaVu Sans", or else a font of
/// the system. Returns null if no font has the character.
FacePtr face_with(char32_t character);
/// Whether the font file lists the character. Only then do other programs find it in the font. A
/// font may have glyphs for the joined forms of Arabic letters without listing these forms.
bool is_listed(const Face& face, char32_t character);

/// Returns the height of capitals as a share of the font's line height, such as 0.62.
double capitals_in_line(const Face& face);

/// A character as pixels. `covered` has a value from 0 to 255 for each pixel, row by row from the
/// top: how much of it the character covers. `left` and `top` lead from the character's start on
/// the baseline to the upper left pixel, with y pointing down.
struct Pixels {
    int width = 0, height = 0;
    int left = 0, top = 0;
    float advance = 0;
    std::vector<std::uint8_t> covered;
};
Pixels pixels(const Face& face, char32_t character, int line_height);

/// Returns the content of the face's font file. If the file holds several fonts, `index_in_file`
/// tells which of them is the face.
std::string_view file_bytes(const Face& face);
int index_in_file(const Face& face);
/// Returns the name of the font family, as the system lists it.
const std::string& family_name(const Face& face);
/// Returns the em size at which capitals are `height` high.
double font_size_for_height(const Face& face, double height);

/// A part of a line whose characters all come from one face.
struct Run {
    FacePtr face;
    double start = 0;  // distance from the start of the line, in text heights
    /// The characters as they are drawn from left to right. Joined letters, as in Arabic, are
    /// replaced by the characters for their joined forms, and syllables by their numbers
    /// (syllables.h).
    std::u32string characters;
    /// The characters in the order of the text. Formats such as SVG need this order, because their
    /// viewers arrange and join the characters themselves.
    std::u32string stored;
};
/// Splits a line into runs. A plot writes each run as a text of its own. Control characters are in
/// no run and leave a gap.
std::vector<Run> runs(const FacePtr& face, std::string_view line);

/// Returns the width of a line of text whose capitals are `height` high, in the same unit.
double line_width(std::string_view family, std::string_view line, double height);

/// Returns the sorted names of the font families that the system has, and "DejaVu Sans".
std::vector<std::string> families();

}  // namespace quv::fonts
