#include "ui/canvas/renderer.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <unordered_map>

#include "ui/canvas/gl.h"
#include "ui/canvas/painter.h"

// Draws the picture of the canvas on the GPU without making the interface wait.
//
// A large drawing takes longer than a frame may last. So `begin` divides the new picture into
// steps, each of which draws a piece of a chunk, and `go_on` draws steps for 12 milliseconds in
// each frame. Until the last step is done, the last complete picture stays on the screen, moved and
// scaled to the current view.
//
// Example: a drawing takes 30 milliseconds, and the user turns the wheel to zoom in by 10 %. The
// next frames show the old picture 10 % larger. When the view has come to rest, the new picture is
// drawn in three frames, and the third one shows it.
namespace quv::ui {
namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

/// How long the renderer may draw in one frame.
constexpr auto budget = 12ms;

/// Measures how long a frame has been drawing.
class Budget {
  public:
    /// Counts vertices that were just drawn, and returns whether the time is used up. To measure
    /// the time, the program has to wait for the GPU. So it does this only once for every 40,000
    /// vertices.
    bool is_spent(std::size_t vertices) {
        constexpr std::size_t vertices_between_looks = 40'000;
        vertices_ += vertices;
        if (vertices_ < vertices_between_looks) return false;
        vertices_ = 0;
        glFinish();
        return spent() > budget;
    }
    Clock::duration spent() const { return Clock::now() - start_; }

  private:
    std::size_t vertices_ = 0;
    Clock::time_point start_ = Clock::now();
};

/// How an older picture has to be changed to match the current views: scaled by `ratio` around the
/// centre of the canvas, then moved by `way`, in screen points with y upwards.
struct Shift {
    double ratio = 1;
    P way;
    bool none() const { return ratio == 1 && way == P{}; }
};
Shift shift_between(const CanvasView& old, const CanvasView& now) {
    const double ratio = now.scale / old.scale;
    const P before{old.middle.x, old.middle.y}, after{now.middle.x, now.middle.y};
    return {ratio, after + (old.center - now.center) * now.scale - before * ratio};
}

/// Whether both pictures show the same drawing, layout or viewport in the same part of the screen.
/// Their views may differ: the user may have panned or zoomed in between.
bool are_of_the_same(const CanvasPicture& old, const CanvasPicture& now) {
    return old.subject == now.subject && old.canvas == now.canvas &&
           old.pixels_per_point == now.pixels_per_point;
}

/// Returns how the older picture has to be moved and scaled to stand in for the new one. Returns
/// nothing if the older picture shows something else, or if its views have not all moved alike.
std::optional<Shift> shift_between(const CanvasPicture& old, const CanvasPicture& now) {
    if (!are_of_the_same(old, now) || old.views.empty() || now.views.empty()) return {};
    const Shift shift = shift_between(old.views[0], now.views[0]);
    const auto moves_along = [&](const CanvasView& before, const CanvasView& after) {
        constexpr double least_seen = 0.1;
        const Shift own = shift_between(before, after);
        const double far = std::hypot(now.canvas.width(), now.canvas.height());
        return std::abs(own.ratio - shift.ratio) * far < least_seen &&
               distance(own.way, shift.way) < least_seen;
    };
    if (!std::ranges::equal(old.views, now.views, moves_along)) return {};
    // While the user edits a viewport, panning and zooming don't move the other viewports. So the
    // other viewports are not compared then. The older picture may show them at a wrong place until
    // the new picture is complete.
    if (now.subject.kind != CanvasPicture::Subject::Viewport &&
        !std::ranges::equal(old.viewports, now.viewports, moves_along))
        return {};
    return shift;
}

bool takes_long(const SceneChunk& chunk) {
    constexpr std::size_t most_primitives = 100'000;
    return chunk.primitives() > most_primitives;
}

/// Returns where the image of the canvas lies on the screen after it was moved and scaled.
ScreenRect shifted(const ScreenRect& canvas, const Shift& shift) {
    const ScreenPoint middle = canvas.center();
    const auto ratio = static_cast<float>(shift.ratio);
    const float right = middle.x + static_cast<float>(shift.way.x);
    const float down = middle.y - static_cast<float>(shift.way.y);
    return {right + (canvas.left - middle.x) * ratio, down + (canvas.top - middle.y) * ratio,
            right + (canvas.right - middle.x) * ratio, down + (canvas.bottom - middle.y) * ratio};
}

}  // namespace

