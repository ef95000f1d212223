#include "ui/canvas/renderer.h"

#include <algorithm>
#include <chrono>
#include <cmath>
#include <unordered_map>

#include "ui/canvas/gl.h"
#include "ui/canvas/painter.h"

namespace quv::ui {
namespace {

using Clock = std::chrono::steady_clock;
using namespace std::chrono_literals;

constexpr std::size_t most_views = 64;
/// What a frame may spend on a picture. A drawing that takes longer is drawn over
/// several frames, while the last picture stands in for it.
constexpr auto budget = 12ms;

/// Whether an older picture can stand in for another one, moved to its view.
bool shows_the_same(const CanvasPicture& old, const CanvasPicture& now) {
    return old.views.size() == 1 && now.views.size() == 1 &&
           old.views[0].scene == now.views[0].scene && old.canvas == now.canvas &&
           old.pixels_per_point == now.pixels_per_point;
}
bool from_the_same_place(const CanvasPicture& old, const CanvasPicture& now) {
    return old.views[0].center == now.views[0].center && old.views[0].scale == now.views[0].scale;
}

/// Lines and texts know how much of each pixel they cover.
constexpr bool needs_samples(CanvasPainter::Layer layer) {
    return layer == CanvasPainter::Layer::Fills;
}

/// Where the canvas of one view lies on the screen of another.
ScreenRect seen_from(const CanvasPicture& old, const CanvasPicture& now) {
    const View before{old.views[0].center, old.views[0].scale, old.canvas};
    const View after{now.views[0].center, now.views[0].scale, now.canvas};
    const ScreenPoint corner =
        after.world_to_screen(before.screen_to_world({old.canvas.left, old.canvas.top}));
    const ScreenPoint opposite =
        after.world_to_screen(before.screen_to_world({old.canvas.right, old.canvas.bottom}));
    return {corner.x, corner.y, opposite.x, opposite.y};
}

}  // namespace

struct CanvasRenderer::State {
    /// A chunk as a view shows it.
    struct Part {
        const CanvasView* view;
        const SceneChunk* chunk;
    };
    struct Step : Part {
        CanvasPainter::Layer layer;
    };
    /// A picture in the making.
    struct Work {
        CanvasPicture picture;
        std::vector<Step> steps;
        bool samples = false;  // for everything
        std::size_t next = 0;
        Clock::duration spent{};
    };

    CanvasPainter painter;
    gl::Picture target;
    CanvasPicture asked;
    std::unique_ptr<Work> work;
    std::optional<CanvasPicture> drawn;                               // what the texture shows
    std::unordered_map<std::uint64_t, std::uint64_t> drawn_versions;  // of its chunks
    Clock::duration cost{};                                           // of drawing it

