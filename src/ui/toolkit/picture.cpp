/*
 * Draws shapes, texts and images into the draw list of the current Dear ImGui window, and lays out
 * areas that can be pressed. A `Pen` keeps the draw list of the window in which it was
 * constructed. Images pass through `textures`, which holds one GPU texture for each image and the
 * frame of its last use. `Pen::image` fills this cache, `forget_images` removes stale entries, and
 * `release_images` empties it. These functions call OpenGL, so its context has to be current.
 */
#include "ui/toolkit/picture.h"

#include <epoxy/gl.h>

#include <algorithm>

#include "ui/toolkit/inside.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

// Reinterprets the points without copying them, so both types must consist of the same two floats
// in the same order. The result is valid as long as the span's data.
const ImVec2* points_of(std::span<const ScreenPoint> points) {
    static_assert(sizeof(ImVec2) == sizeof(ScreenPoint));
    return reinterpret_cast<const ImVec2*>(points.data());
}

// Multiplies the opacity by that of the current style: at a style opacity of 0.5, an alpha of 200
// becomes 100.
Rgba shown(Rgba color) { return ImGui::GetColorU32(color); }

/// An image on the GPU.
struct Texture {
    // Owning the image keeps its address from being reused while the texture is cached. The cache
    // compares addresses, so changing the pixels of a cached image does not upload them again.
    std::shared_ptr<const Image> image;
    GLuint name = 0;
    int frame = 0;  // number of the frame in which the image was last shown
};
PerToolkit<std::vector<Texture>> textures;

GLuint upload(const Image& image) {
    GLuint name = 0;
    GLint before = 0;
    // The previous binding is restored at the end, so that an upload in the middle of a frame does
    // not disturb other OpenGL code.
    glGetIntegerv(GL_TEXTURE_BINDING_2D, &before);
    glGenTextures(1, &name);
    glBindTexture(GL_TEXTURE_2D, name);
    // The default filter of OpenGL expects mipmaps. This texture has none and would be incomplete
    // without this line.
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MIN_FILTER, GL_LINEAR);
    glTexParameteri(GL_TEXTURE_2D, GL_TEXTURE_MAG_FILTER, GL_LINEAR);
    // Reads `width * height` pixels of four bytes each, so `pixels` must hold that many: 32 by 16
    // needs 512.
    glTexImage2D(GL_TEXTURE_2D, 0, GL_RGBA8, image.width, image.height, 0, GL_RGBA,
                 GL_UNSIGNED_BYTE, image.pixels.data());
    glBindTexture(GL_TEXTURE_2D, static_cast<GLuint>(before));
    return name;
}

}  // namespace

Pen::Pen() : draw_(ImGui::GetWindowDrawList()) {}

void Pen::fill(const ScreenRect& place, Rgba color, float rounding) const {
    draw_->AddRectFilled({place.left, place.top}, {place.right, place.bottom}, shown(color),
                         rounding);
}
void Pen::frame(const ScreenRect& place, Rgba color, float rounding) const {
    draw_->AddRect({place.left, place.top}, {place.right, place.bottom}, shown(color), rounding);
}
void Pen::line(ScreenPoint a, ScreenPoint b, Rgba color, float width) const {
    draw_->AddLine(vec(a), vec(b), shown(color), width);
}
void Pen::path(std::span<const ScreenPoint> points, Rgba color, float width) const {
    draw_->AddPolyline(points_of(points), static_cast<int>(points.size()), shown(color), 0, width);
}
void Pen::polygon(std::span<const ScreenPoint> corners, Rgba color) const {
    draw_->AddConvexPolyFilled(points_of(corners), static_cast<int>(corners.size()), shown(color));
}
void Pen::arc(ScreenPoint middle, float radius, float from, float to, Rgba color,
              float width) const {
    draw_->PathArcTo(vec(middle), radius, from, to, 24);
    // Stroking also clears the path, so the next arc starts afresh.
    draw_->PathStroke(shown(color), 0, width);
}

void Pen::text_in(const ScreenRect& place, std::string_view written, Rgba color) const {
    want_characters(written);
    draw_text_in({{place.left, place.top}, {place.right, place.bottom}}, color, written);
}

void Pen::text(ScreenPoint at, std::string_view written, Rgba color, TextSize size,
               bool upright) const {
    want_characters(written);
    const Fonted fonted(size);
    if (!upright) return draw_text(vec(at), color, written);
    // The text is drawn horizontally first, without being cut off at any edge, and its vertices are
    // then turned.
    const int first = draw_->VtxBuffer.Size;
    draw_->PushClipRectFullScreen();
    draw_text(vec(at), color, written);
    draw_->PopClipRect();
    // The loop starts from an index rather than a saved pointer, because drawing the text may have
    // moved the buffer.
    for (ImDrawVert* corner = draw_->VtxBuffer.Data + first; corner < draw_->VtxBuffer.end();
         ++corner) {
        // A quarter turn anticlockwise about `at`: with `at` at (100, 200), a corner at (130, 210)
        // is 30 to the right and 10 down, and moves to (110, 170).
        const ImVec2 beside{corner->pos.x - at.x, corner->pos.y - at.y};
        corner->pos = {at.x + beside.y, at.y - beside.x};
    }
}

void Pen::image(const ScreenRect& place, const std::shared_ptr<const Image>& image) const {
    if (!has_gpu() || !image || image->pixels.empty()) return;
    auto found = std::ranges::find(*textures, image, &Texture::image);
    if (found == textures->end())
        found = textures->insert(found, Texture{image, upload(*image), 0});
    // Marks the texture as used, so that `forget_images` keeps it while the draw list still refers
    // to its name.
    found->frame = ImGui::GetFrameCount();
    draw_->AddImage(ImTextureID(std::uintptr_t{found->name}), {place.left, place.top},
                    {place.right, place.bottom}, {0, 0}, {1, 1}, shown(theme::rgb(255, 255, 255)));
}

void forget_images() {
    std::erase_if(*textures, [](const Texture& texture) {
        // In frame 100, an image last shown in frame 98 stays, and one last shown in frame 97
        // goes.
        const bool in_use = texture.frame >= ImGui::GetFrameCount() - 2;
        if (!in_use) glDeleteTextures(1, &texture.name);
        return !in_use;
    });
}

void release_images() {
    for (const Texture& texture : *textures) glDeleteTextures(1, &texture.name);
    textures->clear();
}

Clip::Clip(const ScreenRect& place) {
    // `true` intersects the rectangle with the current one, so a nested `Clip` can narrow the
    // visible area but not widen it.
    ImGui::PushClipRect({place.left, place.top}, {place.right, place.bottom}, true);
}
Clip::~Clip() { ImGui::PopClipRect(); }

Picture::Picture(std::string_view label, Size size, const PictureLook& look) {
    // `is_main` takes precedence over `is_row` if both are set.
    const Pressable part(
        label,
        place_widget(
            {.width = size.width, .height = size.height, .fills = look.fills, .grows = look.grows}),
        is_enabled(look.enabled),
        look.is_main  ? KeyRole::MainRow
        : look.is_row ? KeyRole::Row
                      : KeyRole::Plain);
    place_ = rect_of(part.box);
    pressed_ = part.pressed;
    hovered_ = part.hovered;
    held_ = part.held;
    visible_ = part.visible;
    if (!label.empty()) note_widget(Widget::Button, label, "", place_, is_enabled(look.enabled));
    tooltip(look.tooltip);
}

}  // namespace quv::ui