/// The last complete picture as a texture, and the next one in progress.
struct CanvasRenderer::RenderedPicture {
    using Layer = SceneChunk::Layer;
    /// A chunk, and the view that shows it.
    struct Part {
        const CanvasView* view;
        const SceneChunk* chunk;
    };
    /// A step in drawing the picture, which draws one piece of `chunk`. If `chunk` is null, the
    /// step draws one piece of the highlight over the drawing.
    struct Step : Part {
        Layer layer;
        std::size_t piece;
        /// Whether this step needs multisampling for smooth edges. Only triangles do: the shaders
        /// of lines and texts compute how much of a pixel is covered.
        bool needs_samples;
        bool is_highlighted = false;
    };
    /// A picture in progress. `next` is the first step that hasn't been drawn yet.
    struct Work {
        CanvasPicture picture;
        std::vector<Step> steps;
        /// Whether multisampling is on for the whole picture. Otherwise, it is switched on only for
        /// the steps that need it.
        bool samples = false;
        std::size_t next = 0;
        Clock::duration spent{};
    };

    explicit RenderedPicture(CanvasPainter& painter) : painter(painter) {}

    CanvasPainter& painter;
    gl::RenderTarget target;
    CanvasPicture asked;
    std::unique_ptr<Work> work;
    /// The complete picture that the texture shows.
    std::optional<CanvasPicture> drawn;
    /// The version of each chunk in the last complete picture, by `SceneChunk::id`.
    std::unordered_map<std::uint64_t, std::uint64_t> drawn_versions;
    /// How long it took to draw the last complete picture.
    Clock::duration cost{};

    Image draw(const CanvasPicture& picture, bool in_motion);
    bool has_like(const CanvasPicture& picture) const {
        return drawn && shift_between(*drawn, picture);
    }
    void open_target(const CanvasPicture& picture);
    void begin(const CanvasPicture& picture);
    std::size_t paint(const Step& step) const;
    bool go_on();
    void finish();
    void add_changed_chunks(const CanvasPicture& picture);
    void add_steps(const CanvasView& view, const CanvasView* new_objects, std::size_t& changes);
    void add_highlights();
};

/// The picture of what the user edits. If that is a viewport, `around` is the picture of the layout
/// around it.
struct CanvasRenderer::State {
    CanvasPainter painter;
    std::unique_ptr<RenderedPicture> edited = std::make_unique<RenderedPicture>(painter), around;

    void keep_only_asked() {
        const CanvasPicture nothing;
        painter.keep_only({&edited->asked, around ? &around->asked : &nothing});
    }
};

void CanvasRenderer::RenderedPicture::open_target(const CanvasPicture& picture) {
    const auto pixels = [&](float points) {
        return std::max(static_cast<int>(std::lround(points * picture.pixels_per_point)), 1);
    };
    if (target.open(pixels(picture.canvas.width()), pixels(picture.canvas.height()))) drawn.reset();
}

/// Begins a new picture: clears the target, draws what lies below the drawing, and divides the
/// drawing into steps.
void CanvasRenderer::RenderedPicture::begin(const CanvasPicture& picture) {
    work = std::make_unique<Work>(Work{.picture = picture});
    const CanvasPicture& made = work->picture;
    open_target(made);
    target.use_samples(false);
    const auto [red, green, blue, alpha] = gl::channels(made.background);
    glClearColor(red, green, blue, alpha);
    glClear(GL_COLOR_BUFFER_BIT);
    if (made.ground) {
        const CanvasView plain_points;
        painter.look_through(made, plain_points);
        painter.paint(*made.ground);
    }
    std::size_t changes = 0;  // how often multisampling is switched on or off
    for (const CanvasView& viewport : made.viewports) add_steps(viewport, nullptr, changes);
    for (std::size_t i = 0; i < made.views.size(); ++i) {
        add_steps(made.views[i], i < made.new_objects.size() ? &made.new_objects[i] : nullptr,
                  changes);
    }
    constexpr std::size_t most_changes = 16;
    work->samples = changes > most_changes;
    add_highlights();
    const auto has_outline = [](const CanvasView& view) { return !view.outline.empty(); };
    if (std::ranges::any_of(made.viewports, has_outline)) target.need_stencil();
}

