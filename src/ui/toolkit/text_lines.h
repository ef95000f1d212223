#pragma once

#include <cstdint>
#include <memory>
#include <string_view>
#include <vector>

#include "ui/toolkit/theme.h"

struct ImVec2;

// Breaks texts into lines and draws them. The texts may be very long, such as a message with the
// names of a thousand layers, or a list that was pasted. So only the part in view is drawn.
namespace quv::ui {

/// A text that is divided into pieces, each with its position. A line is one piece, or several if
/// it is too long for Dear ImGui to draw at once.
struct TextLines {
    struct Piece {
        /// Where the piece begins in the text, and how long it is, in bytes.
        std::uint32_t begin, length;
        float x, y, width;
    };
    std::vector<Piece> pieces;  // from top to bottom, and from left to right
    Size extent;
};

/// Breaks a text into lines, in the current font. Lines wrap at the width `room`, or not at all if
/// `room` is 0.
std::shared_ptr<const TextLines> lines_of(std::string_view text, float room);
void draw_lines(ImVec2 at, Rgba color, std::string_view text, const TextLines& lines);

/// Whether a text is so long that its lines are kept from frame to frame while it is shown.
bool is_long(std::string_view text);
void forget_lines();

}  // namespace quv::ui
