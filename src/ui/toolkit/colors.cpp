/*
 * Lays out a drop-down list for choosing a colour: named rows first, then a section with all index
 * colours and one that mixes red, green and blue. The parts share one `Picked` value, which stays
 * empty until the user chooses something. `color_choice` reads it after the parts are laid out,
 * stores the choice in the caller's colour and closes the list. Only the mixed values are kept
 * between frames.
 */
#include "ui/toolkit/colors.h"

#include <algorithm>
#include <array>
#include <map>

#include "base/text.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"

namespace quv::ui {
namespace {

using Picked = std::optional<std::optional<Color>>;
using Mixed = std::array<int, 3>;
constexpr int colors_in_row = 24;
constexpr float cell = 11;

std::string name_of(std::optional<Color> color, const ColorLook& look) {
    if (color) return color->display_name();
    return std::string(look.no_color.empty() ? "ByLayer" : look.no_color);
}

// False for no colour, ByLayer and ByBlock, so `swatch_of` gives those rows no swatch.
bool has_own_color(std::optional<Color> color) {
    return color && !color->is_by_layer() && !color->is_by_block();
}

std::optional<Rgba> swatch_of(std::optional<Color> color) {
    return has_own_color(color) ? std::optional(screen_color(*color)) : std::nullopt;
}

void named_colors(std::optional<Color> now, const ColorLook& look, Picked& picked) {
    const auto row = [&](std::optional<Color> color) {
        if (menu_row(name_of(color, look),
                     {.checked = !look.varies && color == now, .swatch = swatch_of(color)}))
            picked = color;
    };
    // Without a text for "no colour", the list offers ByLayer and ByBlock. With one, a single row
    // takes their place and picks an empty colour.
    if (look.no_color.empty()) {
        row(Color::by_layer());
        row(Color::by_block());
    } else {
        row({});
    }
    constexpr std::uint16_t usual[]{1, 2, 3, 4, 5, 6, 7, 8, 9, 30, 150, 210, 250};
    for (const std::uint16_t index : usual) row(Color::aci(index));
    const auto is_now = [&](std::uint16_t index) { return now == Color::aci(index); };
    // Adds a row for a current colour that the usual ones lack, so that the list still has a
    // checked row. Index 42 gets such a row, while index 30 already has one.
    if (!look.varies && has_own_color(now) && std::ranges::none_of(usual, is_now)) row(now);
}

void all_indices(std::optional<Color> now, Picked& picked) {
    constexpr int last = 255;
    const Column lines({.gap = 1});
    // Starts at index 1. The 255 colours fill ten rows of 24, and the last row holds the remaining
    // 15.
    for (int first = 1; first <= last; first += colors_in_row) {
        const Row line({.gap = 1});
        for (int index = first; index < first + colors_in_row && index <= last; ++index) {
            const Color color = Color::aci(static_cast<std::uint16_t>(index));
            const std::string name = message("Color {}", index);
            if (swatch(name, screen_color(color),
                       {.side = cell, .marked = now == color, .tooltip = name}))
                picked = color;
        }
    }
}

PerToolkit<std::map<ImGuiID, Mixed>> mixed_last;

/// Lays out the fields that mix a colour from red, green and blue. They show the colour that was
/// last mixed in the same drop-down list. If there is none, they show the current colour.
void mixed_color(ImGuiID id, std::optional<Color> now, Picked& picked) {
    const Rgba start = screen_color(now.value_or(Color::aci(7)));
    // Red is in the lowest byte: 0xFF8040 gives red 0x40, green 0x80 and blue 0xFF.
    const auto byte = [&](int shift) { return static_cast<int>(start >> shift & 0xff); };
    // `try_emplace` sets the starting values only if the list has no entry yet. The fields then
    // edit the stored entry through this reference.
    Mixed& mixed = mixed_last->try_emplace(id, Mixed{byte(0), byte(8), byte(16)}).first->second;
    {
        const Row row({.gap = 4});
        constexpr std::string_view names[]{"R", "G", "B"};
        for (std::size_t i = 0; i < mixed.size(); ++i) {
            text(names[i]);
            number(names[i], mixed[i], {.least = 0, .most = 255, .drag = 1, .width = 52});
        }
    }
    const auto channel = [&](std::size_t i) { return static_cast<std::uint8_t>(mixed[i]); };
    const Color color = Color::rgb(channel(0), channel(1), channel(2));
    const Row row;
    swatch("", screen_color(color), {.side = 16});
    // Changing the fields alters only the preview swatch. The colour is picked when this button is
    // pressed.
    if (button("Use this color")) picked = color;
}

}  // namespace

Rgba screen_color(Color color) { return color.resolve_rgb(Color::aci(7)) | theme::rgb(0, 0, 0); }

bool color_choice(std::string_view label, std::optional<Color>& color, const ColorLook& look) {
    // The outer optional tells whether the user picked anything, the inner one whether the pick is
    // a colour or the "no colour" row.
    Picked picked;
    const std::string shown = look.varies ? "*VARIES*" : name_of(color, look);
    const DropDown list(label, shown,
                        {.width = look.width, .enabled = look.enabled, .swatch = swatch_of(color)});
    if (!list) return false;
    {
        // Makes the list as wide as the table of all index colours, even while that table is
        // closed. Otherwise the list could open where the table has no room.
        const Row widest;
        // Each cell takes its side plus a gap of 1, so the width is 24 * (11 + 1) = 288.
        gap(colors_in_row * (cell + 1));
    }
    if (!look.title.empty()) muted_text(look.title);
    named_colors(color, look, picked);
    separator();
    if (const Section all("All index colors", false); all) all_indices(color, picked);
    if (const Section mixed("True color (RGB)", false); mixed)
        mixed_color(widget_id("mixed"), color, picked);
    // Without a pick, the caller's colour stays untouched and the list stays open.
    if (!picked) return false;
    color = *picked;
    close_menu();
    return true;
}

}  // namespace quv::ui