void CanvasRenderer::RenderedPicture::add_steps(const CanvasView& view,
                                                const CanvasView* new_objects,
                                                std::size_t& changes) {
    const BBox seen = seen_through(work->picture, view);
    const std::size_t first = work->steps.size();
    for (const CanvasView* shown : {&view, new_objects}) {
        if (!shown) continue;
        for (const SceneChunk& chunk : shown->scene->chunks()) {
            if (!chunk.bounds.meets(seen)) continue;
            for (const Layer layer : CanvasPainter::layers) {
                const std::size_t pieces = CanvasPainter::pieces(chunk, layer);
                for (std::size_t piece = 0; piece < pieces; ++piece)
                    work->steps.push_back({{shown, &chunk}, layer, piece, layer == Layer::Fills});
            }
        }
    }
    const std::span<Step> steps = std::span(work->steps).subspan(first);
    std::ranges::stable_sort(steps, {},
                             [](const Step& step) { return step.chunk->painted_at(step.layer); });
    bool has_samples = false;
    for (const Step& step : steps) {
        if (std::exchange(has_samples, step.needs_samples) < step.needs_samples) ++changes;
    }
}

void CanvasRenderer::RenderedPicture::add_highlights() {
    const CanvasPicture& picture = work->picture;
    for (std::size_t i = 0; i < picture.highlights.size(); ++i) {
        const CanvasView& view = picture.views[i];
        const LooseGeometry& highlight = *picture.highlights[i];
        const Highlight& shapes = highlight.shapes;
        const bool has_fills = !shapes.fills.empty() || !shapes.whole_fills.empty();
        const BBox seen = seen_through(picture, view);
        for (const auto& chunk : shapes.whole_fills) {
            if (!chunk->bounds.meets(seen)) continue;
            const std::size_t pieces = CanvasPainter::pieces(*chunk, Layer::Fills);
            for (std::size_t piece = 0; piece < pieces; ++piece) {
                work->steps.push_back({{&view, chunk.get()}, Layer::Fills, piece, true, true});
            }
        }
        for (const Layer layer : CanvasPainter::layers) {
            const std::size_t pieces = CanvasPainter::pieces(highlight, layer);
            for (std::size_t piece = 0; piece < pieces; ++piece) {
                work->steps.push_back({{&view, nullptr}, layer, piece, has_fills});
            }
        }
    }
}

std::size_t CanvasRenderer::RenderedPicture::paint(const Step& step) const {
    if (!step.chunk) return painter.paint_highlight(step.layer, step.piece);
    if (step.is_highlighted) return painter.paint_highlighted(*step.chunk, step.piece);
    return painter.paint(*step.chunk, step.layer, step.piece);
}

/// Draws the next steps of the picture, for at most 12 milliseconds. Returns whether the picture is
/// complete.
bool CanvasRenderer::RenderedPicture::go_on() {
    Budget budget;
    const CanvasView* view = nullptr;
    while (work->next < work->steps.size()) {
        const Step& step = work->steps[work->next++];
        const bool elsewhere = target.use_samples(work->samples || step.needs_samples);
        if (elsewhere || step.view != view)
            painter.look_through(work->picture, *(view = step.view));
        if (budget.is_spent(paint(step))) break;
    }
    glDisable(GL_STENCIL_TEST);
    work->spent += budget.spent();
    return work->next == work->steps.size();
}

void CanvasRenderer::RenderedPicture::finish() {
    target.show();
    drawn_versions.clear();
    for (const Step& step : work->steps) {
        if (step.chunk) drawn_versions[step.chunk->id] = step.chunk->version;
    }
    cost = work->spent;
    drawn = work->picture;
    work.reset();
}

