#include <imgui.h>

#include <cmath>
#include <limits>

#include "app/pointer/pointer.h"
#include "display/tess/tess.h"
#include "model/geometry/geom.h"
#include "model/geometry/inverse.h"
#include "ui/canvas/canvas.h"
#include "ui/toolkit/toolkit.h"

// The preview of the running command: shapes and objects that follow the pointer.
namespace quv::ui {
namespace {

/// Draws shapes directly onto the screen, all in one colour.
class ScreenSink final : public DisplaySink {
  public:
    ScreenSink(const Overlay& overlay, InkColor pen)
        : overlay_(overlay), pen_(pen), wash_(washed(pen.on_dark), washed(pen.on_light)) {
        coarse = true;
        patterns.window = overlay.view.visible();
        // At most this many lines of hatch patterns are drawn, as the preview is drawn again in
        // each frame.
        patterns.room = 20'000;
    }
    void line(P a, P b, ColorWord) override { overlay_.line(a, b, pen_, 1.2f); }
    void triangle(P a, P b, P c, ColorWord) override {
        overlay_.draw.AddTriangleFilled(
            overlay_.at(a), overlay_.at(b), overlay_.at(c),
            overlay_.shade(wash_, overlay_.at((a + b + c) * (1.0 / 3))));
    }
    void mask_triangle(P a, P b, P c) override { triangle(a, b, c, 0); }
    void shaded_triangle(const P (&p)[3], const ColorWord (&)[3]) override {
        triangle(p[0], p[1], p[2], 0);
    }
    void set_line_style(const LineStyle&) override {}

  private:
    static ImU32 washed(ImU32 color) {
        return (color & ~IM_COL32_A_MASK) | 70u << IM_COL32_A_SHIFT;
    }
    const Overlay& overlay_;
    InkColor pen_, wash_;
};

/// Shows the objects that the command is about to move, already at their new place. To do so, adds
/// their shapes to the overlay, which is drawn over the drawing.
void take_moving_objects(const Frame& frame, P cursor) {
    const Command& command = frame.app.active->command;
    const SharedList<EntityIndex>& objects = command.prompt().moving;
    const auto place = command.live_transform(cursor);
    if (objects.empty() || !place) return;
    const auto back = geom::inverse(*place);
    if (!back) return;
    CanvasState& canvas = *frame.ui.canvas;
    const Space& space = frame.app.space();
    const Scene::SeenArea seen{
        back->box_of(space.view.visible()),
        kept_tolerance(frame, space.view.scale * geom::length_factor(*place))};
    canvas.overlay.moving = moving_shapes(space, objects, seen, canvas.moving);
    canvas.overlay.place = *place;
}

/// Returns the highlight of objects that follow the pointer. It is drawn again in each frame, so it
/// is made four times coarser if it has more than 200,000 lines.
std::shared_ptr<const LooseGeometry> highlight_for_each_frame(const Space& space,
                                                              std::span<const EntityIndex> objects,
                                                              Scene::SeenArea area) {
    constexpr std::size_t most_lines = 200'000;
    auto highlight = highlight_of(space, objects, area);
    if (highlight->shapes.lines.size() / 2 <= most_lines) return highlight;
    area.tolerance *= 4;
    return highlight_of(space, objects, area);
}

/// Adds the new objects of the command to the overlay if they follow the pointer. New objects that
/// stay at their place belong to the picture of the drawing.
void take_new_objects(const Frame& frame, P cursor) {
    CanvasState& canvas = *frame.ui.canvas;
    Space* new_objects = canvas.new_objects.of(frame.app);
    const auto place = frame.app.active->command.live_transform(cursor);
    if (!new_objects || !place) return;
    const double factor = std::max(geom::length_factor(*place), 1e-12);
    const Scene::SeenArea all{new_objects->scene.extents(),
                              kept_tolerance(frame, frame.app.space().view.scale * factor)};
    new_objects->scene.tessellate_pending(new_objects->doc, {&all, 1}, platform::Seconds{1},
                                          frame.app.toggles);
    canvas.overlay.new_objects =
        canvas_view_of(new_objects->scene, new_objects->doc, frame.app.space().view, canvas.place);
    canvas.overlay.place = *place;
}

void draw_overlay(const ImDrawList*, const ImDrawCmd* command) {
    const auto& canvas = *static_cast<const CanvasState*>(command->UserCallbackData);
    canvas.renderer->draw_overlay(canvas.overlay, canvas.window_height);
}

}  // namespace

std::shared_ptr<const LooseGeometry> moving_shapes(const Space& space,
                                                   const SharedList<EntityIndex>& objects,
                                                   const Scene::SeenArea& seen,
                                                   MovingObjects& kept) {
    const std::uint64_t generation = space.scene.generation();
    const bool is_drawn = kept.generation == generation && kept.objects == objects &&
                          kept.drawn.tolerance <= seen.tolerance &&
                          kept.drawn.box.contains(seen.box);
    if (!is_drawn) {
        // Adds a margin for objects that come into view as the pointer moves on.
        const P margin = (seen.box.max - seen.box.min) * 0.25;
        Scene::SeenArea area{{seen.box.min - margin, seen.box.max + margin}, seen.tolerance};
        kept.shapes = highlight_for_each_frame(space, objects, area);
        BBox all;
        for (const EntityIndex index : objects) all.add(space.scene.bounds(index));
        constexpr double far = std::numeric_limits<double>::infinity();
        // If the area contains all of the objects, no shapes are missing, wherever the view moves.
        // So the shapes count as drawn for an infinite area, and are not made again.
        if (area.box.contains(all)) area.box = {{-far, -far}, {far, far}};
        kept.drawn = area;
        kept.generation = generation;
    }
    // Keeps the shared list itself. The next comparison then sees that both lists are the same one,
    // without comparing their elements.
    kept.objects = objects;
    return kept.shapes;
}

void paint_preview(Frame& frame, const Overlay& overlay) {
    const App& app = frame.app;
    CanvasState& canvas = *frame.ui.canvas;
    canvas.overlay = {};
    if (!app.active || !app.cursor->pointer) return;
    const Space& space = app.space();
    const P cursor = app.cursor->point.at;
    const Prompt& prompt = app.active->command.prompt();
    if (prompt.base && !prompt.spans_rectangle()) {
        ScreenSink(overlay, overlay.ink.pen).line(*prompt.base, cursor, 0);
    }
    // Objects whose shape the command changes are drawn in the same colour as objects that it
    // moves.
    constexpr InkColor moving = IM_COL32(70, 160, 255, 255);
    const InkColor pen = overlay.ink.pen;
    ScreenSink sink(overlay, prompt.moving.empty() ? pen : moving);

    const StyleContext& styles = space.scene.styles(space.doc, app.toggles);
    for (const Geom& geom : app.active->command.preview(cursor)) {
        Entity entity;
        entity.geom = geom;
        tess::tessellate(entity, styles, shown_tolerance(frame), sink, pen.on_dark);
        tess::collect_labels(entity, styles, pen.on_dark, canvas.overlay.labels);
    }
    for (TextLabel& label : canvas.overlay.labels) label.adaptive = adapts::like_foreground;
    take_moving_objects(frame, cursor);
    take_new_objects(frame, cursor);
    if (!canvas.renderer || canvas.overlay.empty()) return;
    const platform::Window::Size size = frame.window.size();
    canvas.window_height = static_cast<int>(std::lround(size.height * size.pixels_per_point));
    overlay.draw.AddCallback(draw_overlay, &canvas);
    overlay.draw.AddCallback(ImDrawCallback_ResetRenderState, nullptr);
}

}  // namespace quv::ui
