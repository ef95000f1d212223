/*
 * Draws the canvas into an off-screen texture with OpenGL and keeps the geometry of scene chunks
 * on the GPU from one picture to the next. CanvasRenderer::draw compares the wanted picture with
 * the last one; it redraws on a difference or, during a slow motion, returns the old texture with
 * a new place. A redraw visits each view, uploads the changed chunks in sight and draws them in
 * runs of equal draw order. draw_overlay then adds moving objects and labels without touching the
 * texture, and works with the picture of the last redraw. A current OpenGL context is needed from
 * construction to destruction.
 */
#include "ui/canvas_renderer.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstddef>
#include <cstring>
#include <unordered_map>

#include "platform/clock.h"
#include "ui/canvas_shaders.h"
#include "ui/gl.h"
#include "ui/text_renderer.h"

namespace quv::ui {
namespace {

// Views past this number are not drawn, because the uniform buffer has one slot for each: 64 slots
// of 256 bytes, 16384 in all.
constexpr std::size_t most_views = 64;
constexpr std::size_t slot_size = 256;  // no driver wants a larger alignment

/// As the shaders read it, one for each view.
struct CanvasUniforms {
    float scale[2];
    float offset[2];
    float view[2];
    float ltscale, lwt, inv, ppp;
    float p1, p2;
};
// The order and offsets must match the std140 block View in the shaders: three pairs fill bytes 0
// to 23 and six floats bytes 24 to 47. p1 and p2 round the 40 bytes in use up to a multiple of 16.
static_assert(sizeof(CanvasUniforms) == 48);

// The order of the entries matches the locations 0, 1 and 2 in plain_vertex. Normalized turns
// colour bytes into 0 to 1, while Integer keeps the adaptive code a whole number.
const std::initializer_list<gl::Attribute> plain_layout{
    {2, GL_FLOAT, offsetof(PlainVertex, x)},
    {4, GL_UNSIGNED_BYTE, offsetof(PlainVertex, color), gl::Attribute::Normalized},
    {1, GL_UNSIGNED_INT, offsetof(PlainVertex, adaptive), gl::Attribute::Integer},
};
/// Both ends of a line in one.
const std::initializer_list<gl::Attribute> line_layout{
    {2, GL_FLOAT, offsetof(PlainVertex, x)},
    {4, GL_UNSIGNED_BYTE, offsetof(PlainVertex, color), gl::Attribute::Normalized},
    {1, GL_UNSIGNED_INT, offsetof(PlainVertex, adaptive), gl::Attribute::Integer},
    {2, GL_FLOAT, sizeof(PlainVertex) + offsetof(PlainVertex, x)},
};
// These follow the locations 0 to 5 in styled_vertex; a change to one needs the same change in the
// other.
const std::initializer_list<gl::Attribute> styled_layout{
    {2, GL_FLOAT, offsetof(StyledVertex, x)},
    {2, GL_FLOAT, offsetof(StyledVertex, dx)},
    {1, GL_FLOAT, offsetof(StyledVertex, dist)},
    {1, GL_FLOAT, offsetof(StyledVertex, side)},
    {1, GL_UNSIGNED_INT, offsetof(StyledVertex, style), gl::Attribute::Integer},
    {4, GL_UNSIGNED_BYTE, offsetof(StyledVertex, color), gl::Attribute::Normalized},
};

gl::Vertices triangles(const std::vector<PlainVertex>& vertices) {
    return {vertices.data(), vertices.size(), sizeof(PlainVertex), plain_layout};
}
gl::Vertices lines(const std::vector<PlainVertex>& vertices) {
    // Two neighbouring vertices make one instance, so the stride is doubled and the count halved:
    // 10 vertices give 5 lines. The line's colour and adaptive code come from its first end, as
    // line_layout reads just the position of the second.
    return {vertices.data(), vertices.size() / 2, 2 * sizeof(PlainVertex), line_layout, 1};
}
void draw_lines(const gl::Vertices& all) { all.draw_instances(0, all.count()); }

// What the GPU holds for one chunk. version tells which geometry was uploaded and content_version
// which texts; last_shown is the number of the last picture that had the chunk in its scene.
struct ChunkBuffers {
    std::uint64_t version = 0, content_version = 0;
    gl::Vertices lines, fills, styled;
    ChunkTexts texts;
    std::uint64_t last_shown = 0;
};

using Run = std::vector<std::pair<const SceneChunk*, const ChunkBuffers*>>;

}  // namespace

struct CanvasRenderer::State {
    gl::Program plain_program{shaders::head(), shaders::plain_vertex, shaders::plain_fragment};
    gl::Program line_program{shaders::head(), shaders::line_vertex, shaders::line_fragment};
    gl::Program styled_program{shaders::head(), shaders::styled_vertex, shaders::styled_fragment};
    gl::Program text_program{shaders::head(), shaders::text_vertex, shaders::text_fragment};
    GLuint uniforms = 0;
    GlyphTable glyphs;
    std::unordered_map<std::uint64_t, ChunkBuffers> chunks;  // by chunk id
    gl::Picture target;
    // The picture that the target's texture now holds; empty until the first redraw.
    std::optional<CanvasPicture> drawn;
    /// On the GPU while they follow the pointer.
    struct Moving {
        // Tells which geometry the two buffers were made from. Holding it also keeps its address
        // from being reused by another one, so comparing the pointers is enough.
        std::shared_ptr<const LooseGeometry> source;
        gl::Vertices lines, fills;
    } moving;
    // Numbers the redraws; chunks whose last_shown lags behind it are dropped at the end of
    // State::draw.
    std::uint64_t pictures = 0;
    platform::Seconds cost{0};  // of the last one

