#pragma once

#include <cstddef>
#include <cstdint>

// The colours and sizes of the interface. They are dark and calm, so that the drawing is the
// brightest part of the screen.
namespace quv::ui {

/// A colour on the screen, as 0xAABBGGRR: red is the lowest byte, and alpha the highest.
using Rgba = std::uint32_t;

struct Size {
    float width = 0, height = 0;
};

namespace theme {

constexpr Rgba rgb(unsigned r, unsigned g, unsigned b, unsigned a = 255) {
    return r | g << 8 | b << 16 | a << 24;
}

inline constexpr Rgba canvas = rgb(33, 40, 48);
inline constexpr Rgba paper_desk = rgb(58, 64, 74);
inline constexpr Rgba strip = rgb(29, 34, 42);  // background of title row, tabs and status bar
inline constexpr Rgba panel = rgb(43, 49, 59);  // background of ribbon, palettes and dialogs
inline constexpr Rgba field = rgb(27, 31, 39);
inline constexpr Rgba selected = rgb(53, 60, 72);
inline constexpr Rgba hovered = rgb(62, 70, 84);
inline constexpr Rgba pressed = rgb(72, 81, 97);
inline constexpr Rgba border = rgb(75, 83, 99);
inline constexpr Rgba separator = rgb(57, 64, 77);
inline constexpr Rgba text = rgb(228, 232, 238);
inline constexpr Rgba muted = rgb(154, 163, 178);
inline constexpr Rgba disabled = rgb(103, 111, 126);
inline constexpr Rgba accent = rgb(10, 155, 224);
inline constexpr Rgba accent_fill = rgb(27, 111, 168);
inline constexpr Rgba accent_hovered = rgb(30, 122, 184);
inline constexpr Rgba on_accent = rgb(255, 255, 255);    // text on the accent colours
inline constexpr Rgba heading = rgb(64, 178, 238);       // text of headings in dialogs
inline constexpr Rgba editor_text = rgb(255, 233, 168);  // name of the block that is being edited
inline constexpr Rgba editor_fill = rgb(242, 185, 39);
inline constexpr Rgba passing = rgb(95, 208, 122);  // tabs that exist only during a task
inline constexpr Rgba passing_dark = rgb(31, 58, 41);
inline constexpr Rgba refusal = rgb(240, 128, 112);  // text that says why something was not done
inline constexpr Rgba caution = rgb(224, 176, 80);
inline constexpr Rgba focus = rgb(126, 206, 255);    // outline of the focused widget
inline constexpr Rgba shade = rgb(12, 15, 20, 120);  // darkens everything behind a dialog

inline constexpr float rounding = 4;
inline constexpr float row_height = 26;  // height of buttons and fields
inline constexpr float menu_row_height = 22;
inline constexpr float cell_height = 22;  // height of buttons and fields in a table
inline constexpr float line_height = 16;  // height of a line of text in a field

}  // namespace theme

/// The text sizes of the interface. The font texture holds all characters in each of these sizes.
enum class TextSize : std::uint8_t { Small, Label, Body, Large, Heading };
inline constexpr std::size_t text_size_count = 5;

}  // namespace quv::ui
