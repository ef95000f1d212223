#include "ui/canvas/painter.h"

#include <algorithm>
#include <cmath>
#include <cstddef>
#include <utility>

#include "model/geometry/geom.h"
#include "ui/canvas/shaders.h"

namespace quv::ui {
namespace {

/// The uniform block `View` of the shaders. Its values are different for each view.
struct CanvasUniforms {
    float scale[2];
    float offset[2];
    float view[2];
    float ltscale, lwt;
    float paper[4];
    float desk[3];
    float ppp;
};
static_assert(sizeof(CanvasUniforms) == 64);

const std::initializer_list<gl::Attribute> plain_layout{
    {2, GL_FLOAT, offsetof(PlainVertex, x)},
    {4, GL_UNSIGNED_BYTE, offsetof(PlainVertex, color), gl::Attribute::Normalized},
    {1, GL_UNSIGNED_INT, offsetof(PlainVertex, look), gl::Attribute::Integer},
};
/// The attributes of one line, which consists of two successive vertices.
const std::initializer_list<gl::Attribute> line_layout{
    {2, GL_FLOAT, offsetof(PlainVertex, x)},
    {4, GL_UNSIGNED_BYTE, offsetof(PlainVertex, color), gl::Attribute::Normalized},
    {1, GL_UNSIGNED_INT, offsetof(PlainVertex, look), gl::Attribute::Integer},
    {2, GL_FLOAT, sizeof(PlainVertex) + offsetof(PlainVertex, x)},
    {1, GL_UNSIGNED_INT, sizeof(PlainVertex) + offsetof(PlainVertex, look), gl::Attribute::Integer},
};
const std::initializer_list<gl::Attribute> styled_layout{
    {4, GL_FLOAT, offsetof(StyledLine, ax)},
    {2, GL_FLOAT, offsetof(StyledLine, start)},
    {1, GL_UNSIGNED_INT, offsetof(StyledLine, style), gl::Attribute::Integer},
    {4, GL_UNSIGNED_BYTE, offsetof(StyledLine, color), gl::Attribute::Normalized},
};
const std::initializer_list<gl::Attribute> marker_layout{
    {2, GL_FLOAT, offsetof(MarkerLine, x)},
    {4, GL_FLOAT, offsetof(MarkerLine, ax)},
    {1, GL_UNSIGNED_INT, offsetof(MarkerLine, style), gl::Attribute::Integer},
    {4, GL_UNSIGNED_BYTE, offsetof(MarkerLine, color), gl::Attribute::Normalized},
};

gl::Vertices triangles(std::span<const PlainVertex> vertices) {
    return {vertices.data(), vertices.size(), sizeof(PlainVertex), plain_layout};
}
gl::Vertices lines(std::span<const PlainVertex> vertices) {
    return {vertices.data(), vertices.size() / 2, 2 * sizeof(PlainVertex), line_layout, 1};
}
gl::Vertices styled_lines(std::span<const StyledLine> lines) {
    return {lines.data(), lines.size(), sizeof(StyledLine), styled_layout, 1};
}
gl::Vertices markers(std::span<const MarkerLine> markers) {
    return {markers.data(), markers.size(), sizeof(MarkerLine), marker_layout, 1};
}

/// A chunk is drawn in pieces, so that drawing one piece never takes long. This is the greatest
/// number of vertices, lines or markers in a piece. No line or triangle is divided between two
/// pieces.
template <class Vertex>
constexpr std::size_t piece_size = 24'999;
template <>
constexpr std::size_t piece_size<PlainVertex> = 2 * 24'999;

template <class Vertex>
std::size_t pieces_of(std::span<const Vertex> list) {
    return (list.size() + piece_size<Vertex> - 1) / piece_size<Vertex>;
}

/// Returns the part of the canvas on which a view may draw, measured from the canvas's upper left
/// corner.
ScreenRect shown_part(const CanvasPicture& picture, const CanvasView& view) {
    const float width = picture.canvas.width(), height = picture.canvas.height();
    const ScreenRect clip = view.clip.value_or(ScreenRect{0, 0, width, height});
    return {std::max(clip.left, 0.0f), std::max(clip.top, 0.0f), std::min(clip.right, width),
            std::min(clip.bottom, height)};
}

/// A rectangle in whole pixels, measured from the lower left corner of the window or the texture.
struct PixelRect {
    float left, bottom, right, top;
};
/// Returns the rectangle of the canvas in the framebuffer that is in use.
PixelRect canvas_in_pixels() {
    GLfloat viewport[4];
    glGetFloatv(GL_VIEWPORT, viewport);
    const auto [left, bottom, width, height] = std::to_array(viewport);
    return {left, bottom, left + width, bottom + height};
}
/// Returns the pixels of a part of the canvas. `part` is in screen points from the canvas's upper
/// left corner.
PixelRect part_of(const PixelRect& canvas, const ScreenRect& part, float pixels_per_point) {
    const auto pixels = [&](float points) { return std::round(points * pixels_per_point); };
    return {canvas.left + pixels(part.left), canvas.top - pixels(part.bottom),
            canvas.left + pixels(part.right), canvas.top - pixels(part.top)};
}

void draw_only_in(const PixelRect& place) {
    glEnable(GL_SCISSOR_TEST);
    glScissor(static_cast<GLint>(place.left), static_cast<GLint>(place.bottom),
              static_cast<GLsizei>(std::max(place.right - place.left, 0.0f)),
              static_cast<GLsizei>(std::max(place.top - place.bottom, 0.0f)));
}

}  // namespace

BBox seen_through(const CanvasPicture& picture, const CanvasView& view) {
    const ScreenRect part = shown_part(picture, view);
    if (part.width() <= 0 || part.height() <= 0) return {};
    const float right = picture.canvas.width() / 2 + view.middle.x;
    const float down = picture.canvas.height() / 2 - view.middle.y;
    const auto to_drawing = [&](float x, float y) {
        return view.center + P{double{x - right}, double{down - y}} * (1 / view.scale);
    };
    // How far a wide line or a large marker may reach beyond its coordinates, in screen points.
    constexpr double widest_line = 32;
    return BBox::around(to_drawing(part.left, part.top), to_drawing(part.right, part.bottom))
        .grown(widest_line / view.scale);
}

CanvasPainter::CanvasPainter()
    : plain_(shaders::head(), shaders::plain_vertex, shaders::plain_fragment),
      line_(shaders::head(), shaders::line_vertex, shaders::line_fragment),
      styled_(shaders::head(), shaders::styled_vertex, shaders::styled_fragment),
      marker_(shaders::head(), shaders::marker_vertex, shaders::line_fragment),
      text_(shaders::head(), shaders::text_vertex, shaders::text_fragment) {
    glGenBuffers(1, &uniforms_);
    place_at({});
}

CanvasPainter::~CanvasPainter() { glDeleteBuffers(1, &uniforms_); }

void CanvasPainter::look_through(const CanvasPicture& picture, const CanvasView& view) {
    glDisable(GL_STENCIL_TEST);
    if (!view.outline.empty()) {
        const CanvasView plain_points{.clip = view.clip};
        set_view(picture, plain_points);
        draw_only_inside(view.outline);
    }
    set_view(picture, view);
}

/// From now on, cuts off everything that is drawn outside of a polygon. To find the pixels inside,
/// a fan of triangles over the corners of the polygon inverts the stencil bit of each pixel that a
/// triangle covers. The pixels that are inverted an odd number of times lie inside, whatever the
/// shape of the polygon.
void CanvasPainter::draw_only_inside(const std::vector<P>& outline) {
    std::vector<PlainVertex> corners;
    for (const P p : outline)
        corners.push_back({static_cast<float>(p.x), static_cast<float>(p.y), 0, 0});
    glEnable(GL_STENCIL_TEST);
    glStencilMask(1);
    glClearStencil(0);
    glClear(GL_STENCIL_BUFFER_BIT);
    glColorMask(GL_FALSE, GL_FALSE, GL_FALSE, GL_FALSE);
    glStencilFunc(GL_ALWAYS, 0, 1);
    glStencilOp(GL_KEEP, GL_KEEP, GL_INVERT);
    use(plain_, {});
    triangles(corners).draw(GL_TRIANGLE_FAN);
    glColorMask(GL_TRUE, GL_TRUE, GL_TRUE, GL_TRUE);
    glStencilFunc(GL_EQUAL, 1, 1);
    glStencilOp(GL_KEEP, GL_KEEP, GL_KEEP);
}

void CanvasPainter::set_view(const CanvasPicture& picture, const CanvasView& view) {
    picture_ = &picture;
    view_ = &view;
    const ScreenRect& canvas = picture.canvas;
    const float width = canvas.width(), height = canvas.height();
    const float ppp = picture.pixels_per_point;
    const PixelRect pixels = canvas_in_pixels();
    const ScreenRect& paper = picture.paper;
    // The numbers of pixels for each point of the canvas, across and up. They can differ slightly
    // from `pixels_per_point`, because the canvas is rounded to whole pixels. The edges of the
    // white paper are calculated with these exact numbers: the shaders choose black or white lines
    // by whether a pixel lies on the paper.
    const float across = (pixels.right - pixels.left) / width;
    const float up = (pixels.top - pixels.bottom) / height;
    const std::array<float, 4> desk = gl::channels(picture.background);
    const CanvasUniforms values{
        .scale = {static_cast<float>(view.scale * 2 / width),
                  static_cast<float>(view.scale * 2 / height)},
        .offset = {view.middle.x * 2 / width, view.middle.y * 2 / height},
        .view = {pixels.right - pixels.left, pixels.top - pixels.bottom},
        .ltscale = view.linetype_scale,
        .lwt = picture.lineweights ? 1.0f : 0.0f,
        .paper = {pixels.left + (paper.left - canvas.left) * across,
                  pixels.bottom + (canvas.bottom - paper.bottom) * up,
                  pixels.left + (paper.right - canvas.left) * across,
                  pixels.bottom + (canvas.bottom - paper.top) * up},
        .desk = {desk[0], desk[1], desk[2]},
        .ppp = ppp,
    };
    glBindBuffer(GL_UNIFORM_BUFFER, uniforms_);
    glBufferData(GL_UNIFORM_BUFFER, sizeof values, &values, GL_STREAM_DRAW);
    glBindBufferBase(GL_UNIFORM_BUFFER, 0, uniforms_);
    glEnable(GL_BLEND);
    glBlendEquation(GL_FUNC_ADD);
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glDisable(GL_CULL_FACE);
    glDisable(GL_DEPTH_TEST);
    draw_only_in(part_of(pixels, shown_part(picture, view), ppp));
}

/// Starts to use a shader program for shapes whose coordinates are relative to `origin`. Large
/// coordinates are subtracted before they become `float`, which avoids rounding errors.
void CanvasPainter::use(const gl::Program& program, P origin) const {
    const P way = (place_(origin) - view_->center) * view_->scale;
    program.use();
    glUniform2f(program.uniform("shift"), static_cast<float>(way.x * 2 / picture_->canvas.width()),
                static_cast<float>(way.y * 2 / picture_->canvas.height()));
}

CanvasPainter::Lists CanvasPainter::lists_of(const SceneChunk& chunk) {
    const auto list = [](const auto& shared) {
        return shared ? std::span(*shared) : decltype(std::span(*shared)){};
    };
    return {chunk.origin, list(chunk.plain_lines), list(chunk.fills), list(chunk.styled_lines),
            list(chunk.markers)};
}

CanvasPainter::Lists CanvasPainter::lists_of(const LooseGeometry& shapes) {
    return {shapes.origin, shapes.shapes.lines, shapes.shapes.fills, {}, shapes.shapes.markers};
}

std::size_t CanvasPainter::pieces(const Lists& lists, Layer layer) {
    switch (layer) {
        case Layer::Fills:
            return pieces_of(lists.fills);
        case Layer::Styled:
            return pieces_of(lists.styled) + pieces_of(lists.markers);
        case Layer::Lines:
            return pieces_of(lists.lines);
        case Layer::Texts:
            break;
    }
    return 0;
}

std::size_t CanvasPainter::pieces(const SceneChunk& chunk, Layer layer) {
    // The texts of a chunk are always drawn in one piece, because their number is known only after
    // they are laid out.
    return layer == Layer::Texts ? 1 : pieces(lists_of(chunk), layer);
}

std::size_t CanvasPainter::pieces(const LooseGeometry& shapes, Layer layer) {
    return pieces(lists_of(shapes), layer);
}

std::size_t CanvasPainter::paint(const Lists& lists, Buffers& buffers, Layer layer,
                                 std::size_t piece) {
    const auto draw = [&]<class Vertex>(const gl::Program& program, std::span<const Vertex> list,
                                        std::vector<gl::Vertices>& kept, const auto& upload) {
        const std::size_t first = piece * piece_size<Vertex>;
        // The chunk may have been tessellated again since its pieces were counted, and have fewer
        // of them now.
        if (first >= list.size()) return std::size_t{0};
        if (kept.size() <= piece) kept.resize(piece + 1);
        gl::Vertices& here = kept[piece];
        const auto part = list.subspan(first, std::min(piece_size<Vertex>, list.size() - first));
        if (here.count() == 0) here = upload(part);
        use(program, lists.origin);
        if (layer == Layer::Fills) {
            here.draw(GL_TRIANGLES);
        } else {
            here.draw_instances(0, here.count());
        }
        return part.size();
    };
    const std::size_t styled = pieces_of(lists.styled);
    switch (layer) {
        case Layer::Fills:
            return draw(plain_, lists.fills, buffers.fills, triangles);
        case Layer::Styled:
            if (piece < styled)
                return 2 * draw(styled_, lists.styled, buffers.styled, styled_lines);
            piece -= styled;
            return 2 * draw(marker_, lists.markers, buffers.markers, markers);
        case Layer::Lines:
            return draw(line_, lists.lines, buffers.lines, lines);
        case Layer::Texts:
            break;
    }
    return 0;
}

std::size_t CanvasPainter::paint(const SceneChunk& chunk, Layer layer, std::size_t piece) {
    ChunkBuffers& buffers = chunks_[chunk.id];
    if (buffers.version != chunk.version) {
        static_cast<Buffers&>(buffers) = {};
        buffers.version = chunk.version;
    }
    if (layer == Layer::Texts) return paint_texts(chunk, buffers);
    return paint(lists_of(chunk), buffers, layer, piece);
}

std::size_t CanvasPainter::paint(const SceneChunk& chunk) {
    std::size_t vertices = 0;
    for (const Layer layer : layers) {
        for (std::size_t piece = 0; piece < pieces(chunk, layer); ++piece) {
            vertices += paint(chunk, layer, piece);
        }
    }
    return vertices;
}

std::size_t CanvasPainter::paint_highlighted(const SceneChunk& chunk, std::size_t piece) {
    const GLint glow = plain_.uniform("glow");
    plain_.use();
    glUniform4fv(glow, 1, gl::channels(Highlight::fill_color).data());
    const std::size_t vertices = paint(chunk, Layer::Fills, piece);
    glUniform4f(glow, 0, 0, 0, 0);
    return vertices;
}

std::size_t CanvasPainter::paint_texts(const SceneChunk& chunk, ChunkBuffers& buffers) {
    std::size_t made = 0;
    if (view_->document && buffers.content_version != chunk.content_version) {
        buffers.content_version = chunk.content_version;
        const auto labels = view_->scene->labels(chunk, *view_->document, picture_->toggles);
        buffers.texts = ChunkTexts(labels, chunk.origin, glyphs_);
        // Laying out a text takes about as long as drawing 20 vertices, even if it is too small to
        // be drawn.
        constexpr std::size_t vertices_for_each = 20;
        made = vertices_for_each * labels.size();
    }
    if (buffers.texts.empty()) return 0;
    glyphs_.bind(text_);
    use(text_, chunk.origin);
    return made + buffers.texts.draw(view_->scale * picture_->pixels_per_point *
                                     geom::length_factor(place_));
}

void CanvasPainter::paint(const LooseGeometry& shapes, Buffers& buffers) {
    const Lists lists = lists_of(shapes);
    for (const Layer layer : layers) {
        for (std::size_t piece = 0; piece < pieces(lists, layer); ++piece) {
            paint(lists, buffers, layer, piece);
        }
    }
}

void CanvasPainter::paint(const LooseGeometry& shapes) {
    Buffers for_once;
    paint(shapes, for_once);
}

void CanvasPainter::Kept::change_to(const std::shared_ptr<const LooseGeometry>& shapes) {
    if (source == shapes) return;
    static_cast<Buffers&>(*this) = {};
    source = shapes;
}

std::size_t CanvasPainter::paint_highlight(Layer layer, std::size_t piece) {
    const auto view = static_cast<std::size_t>(view_ - picture_->views.data());
    if (highlights_.size() <= view) highlights_.resize(view + 1);
    const auto& shapes = picture_->highlights[view];
    highlights_[view].change_to(shapes);
    return paint(lists_of(*shapes), highlights_[view], layer, piece);
}

void CanvasPainter::paint(const CanvasOverlay& overlay) {
    place_at(overlay.place);
    if (overlay.moving) {
        moving_.change_to(overlay.moving);
        for (const auto& chunk : overlay.moving->shapes.whole_fills) {
            const std::size_t all = pieces(*chunk, Layer::Fills);
            for (std::size_t piece = 0; piece < all; ++piece) paint_highlighted(*chunk, piece);
        }
        paint(*overlay.moving, moving_);
    }
    if (overlay.new_objects) {
        look_through(*picture_, *overlay.new_objects);
        std::vector<std::pair<const SceneChunk*, Layer>> order;
        for (const SceneChunk& chunk : view_->scene->chunks()) {
            for (const Layer layer : layers) order.emplace_back(&chunk, layer);
            in_overlay_.insert(chunk.id);
        }
        std::ranges::stable_sort(
            order, {}, [](const auto& step) { return step.first->painted_at(step.second); });
        for (const auto& [chunk, layer] : order) {
            const std::size_t all = pieces(*chunk, layer);
            for (std::size_t piece = 0; piece < all; ++piece) paint(*chunk, layer, piece);
        }
    }
    place_at({});
    if (!overlay.labels.empty()) {
        const ChunkTexts texts(overlay.labels, view_->center, glyphs_);
        glyphs_.bind(text_);
        use(text_, view_->center);
        texts.draw(view_->scale * picture_->pixels_per_point);
    }
}

void CanvasPainter::place_at(const Affine& place) {
    place_ = place;
    const std::array turn{static_cast<float>(place.m00), static_cast<float>(place.m10),
                          static_cast<float>(place.m01), static_cast<float>(place.m11)};
    for (const gl::Program* program : {&plain_, &line_, &styled_, &marker_, &text_}) {
        program->use();
        glUniformMatrix2fv(program->uniform("turn"), 1, GL_FALSE, turn.data());
    }
}

void CanvasPainter::keep_only(std::initializer_list<const CanvasPicture*> pictures) {
    std::unordered_set<std::uint64_t> live = std::exchange(in_overlay_, {});
    for (const CanvasPicture* picture : pictures) {
        for (const auto* views : {&picture->viewports, &picture->views, &picture->new_objects}) {
            for (const CanvasView& view : *views) {
                for (const SceneChunk& chunk : view.scene->chunks()) live.insert(chunk.id);
            }
        }
    }
    std::erase_if(chunks_, [&](const auto& entry) { return !live.contains(entry.first); });
    for (Kept& highlight : highlights_) {
        const auto shows_it = [&](const CanvasPicture* picture) {
            return std::ranges::count(picture->highlights, highlight.source) > 0;
        };
        if (std::ranges::none_of(pictures, shows_it)) highlight.change_to({});
    }
}

}  // namespace quv::ui
