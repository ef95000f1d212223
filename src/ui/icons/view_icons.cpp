/*
 * Holds the pictures for zooming, layouts and property panels in a table that is built on the
 * first call and shared by later ones. Entries are put together from common parts, such as the
 * magnifier and the sheet, with details added after them so that these are drawn on top.
 */
#include "ui/icons/tables.h"

// Icons for views, layouts and panels.
namespace quv::icons {

const std::vector<Icon>& view_icons() {
    // Details are placed by coordinates that must match the part below them. In "zin" the plus
    // sign runs from 8 to 12 in both directions, so its middle is 10, 10, the same point that
    // `svg_magnifier` gets. If one is moved, the other must follow.
    static const std::vector<Icon> icons{
        {"search", {svg_magnifier(10, 10, line)}},
        {"zin", {svg_magnifier(10, 10, line), svg_path("M10 8V12M8 10H12", accent)}},
        {"zout", {svg_magnifier(10, 10, line), svg_line(8, 10, 12, 10, accent)}},
        {"zext",
         {svg_path("M3 8V3H8M16 3H21V8M21 16V21H16M8 21H3V16", line),
          svg_tinted_path("M8 8H16V16H8Z", accent)}},
        {"zwin",
         {Shape{Shape::Rect, {3, 3, 13, 11}, {}, {.stroke = grey, .dashes = "2 2"}},
          svg_magnifier(13, 13, accent)}},
        {"regen",
         {svg_path("M19 11 A7 7 0 0 0 6 8.5", accent), svg_arrowhead(5.5f, 9, 110, accent),
          svg_path("M5 13 A7 7 0 0 0 18 15.5", accent), svg_arrowhead(18.5f, 15, -70, accent)}},

        {"layout",
         {svg_sheet(3, 18), svg_line(14, 17, 14, 21, grey), svg_box(6, 6, 12, 8, accent)}},
        {"mview", {svg_sheet(3, 18), svg_box(6, 6, 8, 8, accent), svg_circle(10, 10, 2, line)}},
        {"pagesetup",
         {svg_sheet(9, 12), svg_line(4, 7, 4, 17, yellow), svg_arrowhead(4, 3, 270, yellow),
          svg_arrowhead(4, 21, 90, yellow)}},
        {"vpscale",
         {svg_box(3, 3, 15, 12, accent), svg_circle(7, 7, 2, line), svg_magnifier(13, 13, yellow)}},

        {"properties",
         {svg_tinted_path("M5 3H19V21H5Z", line), svg_line(8, 8, 16, 8, accent),
          svg_line(8, 12, 16, 12, accent), svg_line(8, 16, 12, 16, accent)}},
        {"inspector",
         {svg_tinted_path("M3 4H21V20H3Z", line),
          svg_path("M9 4V20M13 8H17M13 12H17M13 16H17", accent)}},
        {"dsettings",
         {svg_disc(6, 6, 1, grey), svg_disc(12, 6, 1, grey), svg_disc(18, 6, 1, grey),
          svg_disc(6, 12, 1, grey), svg_disc(6, 18, 1, grey), svg_box(12, 12, 6, 6, green),
          svg_line(15, 9, 15, 21, line), svg_line(9, 15, 21, 15, line)}},
    };
    return icons;
}

}  // namespace quv::icons
