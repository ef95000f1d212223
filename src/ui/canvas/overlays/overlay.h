#pragma once

#include <imgui.h>

#include <optional>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "app/pointer/grips.h"
#include "base/cached.h"
#include "ui/canvas/overlays/ground.h"
#include "ui/toolkit/theme.h"

// What is painted over the drawing and follows the pointer. Each painter stands
// in the file of its subject and draws with an Overlay.
namespace quv::ui {

struct Frame;

/// A colour that can be read on dark ground, and its like on paper.
struct InkColor {
    ImU32 on_dark, on_light;
    constexpr InkColor(ImU32 dark, ImU32 light) : on_dark(dark), on_light(light) {}
    constexpr InkColor(ImU32 everywhere) : InkColor(everywhere, everywhere) {}
};

/// The colours of the overlays.
struct Ink {
    InkColor pen, halo;  // crosshair and rubber band; around them over a crowd of lines
    InkColor faint;
    InkColor marker;  // of object snap
    InkColor track;
    InkColor hovered;
    InkColor grip, hot_grip, grip_edge;
    InkColor inside, inside_fill, crossing, crossing_fill;  // the two selection windows
    InkColor x_axis, y_axis;
};

struct Overlay {
    const App& app;
    const View& view;
    ImDrawList& draw;
    Ground ground;
    static const Ink ink;

    explicit Overlay(const Frame& frame);

    ImVec2 at(P p) const {
        const ScreenPoint on_screen = view.world_to_screen(p);
        return {on_screen.x, on_screen.y};
    }
    /// For what is so small that one colour will do.
    ImU32 shade(InkColor color, ImVec2 place) const {
        return ground.is_light({place.x, place.y}) ? color.on_light : color.on_dark;
    }
    /// Only the part on the canvas is handed on, so that a line from far away
    /// keeps its direction.
    void line(P a, P b, InkColor color, float width = 1) const;
    void dashed_line(P a, P b, InkColor color) const;
    /// Exactly from here to there; the toolkit's own lines stand half a point off.
    void stroke(ImVec2 a, ImVec2 b, InkColor color, float width = 1) const;
    std::optional<std::pair<ImVec2, ImVec2>> clipped(P a, P b) const;
};

/// A small label over the drawing, kept on the canvas; the place that it takes.
ScreenRect paint_badge(const Overlay& overlay, ImVec2 at, std::string_view text,
                       bool highlighted = false);

/// Boxes around the selected groups.
using GroupBoxes = Cached<Space::Moment, std::vector<BBox>>;
/// The outline of the object under the pointer.
struct HoveredObject {
    EntityIndex index = 0;
    std::uint64_t generation = 0;  // of the scene
    double tolerance = 0;
    friend bool operator==(const HoveredObject&, const HoveredObject&) = default;
};
using HoveredOutline = Cached<HoveredObject, std::vector<tess::Chords>>;

/// Between the tiles of model space, and around the active one.
void paint_tile_frames(const Overlay& overlay, const ScreenRect& canvas);
/// Thin lines that don't plot; the one that is worked in stands out.
void paint_viewport_frames(const Overlay& overlay);
void paint_axis_icon(const Overlay& overlay, const ScreenRect& cover);
void paint_group_boxes(const Overlay& overlay, GroupBoxes& kept);
void paint_grips(const Overlay& overlay, const std::vector<Grip>& grips);
void paint_hovered_object(const Overlay& overlay, HoveredOutline& kept, double tolerance);
void paint_selection_window(const Overlay& overlay, P from, P to);
void paint_snap_marker(const Overlay& overlay);
void paint_tracking(const Overlay& overlay);
void paint_crosshair(const Overlay& overlay);
/// What is typed, or where the cursor is, beside it.
void paint_dynamic_input(const Overlay& overlay);
void paint_measurement(const Overlay& overlay);

}  // namespace quv::ui
