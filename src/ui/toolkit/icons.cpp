#include "ui/toolkit/icons.h"

#include <epoxy/gl.h>

#include <algorithm>
#include <cmath>
#include <cstdint>
#include <utility>
#include <vector>

#include "ui/icons/icons.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/toolkit.h"

namespace quv::ui {
namespace {

/// An icon that was drawn into the texture at one of its sizes.
struct DrawnIcon {
    const icons::Shapes* shapes;
    int size, margin;  // in pixels; `size` is without the margin around it
    int x, y, side;
};

/// The part of the texture that is reserved for icons. Icons fill it row by row.
struct Room {
    int index = -1;  // number of this rectangle in the font atlas
    int width = 0, height = 0;
    float pixels_per_point = 0;
    int x = 0, y = 0, row_height = 0;
    std::vector<DrawnIcon> icons;

    /// Begins the next row if the icon doesn't fit into the current one. Returns false if there is
    /// no room left for another row.
    bool take(int icon_side) {
        if (x + icon_side > width) {
            x = 0;
            y += std::exchange(row_height, 0);
        }
        return y + icon_side <= height;
    }
};
PerToolkit<Room> room;

void upload(const icons::Pixels& pixels, int x, int y) {
    const ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    GLint before = 0;
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &before);
    glBindTexture(GL_TEXTURE_2D, static_cast<GLuint>(std::uintptr_t(atlas.TexID)));
    glTexSubImage2D(GL_TEXTURE_2D, 0, x, y, pixels.side, pixels.side, GL_RGBA, GL_UNSIGNED_BYTE,
                    pixels.colors.data());
    glBindTexture(GL_TEXTURE_2D, static_cast<GLuint>(before));
}

/// Returns an icon from the texture, after drawing it there the first time. Returns null if the
/// texture is full: the next frame has a larger one.
const DrawnIcon* drawn(const icons::Shapes& shapes, int size) {
    const auto found = std::ranges::find_if(room->icons, [&](const DrawnIcon& icon) {
        return icon.shapes == &shapes && icon.size == size;
    });
    if (found != room->icons.end()) return &*found;

    const icons::Pixels pixels = icons::paint(shapes, size);
    if (!room->take(pixels.side)) {
        // Makes the part of the texture that is for icons twice as high. This happens only once a
        // frame, even if several icons don't fit: after the first one, `glyphs_are_missing`
        // returns true.
        if (!glyphs_are_missing()) room->height *= 2;
        request_glyph_rebuild();
        return nullptr;
    }
    const ImFontAtlasCustomRect& place = *ImGui::GetIO().Fonts->GetCustomRectByIndex(room->index);
    const DrawnIcon icon{&shapes,           size,       pixels.margin, place.X + room->x,
                         place.Y + room->y, pixels.side};
    upload(pixels, icon.x, icon.y);
    room->x += pixels.side;
    room->row_height = std::max(room->row_height, pixels.side);
    return &room->icons.emplace_back(icon);
}

/// Returns the side length of the icon in a rectangle, in screen points. The icon keeps a margin,
/// but has at least 15 points: if it were smaller, an open lock would look like a closed one.
float side_in(const ScreenRect& place) {
    const float margins = in_table() ? 5 : 8;
    return std::max(15.0f, std::min(place.width(), place.height()) - margins);
}

}  // namespace

void paint_icon(std::string_view key, const ScreenRect& place, bool strong) {
    const icons::Shapes* shapes = icons::find(key);
    if (!shapes || !has_gpu()) return;
    const float scale = ImGui::GetIO().DisplayFramebufferScale.x;
    const int size = static_cast<int>(std::lround(side_in(place) * scale));
    const DrawnIcon* icon = drawn(*shapes, size);
    if (!icon) return;

    // Moves the corner of the icon onto a whole pixel. Otherwise the icon would be blurred.
    const auto corner = [&](float middle) {
        return std::round(middle * scale - static_cast<float>(size) / 2) -
               static_cast<float>(icon->margin);
    };
    const float left = corner(place.center().x), top = corner(place.center().y);
    const auto side = static_cast<float>(icon->side);
    const ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    const auto in_texture = [&](int x, int y) {
        return ImVec2(static_cast<float>(x) * atlas.TexUvScale.x,
                      static_cast<float>(y) * atlas.TexUvScale.y);
    };
    constexpr unsigned faint = 140;
    ImGui::GetWindowDrawList()->AddImage(
        atlas.TexID, {left / scale, top / scale}, {(left + side) / scale, (top + side) / scale},
        in_texture(icon->x, icon->y), in_texture(icon->x + icon->side, icon->y + icon->side),
        ImGui::GetColorU32(theme::rgb(255, 255, 255, strong ? 255 : faint)));
}

void reserve_icons(ImFontAtlas& atlas, float pixels_per_point) {
    const int side = static_cast<int>(std::ceil(256 * pixels_per_point));
    const bool has_grown = room->pixels_per_point == pixels_per_point;
    const int height = has_grown ? room->height : side;
    *room = {.index = atlas.AddCustomRectRegular(side, height),
             .width = side,
             .height = height,
             .pixels_per_point = pixels_per_point};
}

}  // namespace quv::ui
