/*
 * Turns the shapes of an icon into an image. `paint` fits them to whole pixels, wraps them in an
 * SVG document, lets librsvg draw it on a cairo surface and copies the pixels into a plain format
 * row by row.
 */
#include <librsvg/rsvg.h>

#include <cmath>
#include <memory>

#include "base/text.h"
#include "ui/icons/fit.h"
#include "ui/icons/icons.h"

namespace quv::icons {
namespace {

template <auto destroy>
struct With {
    void operator()(auto* thing) const { destroy(thing); }
};

std::string document(const Shapes& shapes, int margin, int side) {
    // The drawing starts at minus the margin, and one unit is one pixel. An icon of side 32 has a
    // margin of 2, so the view is -2 -2 36 36.
    return message(
        "<svg xmlns='http://www.w3.org/2000/svg' viewBox='{} {} {} {}' fill='none' "
        "stroke-linecap='round' stroke-linejoin='round'>{}</svg>",
        -margin, -margin, side, side, svg(shapes));
}

/// Converts a colour of the rasteriser to the format of `Pixels`. The rasteriser has multiplied
/// red, green and blue by alpha, and this function divides them by alpha again.
std::uint32_t plain(std::uint32_t argb) {
    const std::uint32_t alpha = argb >> 24;
    if (alpha == 0) return 0;
    // Adding half of alpha rounds to the nearest value: with alpha 128, a stored 64 becomes (64 *
    // 255 + 64) / 128 = 128.
    const auto part = [&](int shift) { return ((argb >> shift & 255) * 255 + alpha / 2) / alpha; };
    return part(16) | part(8) << 8 | part(0) << 16 | alpha << 24;
}

}  // namespace

Pixels paint(const Shapes& shapes, int side) {
    Pixels pixels;
    pixels.margin = (side + 23) / 24;  // a 24th of the icon's width, rounded up
    pixels.side = side + 2 * pixels.margin;
    const std::string text = document(fit(shapes, side), pixels.margin, pixels.side);
    const std::unique_ptr<RsvgHandle, With<g_object_unref>> drawing(rsvg_handle_new_from_data(
        reinterpret_cast<const guint8*>(text.data()), text.size(), nullptr));
    const std::unique_ptr<cairo_surface_t, With<cairo_surface_destroy>> surface(
        cairo_image_surface_create(CAIRO_FORMAT_ARGB32, pixels.side, pixels.side));
    const std::unique_ptr<cairo_t, With<cairo_destroy>> pen(cairo_create(surface.get()));
    const auto whole = static_cast<double>(pixels.side);
    const RsvgRectangle place{0, 0, whole, whole};
    // If the document can't be read, the surface stays transparent and the image keeps its size.
    if (drawing) rsvg_handle_render_document(drawing.get(), pen.get(), &place, nullptr);
    cairo_surface_flush(surface.get());

    const unsigned char* row = cairo_image_surface_get_data(surface.get());
    // A row in memory can be longer than its pixels, so the stride leads to the next one.
    for (int y = 0; y < pixels.side; ++y, row += cairo_image_surface_get_stride(surface.get())) {
        const auto* colors = reinterpret_cast<const std::uint32_t*>(row);
        for (int x = 0; x < pixels.side; ++x) pixels.colors.push_back(plain(colors[x]));
    }
    return pixels;
}

}  // namespace quv::icons
