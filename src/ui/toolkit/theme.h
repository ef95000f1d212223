#pragma once

#include <imgui.h>

#include <cstdint>

// The looks of the interface in one place: calm and dark, so that the drawing
// is the brightest thing on the screen.
namespace quv::ui {

namespace theme {

constexpr ImU32 rgb(int r, int g, int b, int a = 255) { return IM_COL32(r, g, b, a); }

inline constexpr ImU32 canvas = rgb(33, 40, 48);
inline constexpr ImU32 paper_desk = rgb(58, 64, 74);
inline constexpr ImU32 strip = rgb(29, 34, 42);  // title row, tabs, status bar
inline constexpr ImU32 panel = rgb(43, 49, 59);  // ribbon, palettes, dialogs
inline constexpr ImU32 field = rgb(27, 31, 39);
inline constexpr ImU32 selected = rgb(53, 60, 72);
inline constexpr ImU32 hovered = rgb(62, 70, 84);
inline constexpr ImU32 pressed = rgb(72, 81, 97);
inline constexpr ImU32 border = rgb(75, 83, 99);
inline constexpr ImU32 separator = rgb(57, 64, 77);
inline constexpr ImU32 text = rgb(228, 232, 238);
inline constexpr ImU32 muted = rgb(154, 163, 178);
inline constexpr ImU32 disabled = rgb(103, 111, 126);
inline constexpr ImU32 accent = rgb(10, 155, 224);
inline constexpr ImU32 accent_fill = rgb(27, 111, 168);
inline constexpr ImU32 accent_hovered = rgb(33, 129, 194);
inline constexpr ImU32 shade = rgb(12, 15, 20, 120);  // over what a dialog covers

inline constexpr float rounding = 4;
inline constexpr float row_height = 26;  // buttons, fields, menu rows

}  // namespace theme

/// Sizes of the interface's texts; every one is a baked font.
enum class TextSize : std::uint8_t { Small, Label, Body, Large, Heading };
inline constexpr std::size_t text_size_count = 5;

void apply_theme(ImGuiStyle& style);

}  // namespace quv::ui