    State() {
        glGenBuffers(1, &uniforms);
        glBindBuffer(GL_UNIFORM_BUFFER, uniforms);
        // The whole buffer is allocated once without contents; write_uniforms fills one slot at a
        // time.
        glBufferData(GL_UNIFORM_BUFFER, most_views * slot_size, nullptr, GL_DYNAMIC_DRAW);
        // No turn is the resting state of both programs, and draw_moving returns to it after each
        // use.
        turn_by({1, 0, 0, 1});
    }
    ~State() { glDeleteBuffers(1, &uniforms); }

    void write_uniforms(const CanvasPicture& picture, std::size_t slot,
                        const CanvasView& view) const;
    void upload(const CanvasView& view, const CanvasPicture& picture, const BBox& seen);
    void draw_view(const CanvasPicture& picture, const CanvasView& view);
    void draw_run(const CanvasPicture& picture, const CanvasView& view, const Run& run);
    void draw_loose(const CanvasPicture& picture, const CanvasView& view,
                    const LooseGeometry& shapes);
    void shift_to(const gl::Program& program, const CanvasPicture& picture, const CanvasView& view,
                  P origin) const;
    void draw(const CanvasPicture& picture);
    void turn_by(const std::array<float, 4>& turn) const;
    void draw_moving(const CanvasPicture& picture, const CanvasOverlay& overlay);
    void draw_overlay(const CanvasPicture& picture, const CanvasOverlay& overlay);
};

void CanvasRenderer::State::write_uniforms(const CanvasPicture& picture, std::size_t slot,
                                           const CanvasView& view) const {
    const float width = picture.canvas.width(), height = picture.canvas.height();
    // Clip space runs from -1 to 1, hence the factor 2. At 4 points per drawing unit on a canvas
    // 800 points wide, the x scale is 0.01, so 100 units reach from the centre to the edge.
    const CanvasUniforms values{
        .scale = {static_cast<float>(view.scale * 2 / width),
                  static_cast<float>(view.scale * 2 / height)},
        .offset = {view.middle.x * 2 / width, view.middle.y * 2 / height},
        .view = {width, height},
        .ltscale = view.linetype_scale,
        .lwt = picture.lineweights ? 1.0f : 0.0f,
        .inv = picture.light_ground ? 1.0f : 0.0f,
        .ppp = picture.pixels_per_point,
    };
    glBindBuffer(GL_UNIFORM_BUFFER, uniforms);
    const auto offset = static_cast<GLintptr>(slot * slot_size);
    glBufferSubData(GL_UNIFORM_BUFFER, offset, sizeof values, &values);
    // The draws that follow read this slot through binding 0, until the next call binds another.
    glBindBufferRange(GL_UNIFORM_BUFFER, 0, uniforms, offset, sizeof values);
}

/// The difference of two large coordinates is taken before it becomes a float.
void CanvasRenderer::State::shift_to(const gl::Program& program, const CanvasPicture& picture,
                                     const CanvasView& view, P origin) const {
    // With the origin at x 1000010, the centre at 1000000, a scale of 4 and a width of 800, way.x
    // is 40 and the shift 0.1. Vertices and shift both stay small, so no digits are lost at large
    // coordinates.
    const P way = (origin - view.center) * view.scale;
    // glUniform2f writes to the program in use, so the caller must have called use() on this
    // program first.
    glUniform2f(program.uniform("shift"), static_cast<float>(way.x * 2 / picture.canvas.width()),
                static_cast<float>(way.y * 2 / picture.canvas.height()));
}

void CanvasRenderer::State::upload(const CanvasView& view, const CanvasPicture& picture,
                                   const BBox& seen) {
    // Built at most once in a call, and only when some chunk needs new labels.
    std::optional<StyleContext> styles;
    for (const SceneChunk& chunk : view.scene->chunks()) {
        ChunkBuffers& buffers = chunks[chunk.id];
        // Marked before the test for visibility, so a chunk outside the view keeps its buffers for
        // when it comes back into sight.
        buffers.last_shown = pictures;
        // A changed chunk out of sight keeps its old version number here, and so is uploaded when
        // it first comes into view.
        if (buffers.version == chunk.version || !chunk.bounds.meets(seen)) continue;
        buffers.version = chunk.version;
        if (chunk.plain_lines) buffers.lines = lines(*chunk.plain_lines);
        if (chunk.fills) buffers.fills = triangles(*chunk.fills);
        if (chunk.styled_lines) {
            buffers.styled = {chunk.styled_lines->data(), chunk.styled_lines->size(),
                              sizeof(StyledVertex), styled_layout};
        }
        // Labels are made again only when the contents changed. This is reached only after a
        // change of version, so a new content_version has to come with a new version to be
        // noticed.
        if (!view.document || buffers.content_version == chunk.content_version) continue;
        buffers.content_version = chunk.content_version;
        if (!styles) {
            styles =
                StyleContext::from_document(*view.document, &view.scene->cache(), picture.toggles);
        }
        // The labels are placed relative to the chunk's origin, the same one that draw_run passes
        // to shift_to.
        buffers.texts = ChunkTexts(labels_of(chunk, *view.document, *styles), chunk.origin, glyphs);
    }
}

/// Fills lie under wide and dashed lines, these under thin ones, texts on top.
void CanvasRenderer::State::draw_run(const CanvasPicture& picture, const CanvasView& view,
                                     const Run& run) {
    // Each program goes through the whole run before the next one starts. This keeps the layers
    // across chunks: a fill of the last chunk still lies under a thin line of the first. The shift
    // is set for each chunk since each has its own origin.
    const auto each = [&](const gl::Program& program, const auto& draw) {
        for (const auto& [chunk, buffers] : run) {
            shift_to(program, picture, view, chunk->origin);
            draw(*buffers);
        }
    };
    plain_program.use();
    each(plain_program, [](const ChunkBuffers& b) { b.fills.draw(GL_TRIANGLES); });
    styled_program.use();
    each(styled_program, [](const ChunkBuffers& b) { b.styled.draw(GL_TRIANGLES); });
    line_program.use();
    each(line_program, [](const ChunkBuffers& b) { draw_lines(b.lines); });
    glyphs.bind(text_program);
    each(text_program, [&](const ChunkBuffers& b) { b.texts.draw(view.scale); });
}

void CanvasRenderer::State::draw_view(const CanvasPicture& picture, const CanvasView& view) {
    const float width = picture.canvas.width(), height = picture.canvas.height();
    const ScreenRect clip = view.clip.value_or(ScreenRect{0, 0, width, height});
    const ScreenRect shown{std::max(clip.left, 0.0f), std::max(clip.top, 0.0f),
                           std::min(clip.right, width), std::min(clip.bottom, height)};
    // A view clipped away entirely uploads and draws nothing.
    if (shown.width() <= 0 || shown.height() <= 0) return;
    const float ppp = picture.pixels_per_point;
    // Edges are rounded first and subtracted later, so that neighbouring views meet without a gap
    // or an overlap. At 1.5 pixels per point, edges at 11 and 21 become 17 and 32, and a view
    // beginning at 21 also begins at pixel 32.
    const auto left = std::lround(shown.left * ppp), right = std::lround(shown.right * ppp);
    const auto top = std::lround(shown.top * ppp), bottom = std::lround(shown.bottom * ppp);
    // The scissor counts from the bottom while the canvas counts from the top: with a height of
    // 100 pixels and a bottom edge at 80, y is 20. A sliver that rounds to nothing still gets one
    // pixel.
    glScissor(static_cast<GLint>(left), static_cast<GLint>(std::lround(height * ppp) - bottom),
              static_cast<GLsizei>(std::max(right - left, 1L)),
              static_cast<GLsizei>(std::max(bottom - top, 1L)));

    // Undoes the mapping of the shaders, from canvas points to drawing units, with y turned
    // upwards. For a width of 800, a middle of 0 and a scale of 4, x 0 lies 100 units left of the
    // centre.
    const auto to_drawing = [&](float x, float y) {
        return view.center +
               P{x - width / 2 - view.middle.x, height / 2 - y - view.middle.y} * (1 / view.scale);
    };
    const BBox seen =
        BBox::around(to_drawing(shown.left, shown.top), to_drawing(shown.right, shown.bottom));
    upload(view, picture, seen);

    std::vector<const SceneChunk*> order;
    for (const SceneChunk& chunk : view.scene->chunks()) {
        if (chunk.bounds.meets(seen)) order.push_back(&chunk);
    }
    // The stable sort keeps the scene's order among chunks of equal dorder.
    std::ranges::stable_sort(order, {}, &SceneChunk::dorder);
    // Chunks of equal dorder form one run: orders 0, 0, 1, 1, 1 give two. Layers hold only within
    // a run, so a fill in the second covers even the thin lines of the first.
    for (auto begin = order.begin(); begin != order.end();) {
        const auto end = std::find_if(
            begin, order.end(), [&](const SceneChunk* c) { return c->dorder != (*begin)->dorder; });
        Run run;
        for (auto chunk = begin; chunk != end; ++chunk)
            run.emplace_back(*chunk, &chunks[(*chunk)->id]);
        draw_run(picture, view, run);
        begin = end;
    }
}

// The vertices are uploaded anew on each call, which happens only on a redraw; draw_moving keeps
// its buffers because it runs in every frame of a move.
void CanvasRenderer::State::draw_loose(const CanvasPicture& picture, const CanvasView& view,
                                       const LooseGeometry& shapes) {
    plain_program.use();
    shift_to(plain_program, picture, view, shapes.origin);
    triangles(shapes.shapes.fills).draw(GL_TRIANGLES);
    line_program.use();
    shift_to(line_program, picture, view, shapes.origin);
    draw_lines(lines(shapes.shapes.lines));
}

void CanvasRenderer::State::draw(const CanvasPicture& picture) {
    // Counted up first, because upload stamps the chunks with this number.
    ++pictures;
    const auto pixels = [&](float points) {
        // At least one pixel, so that an empty canvas still gives a texture of valid size.
        return std::max(static_cast<int>(std::lround(points * picture.pixels_per_point)), 1);
    };
    target.begin(pixels(picture.canvas.width()), pixels(picture.canvas.height()));
    // Red sits in the lowest byte, then green, then blue: 0x804020 gives 32, 64 and 128 out of
    // 255.
    const auto channel = [&](int shift) {
        return static_cast<float>(picture.background >> shift & 255) / 255;
    };
    glClearColor(channel(0), channel(8), channel(16), 1);
    glClear(GL_COLOR_BUFFER_BIT);
    glEnable(GL_BLEND);
    glBlendEquation(GL_FUNC_ADD);
    // Alpha has its own factors so that the texture stays opaque. A line of alpha 0.5 over 1 gives
    // 0.5 + 0.5 = 1; with the colour factors it would give 0.75 and let the window show through.
    glBlendFuncSeparate(GL_SRC_ALPHA, GL_ONE_MINUS_SRC_ALPHA, GL_ONE, GL_ONE_MINUS_SRC_ALPHA);
    glDisable(GL_CULL_FACE);
    // What is drawn later covers what came before, so the order of the draws alone decides, not a
    // depth.
    glDisable(GL_DEPTH_TEST);

    const CanvasView plain_points;
    if (picture.ground) {
        write_uniforms(picture, 0, plain_points);
        draw_loose(picture, plain_points, *picture.ground);
    }
    glEnable(GL_SCISSOR_TEST);
    for (std::size_t i = 0; i < std::min(picture.views.size(), most_views); ++i) {
        write_uniforms(picture, i, picture.views[i]);
        draw_view(picture, picture.views[i]);
    }
    if (picture.highlight && !picture.views.empty()) {
        // Slot 0 is written and bound again, since the loop left the last view bound.
        write_uniforms(picture, 0, picture.views[0]);
        draw_loose(picture, picture.views[0], *picture.highlight);
    }
    target.finish();
    // Chunks that no view listed in this picture are gone from the scenes shown; erasing them
    // frees their buffers.
    std::erase_if(chunks, [&](const auto& entry) { return entry.second.last_shown != pictures; });
}

void CanvasRenderer::State::draw_moving(const CanvasPicture& picture,
                                        const CanvasOverlay& overlay) {
    // Vertices are uploaded only when other objects start to move. During the move itself just the
    // turn and the shift change.
    if (moving.source != overlay.moving) {
        const Highlight& shapes = overlay.moving->shapes;
        moving = {overlay.moving, lines(shapes.lines), triangles(shapes.fills)};
    }
    const Affine& place = overlay.place;
    // OpenGL expects the matrix column by column. A quarter turn to the left passes 0, 1, -1, 0,
    // which takes the point (1, 0) to (0, 1).
    const std::array<float, 4> turn{static_cast<float>(place.m00), static_cast<float>(place.m10),
                                    static_cast<float>(place.m01), static_cast<float>(place.m11)};
    turn_by(turn);
    plain_program.use();
    // The turn acts on vertices relative to the origin, so the rest of the transform is had by
    // placing the origin itself, before anything becomes a float.
    shift_to(plain_program, picture, picture.views[0], place(overlay.moving->origin));
    moving.fills.draw(GL_TRIANGLES);
    line_program.use();
    shift_to(line_program, picture, picture.views[0], place(overlay.moving->origin));
    draw_lines(moving.lines);
    // Other draws use the same two programs without setting the turn, and would otherwise come out
    // turned.
    turn_by({1, 0, 0, 1});
}

void CanvasRenderer::State::turn_by(const std::array<float, 4>& turn) const {
    // Each program has its own copy of the uniform and must be in use to take it. Callers call
    // use() again, as line_program is left current.
    for (const gl::Program* program : {&plain_program, &line_program}) {
        program->use();
        glUniformMatrix2fv(program->uniform("turn"), 1, GL_FALSE, turn.data());
    }
}

void CanvasRenderer::State::draw_overlay(const CanvasPicture& picture,
                                         const CanvasOverlay& overlay) {
    // Needs at least one view; CanvasRenderer::draw_overlay tests for it.
    const CanvasView& view = picture.views[0];
    write_uniforms(picture, 0, view);
    if (overlay.moving) draw_moving(picture, overlay);
    if (overlay.labels.empty()) return;
    const ChunkTexts texts(overlay.labels, view.center, glyphs);
    glyphs.bind(text_program);
    // The labels start from the view's centre, so this shift is zero. It still has to be set,
    // because the uniform keeps the value of the last chunk drawn.
    shift_to(text_program, picture, view, view.center);
    texts.draw(view.scale);
}

CanvasRenderer::CanvasRenderer() : state_(std::make_unique<State>()) {}
CanvasRenderer::~CanvasRenderer() = default;

namespace {

/// Whether one picture is the other one looked at from elsewhere.
bool differ_by_view(const CanvasPicture& a, const CanvasPicture& b) {
    // One texture can be moved and scaled as a whole, so several views, each with its own scale,
    // do not qualify.
    if (a.views.size() != 1 || b.views.size() != 1) return false;
    // The copy takes over the centre, scale and ground of the other picture. If the two are then
    // equal, nothing else differed, and a new field of CanvasPicture is covered by its comparison.
    CanvasPicture moved = a;
    moved.views[0].center = b.views[0].center;
    moved.views[0].scale = b.views[0].scale;
    moved.ground = b.ground;
    return moved == b;
}

/// Where the canvas of one view lies on the screen of another.
ScreenRect seen_from(const CanvasPicture& old, const CanvasPicture& now) {
    // The old corners go to drawing coordinates through the old view and back to the screen
    // through the new one. With the same centre on a canvas from 0 to 800, doubling the scale puts
    // them at -400 and 1200.
    const View before{old.views[0].center, old.views[0].scale, old.canvas};
    const View after{now.views[0].center, now.views[0].scale, now.canvas};
    const ScreenPoint corner =
        after.world_to_screen(before.screen_to_world({old.canvas.left, old.canvas.top}));
    const ScreenPoint opposite =
        after.world_to_screen(before.screen_to_world({old.canvas.right, old.canvas.bottom}));
    return {corner.x, corner.y, opposite.x, opposite.y};
}

}  // namespace

CanvasRenderer::Image CanvasRenderer::draw(const CanvasPicture& picture, bool in_motion) {
    constexpr platform::Seconds fluid{0.025};
    State& state = *state_;
    if (!state.drawn || *state.drawn != picture) {
        // The old texture is reused only when the last redraw took longer than 25 milliseconds.
        // drawn stays as it was, so a later call with in_motion false still sees the difference
        // and draws sharply.
        if (in_motion && state.drawn && state.cost > fluid &&
            differ_by_view(*state.drawn, picture)) {
            return {state.target.texture(), seen_from(*state.drawn, picture), true};
        }
        const auto start = std::chrono::steady_clock::now();
        state.draw(picture);
        // Waits for the GPU, so that the cost covers the drawing and not just the sending of
        // commands.
        glFinish();
        state.cost = std::chrono::steady_clock::now() - start;
        state.drawn = picture;
    }
    return {state.target.texture(), picture.canvas, false};
}

void CanvasRenderer::draw_overlay(const CanvasOverlay& overlay, int window_height) {
    // Nothing is drawn before the first picture, or when it has no views.
    if (!state_->drawn || state_->drawn->views.empty()) return;
    const CanvasPicture& picture = *state_->drawn;
    const auto pixels = [&](float points) {
        return static_cast<int>(std::lround(points * picture.pixels_per_point));
    };
    const ScreenRect& canvas = picture.canvas;
    // The shaders' clip space must cover just the canvas inside the window. In a window of 1000
    // pixels, a canvas whose bottom edge is at 900 starts at y 100.
    glViewport(pixels(canvas.left), window_height - pixels(canvas.bottom), pixels(canvas.width()),
               pixels(canvas.height()));
    glScissor(pixels(canvas.left), window_height - pixels(canvas.bottom), pixels(canvas.width()),
              pixels(canvas.height()));
    glEnable(GL_SCISSOR_TEST);
    state_->draw_overlay(picture, overlay);
}

}  // namespace quv::ui