    void open_target(const CanvasPicture& picture);
    void begin(const CanvasPicture& picture);
    bool go_on();
    void finish();
    void add_changed_chunks(const CanvasPicture& picture);
};

void CanvasRenderer::State::open_target(const CanvasPicture& picture) {
    const auto pixels = [&](float points) {
        return std::max(static_cast<int>(std::lround(points * picture.pixels_per_point)), 1);
    };
    if (target.open(pixels(picture.canvas.width()), pixels(picture.canvas.height()))) drawn.reset();
}

/// Clears the target and lists what has to be drawn: in every view the chunks by
/// draw order, and those of one order layer by layer.
void CanvasRenderer::State::begin(const CanvasPicture& picture) {
    work = std::make_unique<Work>(Work{.picture = picture});
    const CanvasPicture& made = work->picture;
    open_target(made);
    target.use_samples(false);
    const auto channel = [&](int shift) {
        return static_cast<float>(made.background >> shift & 255) / 255;
    };
    glClearColor(channel(0), channel(8), channel(16), 1);
    glClear(GL_COLOR_BUFFER_BIT);
    if (made.ground) {
        const CanvasView plain_points;
        painter.look_through(made, plain_points);
        painter.paint(*made.ground);
    }
    std::size_t changes = 0;  // to several samples and back
    for (std::size_t i = 0; i < std::min(made.views.size(), most_views); ++i) {
        const BBox seen = seen_through(made, made.views[i]);
        std::vector<Part> order;
        const auto add = [&](const CanvasView& view) {
            for (const SceneChunk& chunk : view.scene->chunks()) {
                if (chunk.bounds.meets(seen)) order.push_back({&view, &chunk});
            }
        };
        add(made.views[i]);
        if (i < made.coming.size()) add(made.coming[i]);
        const auto draw_order = [](const Part& part) { return part.chunk->dorder; };
        std::ranges::stable_sort(order, {}, draw_order);
        for (auto begin = order.begin(); begin != order.end();) {
            const auto end = std::find_if(begin, order.end(), [&](const Part& part) {
                return draw_order(part) != draw_order(*begin);
            });
            for (const CanvasPainter::Layer layer : CanvasPainter::layers) {
                const std::size_t before = work->steps.size();
                for (auto part = begin; part != end; ++part) {
                    if (CanvasPainter::has(*part->chunk, layer)) {
                        work->steps.push_back({*part, layer});
                    }
                }
                if (needs_samples(layer) && work->steps.size() > before) ++changes;
            }
            begin = end;
        }
    }
    constexpr std::size_t most_changes = 16;
    work->samples = changes > most_changes;
}

/// Draws for as long as a frame may take; whether the picture is complete.
bool CanvasRenderer::State::go_on() {
    constexpr std::size_t vertices_between_looks = 50'000;
    std::size_t vertices = 0;
    const auto start = Clock::now();
    const CanvasView* view = nullptr;
    while (work->next < work->steps.size()) {
        const Step& step = work->steps[work->next++];
        if (step.view != view) painter.look_through(work->picture, *(view = step.view));
        target.use_samples(work->samples || needs_samples(step.layer));
        vertices += painter.paint(*step.chunk, step.layer);
        if (vertices < vertices_between_looks) continue;
        vertices = 0;
        glFinish();
        if (Clock::now() - start > budget) break;
    }
    work->spent += Clock::now() - start;
    return work->next == work->steps.size();
}

void CanvasRenderer::State::finish() {
    const CanvasPicture& picture = work->picture;
    if (picture.highlight) {
        target.use_samples(!picture.highlight->shapes.fills.empty());
        for (const CanvasView& view : picture.views) {
            if (view.scene != picture.views[0].scene) continue;
            painter.look_through(picture, view);
            painter.paint_highlight(picture.highlight);
        }
    }
    target.show();
    drawn_versions.clear();
    for (const Step& step : work->steps) drawn_versions[step.chunk->id] = step.chunk->version;
    cost = work->spent;
    drawn = picture;
    painter.keep_only(picture);
    work.reset();
}

/// After an edit of a large drawing: what is new shows at once, over the picture
/// as it was; what has gone, when the next picture is complete.
void CanvasRenderer::State::add_changed_chunks(const CanvasPicture& picture) {
    target.open_texture();
    const BBox seen = seen_through(picture, picture.views[0]);
    const auto add = [&](const CanvasView& view) {
        painter.look_through(picture, view);
        for (const SceneChunk& chunk : view.scene->chunks()) {
            if (!chunk.bounds.meets(seen)) continue;
            std::uint64_t& version = drawn_versions[chunk.id];
            if (version == chunk.version) continue;
            version = chunk.version;
            painter.paint(chunk);
        }
    };
    add(picture.views[0]);
    if (!picture.coming.empty()) add(picture.coming[0]);
}

CanvasRenderer::CanvasRenderer() : state_(std::make_unique<State>()) {}
CanvasRenderer::~CanvasRenderer() = default;

CanvasRenderer::Image CanvasRenderer::draw(const CanvasPicture& picture, bool in_motion) {
    State& state = *state_;
    state.asked = picture;
    if (state.drawn == picture) {
        state.work.reset();
        return {state.target.texture(), picture.canvas, {}};
    }
    const auto stand_in = [&](double again_in) -> Image {
        const bool fits = state.drawn && shows_the_same(*state.drawn, picture);
        return {state.target.texture(), fits ? seen_from(*state.drawn, picture) : picture.canvas,
                again_in};
    };
    const bool can_wait = state.drawn && shows_the_same(*state.drawn, picture);
    if (in_motion && can_wait && state.cost > budget) return stand_in(0.1);

    if (!state.work || state.work->picture != picture) {
        state.begin(picture);
    } else {
        state.open_target(picture);
    }
    if (state.go_on()) {
        state.finish();
        state.target.close();
        return {state.target.texture(), picture.canvas, {}};
    }
    if (!state.drawn) {
        state.target.show();  // as far as it has come
    } else if (shows_the_same(*state.drawn, picture) &&
               from_the_same_place(*state.drawn, picture)) {
        state.add_changed_chunks(picture);
    }
    state.target.close();
    return stand_in(0);
}

void CanvasRenderer::draw_overlay(const CanvasOverlay& overlay, int window_height) {
    const CanvasPicture& picture = state_->asked;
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
