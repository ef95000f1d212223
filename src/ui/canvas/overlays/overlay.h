#pragma once

#include <imgui.h>

#include <optional>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "app/pointer/grips.h"
#include "base/cached.h"
#include "ui/canvas/overlays/light_areas.h"
#include "ui/toolkit/theme.h"

// Overlays are drawn over the drawing: the crosshair, grips, selection windows and the like. Each
// has a function `paint_…`, which draws with an `Overlay`.
namespace quv::ui {

struct Frame;

/// A colour on the dark background of the canvas, and the one that replaces it on white paper.
struct InkColor {
    ImU32 on_dark, on_light;
    constexpr InkColor(ImU32 dark, ImU32 light) : on_dark(dark), on_light(light) {}
    constexpr InkColor(ImU32 everywhere) : InkColor(everywhere, everywhere) {}
};

/// The colours of the overlays.
struct Ink {
    /// `pen` is for the crosshair and the rubber band. `halo` surrounds the crosshair, so that it
    /// stands out among many lines.
    InkColor pen, halo;
    InkColor faint;
    InkColor marker;  // markers of object snaps
    InkColor track;
    InkColor hovered;
    InkColor grip, hot_grip, grip_edge;
    /// `inside` is for a selection window that selects only objects that lie inside. `crossing` is
    /// for a window that also selects objects that it crosses.
    InkColor inside, inside_fill, crossing, crossing_fill;
    InkColor x_axis, y_axis;
};

struct Overlay {
    const App& app;
    const View& view;
    ImDrawList& draw;
    LightAreas light_areas;
    static const Ink ink;

    explicit Overlay(const Frame& frame);

    ImVec2 at(P p) const {
        const ScreenPoint on_screen = view.world_to_screen(p);
        return {on_screen.x, on_screen.y};
    }
    /// Returns the variant of a colour that stands out at `place`. It is used for small shapes,
    /// which lie either on white paper or on the dark background.
    ImU32 shade(InkColor color, ImVec2 place) const {
        return light_areas.is_light({place.x, place.y}) ? color.on_light : color.on_dark;
    }
    /// Draws a line between two points of the drawing. Only the part on the canvas is drawn, as
    /// rounding errors would change the direction of a very long line.
    void line(P a, P b, InkColor color, float width = 1) const;
    void dashed_line(P a, P b, InkColor color) const;
    /// Draws a line exactly between two places of the screen. The GUI toolkit alone would draw it
    /// half a point beside them.
    void stroke(ImVec2 a, ImVec2 b, InkColor color, float width = 1) const;
    std::optional<std::pair<ImVec2, ImVec2>> clipped(P a, P b) const;
};

/// Draws a small label over the drawing, inside of the canvas. Returns the rectangle of the label.
ScreenRect paint_badge(const Overlay& overlay, ImVec2 at, std::string_view text,
                       bool highlighted = false);

/// The boxes that are drawn around selected groups.
using GroupBoxes = Cached<Space::Moment, std::vector<BBox>>;
/// The values from which the outline of the object under the pointer is made. The outline is made
/// again only if one of them has changed.
struct HoveredObject {
    EntityIndex index = 0;
    std::uint64_t generation = 0;  // `Scene::generation` when the outline was made
    double tolerance = 0;
    friend bool operator==(const HoveredObject&, const HoveredObject&) = default;
};
using HoveredOutline = Cached<HoveredObject, std::vector<tess::Chords>>;

/// Draws a frame around each tile of model space. The frame of the active tile has another colour.
void paint_tile_frames(const Overlay& overlay, const ScreenRect& canvas);
/// Draws the frames of the viewports as thin lines, which aren't plotted. The frame of the edited
/// viewport is thicker.
void paint_viewport_frames(const Overlay& overlay);
void paint_axis_icon(const Overlay& overlay, const ScreenRect& cover);
void paint_group_boxes(const Overlay& overlay, GroupBoxes& kept);
void paint_grips(const Overlay& overlay, const std::vector<Grip>& grips);
void paint_hovered_object(const Overlay& overlay, HoveredOutline& kept, double tolerance);
void paint_selection_window(const Overlay& overlay, P from, P to);
void paint_snap_marker(const Overlay& overlay);
void paint_tracking(const Overlay& overlay);
void paint_crosshair(const Overlay& overlay);
/// Shows the typed text beside the pointer. If nothing is typed, shows the position of the pointer.
void paint_dynamic_input(const Overlay& overlay);
void paint_measurement(const Overlay& overlay);

}  // namespace quv::ui
