#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

// Drawing fonts: metrics and outlines, on any thread and without a window.
// "DejaVu Sans" is always there; an unknown family gives it too.
namespace quv::fonts {

inline constexpr std::string_view default_family = "DejaVu Sans";

/// One loaded font file; shared and immutable.
class Face;
using FacePtr = std::shared_ptr<const Face>;

/// Outline of one character: closed contours, already flattened, to be filled by
/// the non-zero rule, and the way to the next character. The unit is the text
/// height: the height of the capitals as the font states it, else 0.72 em. A
/// character that the face lacks comes from "DejaVu Sans", else from any font of the system.
struct Glyph {
    struct Point {
        float x, y;
    };
    std::vector<std::vector<Point>> contours;
    float advance = 0;
    std::uint32_t number = 0;  // in the face that it comes from; 0 for a missing one, and of a
                               // syllable that of its first glyph
    FacePtr lender;            // that face, where it is another one
};

/// The face of a family, loaded once. Never null.
FacePtr face(std::string_view family);

/// The glyph of a character, made once; the reference stays valid.
const Glyph& glyph(const Face& face, char32_t character);

/// A face that has the character itself, of the system if "DejaVu Sans" lacks it; null
/// when there is none.
FacePtr face_with(char32_t character);
/// Whether others find the character in the font file, too; it may have forms of joined letters
/// in tables only.
bool is_listed(const Face& face, char32_t character);

/// How tall capitals are, as a share of the face's own line.
double capitals_in_line(const Face& face);

/// A character in pixels: how much of each one it covers, row by row. `left` and `top` lead
/// there from where it stands on its line.
struct Pixels {
    int width = 0, height = 0;
    int left = 0, top = 0;
    float advance = 0;
    std::vector<std::uint8_t> covered;
};
Pixels pixels(const Face& face, char32_t character, int line_height);

/// The font file, and which of its faces this is.
std::string_view file_bytes(const Face& face);
int index_in_file(const Face& face);
/// The family under which the system knows the face.
const std::string& family_name(const Face& face);
/// The em size at which capitals are as high as the text.
double font_size_for_height(const Face& face, double height);

/// A piece of a line whose characters all come from one face.
struct Run {
    FacePtr face;
    double start = 0;           // from the start of the line, in text heights
    std::u32string characters;  // from left to right
    std::u32string stored;      // as the line has them, for whoever orders and joins them himself
};
/// What outputs write one after the other. Control characters leave a gap.
std::vector<Run> runs(const FacePtr& face, std::string_view line);

/// Width of one line of text at a height, in the units of the height.
double line_width(std::string_view family, std::string_view line, double height);

/// The families that the system offers, sorted, "DejaVu Sans" among them.
std::vector<std::string> families();

}  // namespace quv::fonts
