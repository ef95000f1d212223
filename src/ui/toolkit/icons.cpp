#include "ui/toolkit/icons.h"

#include <algorithm>
#include <cmath>
#include <vector>

#include "ui/icons/icons.h"
#include "ui/toolkit/inside.h"

namespace quv::ui {
namespace {

/// An icon at one of the sizes at which it has been shown.
struct BakedIcon {
    const icons::Shapes* shapes;
    int side;  // pixels
    icons::Pixels pixels;
    int room = -1;  // in the texture; none before that is made anew
};
std::vector<BakedIcon> baked;

BakedIcon& baked_icon(const icons::Shapes& shapes, int side) {
    const auto found = std::ranges::find_if(
        baked, [&](const BakedIcon& icon) { return icon.shapes == &shapes && icon.side == side; });
    if (found != baked.end()) return *found;
    bake_again();
    return baked.emplace_back(&shapes, side, icons::paint(shapes, side));
}

/// As much as leaves a margin, but enough to tell an open lock from a closed one.
float side_in(const ScreenRect& place) {
    const float margins = in_table() ? 5 : 8;
    return std::max(15.0f, std::min(place.width(), place.height()) - margins);
}

}  // namespace

void paint_icon(std::string_view key, const ScreenRect& place, bool enabled) {
    const icons::Shapes* shapes = icons::find(key);
    if (!shapes || !has_gpu()) return;
    const float scale = ImGui::GetIO().DisplayFramebufferScale.x;
    const int side = static_cast<int>(std::lround(side_in(place) * scale));
    const BakedIcon& shown = baked_icon(*shapes, side);
    if (shown.room < 0) return;

    ImFontAtlas& atlas = *ImGui::GetIO().Fonts;
    ImVec2 from, to;
    atlas.CalcCustomRectUV(atlas.GetCustomRectByIndex(shown.room), &from, &to);
    // Pixel upon pixel, or it would be blurred.
    const auto corner = [&](float middle) {
        return std::round(middle * scale - static_cast<float>(side) / 2) -
               static_cast<float>(shown.pixels.margin);
    };
    const float left = corner(place.center().x), top = corner(place.center().y);
    const auto extent = static_cast<float>(shown.pixels.side);
    constexpr unsigned faint = 140;
    ImGui::GetWindowDrawList()->AddImage(
        atlas.TexID, {left / scale, top / scale}, {(left + extent) / scale, (top + extent) / scale},
        from, to, ImGui::GetColorU32(theme::rgb(255, 255, 255, enabled ? 255 : faint)));
}

void reserve_icons(ImFontAtlas& atlas) {
    for (BakedIcon& icon : baked)
        icon.room = atlas.AddCustomRectRegular(icon.pixels.side, icon.pixels.side);
}

void put_icons(ImFontAtlas& atlas) {
    unsigned char* texture = nullptr;
    int width = 0, height = 0;
    atlas.GetTexDataAsRGBA32(&texture, &width, &height);
    for (const BakedIcon& icon : baked) {
        const ImFontAtlasCustomRect& room = *atlas.GetCustomRectByIndex(icon.room);
        const int side = icon.pixels.side;
        for (int row = 0; row < side; ++row) {
            std::copy_n(
                icon.pixels.colors.data() + row * side, side,
                reinterpret_cast<std::uint32_t*>(texture) + (room.Y + row) * width + room.X);
        }
    }
}

}  // namespace quv::ui
