/*
 * Builds, on the first call, a table of small pictures for drafting switches and object
 * properties, and returns the same table by reference from then on. Each entry joins a text of
 * keys, separated by spaces, to a nested list of shapes. `Shapes` flattens the nested braces into
 * one list, and its order is the drawing order, so a later shape covers an earlier one. The local
 * helper `weights` makes the three-line pictures that differ just in heights, widths and colour.
 */
#include "ui/icons/tables.h"

// Icons for the status bar, and for properties of objects such as colour and lineweight.
namespace quv::icons {
namespace {

/// Returns three horizontal lines, each thicker than the one above it.
Shapes weights(std::array<float, 3> heights, std::array<const char*, 3> widths,
               std::string_view heavier) {
    Shapes lines;
    // One index serves both arrays, since each has three elements. Nothing is sorted or checked
    // here: the callers must list heights from top to bottom and widths from thin to thick, such
    // as {6, 12, 18} with {"1", "2.4", "4"}.
    for (std::size_t i = 0; i < heights.size(); ++i) {
        // Both ends share one height, so the line is level from x 3 to x 21. The empty braces skip
        // `data`, which lines don't use. Just the first line is sure to keep the colour `line`:
        // "lwt" passes `accent` and gets one pale line above two blue ones, while "sb_lwt" passes
        // `line` and gets three of one colour.
        lines.all.push_back({Shape::Line,
                             {3, heights[i], 21, heights[i]},
                             {},
                             {.stroke = i == 0 ? line : heavier, .width = widths[i]}});
    }
    return lines;
}

}  // namespace

const std::vector<Icon>& status_icons() {
    // The keys are views, so they must refer to text that outlives the table, as string literals
    // do. Mind the order inside an entry: in "colorwheel" the circle comes after the three
    // sectors, so that its outline lies over their edges.
    static const std::vector<Icon> icons{
        {"sb_ws sb_gear", {gear()}},
        {"sb_gfx",
         {svg_box(3, 6, 18, 12, line), svg_box(12, 9, 6, 6, accent), svg_line(6, 18, 6, 21, line),
          svg_line(10, 18, 10, 21, line)}},
        {"sb_lwt", {weights({6, 12, 18}, {"1", "2.4", "4"}, line)}},
        {"sb_dyn",
         {svg_box(3, 5, 18, 10, line), svg_line(7, 8, 7, 12, accent),
          svg_line(3, 19, 14, 19, grey)}},
        {"sb_menu",
         {svg_line(3, 6, 21, 6, line), svg_line(3, 12, 21, 12, line),
          svg_line(3, 18, 21, 18, line)}},
        {"sb_grid",
         {svg_box(3, 3, 18, 18, line), svg_line(9, 3, 9, 21, line), svg_line(15, 3, 15, 21, line),
          svg_line(3, 9, 21, 9, line), svg_line(3, 15, 21, 15, line)}},
        {"sb_snap", {svg_dot_grid(0, 9)}},
        {"sb_full",
         {svg_polyline("3,8 3,3 8,3", line), svg_polyline("16,3 21,3 21,8", line),
          svg_polyline("21,16 21,21 16,21", line), svg_polyline("8,21 3,21 3,16", line)}},
        {"sb_ortho", {svg_polyline("7,3 7,17 21,17", line), svg_line(3, 17, 7, 17, line)}},
        {"sb_osnap",
         {svg_box(7, 7, 10, 10, line), svg_line(12, 3, 12, 21, line),
          svg_line(3, 12, 21, 12, line)}},
        {"sb_polar",
         {svg_path("M15 20A11 11 0 0 0 4 9", grey), svg_line(4, 20, 20, 4, line),
          svg_line(4, 20, 21, 20, line)}},
        {"sb_cycle",
         {svg_box(3, 3, 9, 8, line), svg_box(9, 6, 9, 8, accent),
          svg_path("M3 14A18 4 0 0 0 21 18M18 15L21 18L18 21", line)}},
        {"sb_transp",
         {svg_box(3, 3, 12, 12, line),
          Shape{Shape::Rect,
                {9, 9, 12, 12},
                {},
                {.fill = accent, .opacity = "0.45", .stroke = accent}}}},
        {"sb_qprops",
         {svg_box(4, 3, 16, 18, line), svg_line(8, 8, 16, 8, accent),
          svg_line(8, 12, 16, 12, accent), svg_line(8, 16, 16, 16, accent)}},
        {"sb_otrack",
         {svg_box(9, 13, 6, 6, line), svg_dashed_line(3, 16, 21, 16, green),
          svg_line(12, 4, 12, 9, line)}},
        {"sb_annovis",
         {svg_path("M3 20L9 4L15 20", line), svg_line(5, 15, 13, 15, line),
          svg_disc(18, 6, 2.2f, yellow)}},
        {"sb_autoscale",
         {svg_path("M3 20L8 5L13 20", line), svg_line(5, 15, 11, 15, line),
          svg_polyline("15,9 18,6 21,9", green), svg_line(18, 6, 18, 15, green)}},
        {"sb_selfilter",
         {svg_filled_polygon("5,3 19,3 14,9 14,16 10,16 10,9", accent),
          svg_dashed_line(3, 20, 21, 20, grey)}},
        {"sb_isolate", {bulb("#3aa0e6")}},

        {"colorwheel",
         {svg_filled_path("M12 12 L12 3 A9 9 0 0 1 20 16 Z", "#e74c3c"),
          svg_filled_path("M12 12 L20 16 A9 9 0 0 1 4 16 Z", "#3498db"),
          svg_filled_path("M12 12 L4 16 A9 9 0 0 1 12 3 Z", "#2ecc71"),
          svg_circle(12, 12, 9, line)}},
        {"ltype",
         {svg_line(3, 6, 21, 6, line), svg_dashed_line(3, 12, 21, 12, line),
          Shape{Shape::Line, {3, 18, 21, 18}, {}, {.stroke = "#dce7f4", .dashes = "5 2 1 2"}}}},
        {"lweight", {weights({5, 11, 18}, {"1", "2.2", "3.6"}, line)}},
        {"lwt", {weights({6, 12, 18.5f}, {"1", "2.4", "4"}, accent)}},
        {"stress", {svg_filled_polygon("14,3 5,13 11,13 10,21 19,11 13,11", yellow)}},
    };
    return icons;
}

}  // namespace quv::icons
