/*
 * Builds a table of icons that each show the result of a drawing command in miniature. An entry is
 * a name and a list of shapes in units of 24 to the icon's width. Most shapes come from short
 * helper functions, and a `Shape` is written out where an entry needs dashes, a turn, a stroke
 * width or a fill of its own. The table is created once and handed out by reference.
 */
#include "ui/icons/tables.h"

// Icons for commands that draw new objects. Grips mark the points that the user picks.
namespace quv::icons {

// The fill "url(#quv-grad)" in "gradient" refers to a definition by its id, so the id must stay
// the same in both places. The strokes of "hatch" are not clipped: their ends are calculated to
// lie on the square's border, as from 4,13 to 10,7, and must be moved with it.
const std::vector<Icon>& drawing_icons() {
    // The arcs follow the SVG path syntax. In "ellipsearc" both halves join 3,12 and 21,12 with a
    // horizontal radius of 9, and only the sweep flag differs: 1 goes over the top, 0 below. In
    // "revcloud" the ends of an arc are at most 5 units apart, twice the radius of 2.5, so each
    // bulges as about half a circle. In "donut" the stroke of 4.2 lies around a radius of 6.2, and
    // covers 4.1 to 8.3.
    static const std::vector<Icon> icons{
        {"line", {svg_line(5, 18, 19, 6, line), svg_dot(5, 18), svg_dot(19, 6)}},
        {"pline",
         {svg_polyline("4,18 9,6 14,16 20,5", line), svg_dot(4, 18), svg_dot(9, 6),
          svg_dot(20, 5)}},
        {"ray", {svg_line(5, 19, 23, 1, accent), svg_disc(5, 19, 2, yellow)}},
        {"xline", {svg_line(1, 23, 23, 1, accent), svg_disc(12, 12, 2, yellow)}},
        {"rect", {svg_tinted_path("M4 6H20V18H4Z", accent), svg_dot(4, 18), svg_dot(20, 6)}},
        {"polygon",
         {svg_tinted_path("M12 3L21 10L17.5 20H6.5L3 10Z", accent), svg_disc(12, 12, 1.5f, line)}},
        {"circle",
         {svg_circle(12, 12, 8, accent), svg_disc(12, 12, 1.5f, line),
          svg_dashed_line(14, 12, 20, 12, grey)}},
        {"arc", {svg_path("M4 17A8 8 0 0 1 20 17", line), svg_dot(4, 17), svg_dot(20, 17)}},
        {"ellipse",
         {Shape{
              Shape::Ellipse, {12, 12, 8.7f, 5.6f}, {}, {.stroke = accent, .turn = {-28, 12, 12}}},
          svg_disc(12, 12, 1.5f, line)}},
        {"ellipsearc",
         {svg_path("M3 12A9 5 0 0 1 21 12", accent),
          Shape{Shape::Path, {}, "M3 12A9 5 0 0 0 21 12", {.stroke = grey, .dashes = "2 2.5"}}}},
        {"donut",
         {Shape{Shape::Circle, {12, 12, 6.2f}, {}, {.stroke = accent, .width = "4.2"}},
          svg_circle(12, 12, 2.4f, line)}},
        {"spline",
         {svg_path("M4 18C4 6 20 18 20 6", accent), svg_dashed_line(4, 16, 4, 4, grey),
          svg_dot(4, 18), svg_dot(20, 6)}},
        {"point",
         {svg_circle(11, 13, 4, accent), svg_line(11, 3, 11, 6, grey),
          svg_line(18, 13, 21, 13, grey)}},
        {"revcloud",
         {svg_path("M9.5 6A2.5 2.5 0 0 1 14.5 6A2.5 2.5 0 0 1 18 9.5A2.5 2.5 0 0 1 18 14.5"
                   "A2.5 2.5 0 0 1 14.5 18A2.5 2.5 0 0 1 9.5 18A2.5 2.5 0 0 1 6 14.5"
                   "A2.5 2.5 0 0 1 6 9.5A2.5 2.5 0 0 1 9.5 6Z",
                   accent)}},
        {"wipeout",
         {svg_tinted_path("M4 4H20V20H4Z", line), svg_path("M8 8H16M8 12H16M8 16H16", grey)}},
        {"breakline", {svg_path("M3 12H8L10 6L14 18L16 12H21", accent)}},
        {"hatch",
         {svg_tinted_path("M4 7H17V20H4Z", accent),
          svg_path("M4 13L10 7M4 20L17 7M11 20L17 14", accent), svg_dot(4, 7),
          svg_line(18, 3, 21, 3, grey), svg_line(21, 3, 21, 6, grey)}},
        {"gradient",
         {Shape{Shape::Fade, {}, {}, {.fill = accent}},
          Shape{Shape::Rect,
                {4, 5, 16, 14},
                {},
                {.corner = "1.5", .fill = "url(#quv-grad)", .stroke = accent}},
          svg_line(8, 8, 8, 16, line)}},
        {"boundary",
         {svg_path("M3 7V3H7M17 3H21V7M21 17V21H17M7 21H3V17", grey),
          svg_tinted_path("M7 7H17V17H7Z", accent), svg_disc(12, 12, 1.5f, line)}},
        {"isodraft",
         {svg_polygon("12,3 21,7.5 12,12 3,7.5", accent),
          svg_polyline("3,7.5 3,16.5 12,21 21,16.5 21,7.5", line), svg_line(12, 12, 12, 21, line)}},
        {"divide",
         {svg_line(3, 12, 21, 12, line), svg_disc(6, 12, 1.8f, accent),
          svg_disc(12, 12, 1.8f, accent), svg_disc(18, 12, 1.8f, accent)}},
        {"measure",
         {svg_line(3, 12, 21, 12, line), svg_line(3, 15, 3, 9, accent),
          svg_line(9, 14, 9, 10, accent), svg_line(15, 15, 15, 9, accent),
          svg_line(21, 14, 21, 10, accent)}},
        {"ptype",
         {cross(3, 3, 6, accent), svg_circle(18, 6, 3, yellow), svg_box(3, 15, 6, 6, line),
          svg_disc(6, 18, 1, line), svg_line(18, 15, 18, 21, accent),
          svg_line(15, 18, 21, 18, accent)}},
    };
    return icons;
}

}  // namespace quv::icons
