/*
 * Builds the table that pairs each icon's name with the shapes it consists of, in coordinates of a
 * square 24 units wide. Motifs that recur come from helpers, so that related icons look alike. The
 * table is built on the first call and shared by all later ones.
 */
#include "ui/icons/tables.h"

// Icons for blocks, groups and hidden objects.
namespace quv::icons {
namespace {

Shapes cube() {
    // The second path leaves out the upper edges, because the outline of the tinted top already
    // has them. It adds the two sides and the middle edge from 13 down to 21.
    return {svg_tinted_path("M4 9 12 5 20 9 12 13Z", accent),
            svg_path("M4 9V17L12 21 20 17V9M12 13V21", line)};
}

Shape dashed_frame(float x, float y, float width, float height) {
    return {Shape::Rect, {x, y, width, height}, {}, {.stroke = accent, .dashes = "2 2"}};
}

}  // namespace

const std::vector<Icon>& block_icons() {
    // "eye unisolate" and "hide" use the same outline and pupil, and differ in colour and the
    // slash. Change the outline in both, or they no longer look like a pair.
    static const std::vector<Icon> icons{
        {"block", {cube()}},
        {"insert", {cube(), svg_path("M16 2V7M13.5 4.5H18.5", accent)}},
        {"bedit", {svg_block_glyph(3, 3, 1), svg_pencil(13, 12)}},
        {"bclose", {svg_block_glyph(3, 3, 1), tick(12, 14)}},
        {"wblock",
         {svg_block_glyph(2, 2, 0.75f), svg_document(10, 6, line), svg_line(3, 15, 7, 15, accent)}},
        {"pasteblock", {clipboard(), svg_block_glyph(8, 10, 0.6f)}},
        {"group",
         {svg_circle(8, 9, 3, line), svg_box(12, 12, 6, 6, line), dashed_frame(2, 3, 20, 18)}},
        {"ungroup",
         {svg_circle(7, 7, 3, line), svg_box(14, 14, 6, 6, line),
          svg_polyline("16,3 21,3 21,8", red), svg_polyline("3,16 3,21 8,21", red)}},
        {"groupedit",
         {svg_circle(6, 7, 2, line), svg_box(9, 10, 4, 4, line), dashed_frame(2, 3, 14, 14),
          svg_pencil(13, 12)}},
        {"groupbox",
         {Shape{Shape::Rect, {2.5f, 3.5f, 19, 17}, {}, {.stroke = accent, .dashes = "2.5 2"}},
          svg_circle(8, 9, 3, line), svg_box(12, 12, 6, 6, yellow)}},
        {"isolate",
         {svg_circle(12, 7, 4, accent),
          Shape{Shape::Rect, {3, 13, 7, 7}, {}, {.stroke = grey, .dashes = "2 2"}},
          Shape{Shape::Polygon, {}, "18,13 22,20 14,20", {.stroke = grey, .dashes = "2 2"}}}},
        {"eye unisolate",
         {svg_path("M3 12Q12 2 21 12Q12 22 3 12Z", line), svg_circle(12, 12, 3, accent)}},
        {"hide",
         {svg_path("M3 12Q12 2 21 12Q12 22 3 12Z", grey), svg_circle(12, 12, 3, grey),
          svg_line(4, 20, 20, 4, line)}},
    };
    return icons;
}

}  // namespace quv::icons