/// Draws the chunks that an edit has changed on top of the last complete picture, so that new
/// objects appear at once. Deleted objects disappear when the next picture is complete. Chunks that
/// take long to draw also wait for the next picture.
void CanvasRenderer::RenderedPicture::add_changed_chunks(const CanvasPicture& picture) {
    target.open_texture();
    const BBox seen = seen_through(picture, picture.views[0]);
    Budget budget;
    const auto add = [&](const CanvasView& view) {
        painter.look_through(picture, view);
        for (const SceneChunk& chunk : view.scene->chunks()) {
            if (!chunk.bounds.meets(seen) || takes_long(chunk)) continue;
            std::uint64_t& version = drawn_versions[chunk.id];
            if (version == chunk.version) continue;
            version = chunk.version;
            if (budget.is_spent(painter.paint(chunk))) return;
        }
    };
    add(picture.views[0]);
    if (!picture.new_objects.empty()) add(picture.new_objects[0]);
}

CanvasRenderer::Image CanvasRenderer::RenderedPicture::draw(const CanvasPicture& picture,
                                                            bool in_motion) {
    asked = picture;
    if (drawn == picture) {
        work.reset();
        return {target.texture(), picture.canvas, {}};
    }
    const auto stand_in = [&](double again_in) -> Image {
        const auto shift = drawn ? shift_between(*drawn, picture) : std::nullopt;
        return {target.texture(), shift ? shifted(picture.canvas, *shift) : picture.canvas,
                again_in};
    };
    if (in_motion && cost > budget && has_like(picture)) return stand_in(0.1);

    if (!work || work->picture != picture) {
        begin(picture);
    } else {
        open_target(picture);
    }
    if (go_on()) {
        finish();
        target.close();
        return {target.texture(), picture.canvas, {}};
    }
    if (drawn && !are_of_the_same(*drawn, picture)) drawn.reset();
    if (!drawn) {
        target.show();  // shows the incomplete picture, as there is no older one
    } else if (const auto shift = shift_between(*drawn, picture); shift && shift->none()) {
        add_changed_chunks(picture);
    }
    target.close();
    return stand_in(0);
}

CanvasRenderer::CanvasRenderer() : state_(std::make_unique<State>()) {}
CanvasRenderer::~CanvasRenderer() = default;

CanvasRenderer::Image CanvasRenderer::draw(const CanvasPicture& picture, bool in_motion) {
    State& state = *state_;
    const bool in_viewport = picture.subject.kind == CanvasPicture::Subject::Viewport;
    if (!in_viewport && state.around) {
        // After the user leaves a viewport, the picture of the layout around it can be used again.
        if (state.around->has_like(picture)) std::swap(state.edited, state.around);
        state.around.reset();
    }
    Image image = state.edited->draw(picture, in_motion);
    if (!image.again_in) state.keep_only_asked();
    // Until the viewport has a picture of its own, nothing is drawn over the picture of the layout,
    // which shows the same content.
    if (in_viewport && !state.edited->drawn) image.texture = 0;
    return image;
}

CanvasRenderer::Image CanvasRenderer::draw_around(const CanvasPicture& sheet) {
    State& state = *state_;
    if (!state.around) {
        state.around = std::make_unique<RenderedPicture>(state.painter);
        if (state.edited->has_like(sheet)) std::swap(state.edited, state.around);
    }
    return state.around->draw(sheet, false);
}

void CanvasRenderer::draw_overlay(const CanvasOverlay& overlay, int window_height) {
    const CanvasPicture& picture = state_->edited->asked;
    if (picture.views.empty()) return;
    const auto pixels = [&](float points) {
        return static_cast<int>(std::lround(points * picture.pixels_per_point));
    };
    const ScreenRect& canvas = picture.canvas;
    glViewport(pixels(canvas.left), window_height - pixels(canvas.bottom), pixels(canvas.width()),
               pixels(canvas.height()));
    glScissor(pixels(canvas.left), window_height - pixels(canvas.bottom), pixels(canvas.width()),
              pixels(canvas.height()));
    glEnable(GL_SCISSOR_TEST);
    state_->painter.look_through(picture, picture.views[0]);
    state_->painter.paint(overlay);
}

}  // namespace quv::ui
