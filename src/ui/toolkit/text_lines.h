#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "ui/toolkit/theme.h"

struct ImVec2;

// A text may be as long as somebody likes: a message that names a thousand layers, a list
// that was pasted. What is out of sight of it costs nothing.
namespace quv::ui {

/// Where a text stands, piece by piece. A line is one of them, or several when the toolkit
/// couldn't draw it at once.
struct TextLines {
    struct Piece {
        std::uint32_t begin, length;  // bytes
        float x, y, width;
    };
    std::vector<Piece> pieces;  // from top to bottom, and from left to right
    Size extent;
};

/// In the font that is in use. A line that is wider than the room goes on below; a room
/// of 0 has no end.
std::shared_ptr<const TextLines> lines_of(std::string_view text, float room);
void draw_lines(ImVec2 at, Rgba color, std::string_view text, const TextLines& lines);

/// The lines of long texts are kept from frame to frame while they show.
bool is_long(std::string_view text);
void forget_lines();

}  // namespace quv::ui
