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

/// Outline of one character: closed contours, already flattened, to be filled by
/// the non-zero rule, and the way to the next character. The unit is the text
/// height: the height of the capitals as the font states it, else 0.72 em. A
/// character that the face lacks comes from "DejaVu Sans".
struct Glyph {
    struct Point {
        float x, y;
    };
    std::vector<std::vector<Point>> contours;
    float advance = 0;
};

/// One loaded font file; shared and immutable.
class Face;
using FacePtr = std::shared_ptr<const Face>;

/// The face of a family, loaded once. Never null.
FacePtr face(std::string_view family);

/// The glyph of a character, made once; the reference stays valid.
const Glyph& glyph(const Face& face, char32_t character);

/// The bytes of the font file, for embedding in a PDF.
std::string_view file_bytes(const Face& face);

/// Width of one line of text at a height, in the units of the height.
double line_width(std::string_view family, std::string_view line, double height);

/// The families that the system offers, sorted, "DejaVu Sans" among them.
std::vector<std::string> families();

}  // namespace quv::fonts
