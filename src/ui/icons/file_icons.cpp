/*
 * Builds the table of icons for file and clipboard commands, for undo and redo, and for a few
 * pages about the program. Each entry joins a name to its shapes, and many start from the same
 * sheet of paper with a sign for the action on it. The caller gets a reference to one table that
 * lives until the program ends.
 */
#include "ui/icons/tables.h"

// Icons for files, the clipboard, UNDO, and the pages of the program on the web.
namespace quv::icons {

const std::vector<Icon>& file_icons() {
    // "redo" is "undo" mirrored: each x becomes 24 - x, so 4 turns into 20, and the arc's sweep
    // flag changes from 1 to 0. Edit both together. In "recover" the large-arc flag makes the
    // arrow run three quarters of a circle around 16,16, from the top by the left to 21,16. It
    // arrives there going up, so its head is turned by 270, whereas the head in "dxf", which
    // points right, has 0.
    static const std::vector<Icon> icons{
        {"new", {svg_document(6, 4, line), svg_path("M12 11V17M9 14H15", accent)}},
        {"open",
         {svg_tinted_path("M3 19V5H9L11 8H19V19Z", accent),
          svg_path("M3 19L7 12H22L18 19Z", line)}},
        {"save",
         {svg_tinted_path("M3 3H17L21 7V21H3Z", accent),
          svg_path("M7 3V8H15V3M7 21V14H17V21", line)}},
        {"saveas",
         {svg_path("M10 19H3V3H15L19 7V9", line), svg_box(7, 3, 6, 4, accent),
          svg_box(7, 12, 5, 7, line), svg_pencil(13, 12)}},
        {"plot",
         {svg_tinted_path("M6 3H18V21H6Z", line),
          svg_path("M3 11V6H21V11M9 10H15M9 14H15M9 18H15", accent)}},
        {"undo",
         {svg_path("M4 9H15A5 5 0 0 1 15 19H8", line), svg_polyline("8,5 4,9 8,13", accent)}},
        {"redo",
         {svg_path("M20 9H9A5 5 0 0 0 9 19H16", line), svg_polyline("16,5 20,9 16,13", accent)}},
        {"dxf",
         {svg_document(3, 4, line), svg_line(9, 14, 18, 14, accent),
          svg_arrowhead(21, 14, 0, accent)}},
        {"svg",
         {svg_document(6, 4, line),
          svg_path("M15 11H11A1.5 1.5 0 0 0 11 14H13A1.5 1.5 0 0 1 13 17H9", accent)}},
        {"pdf",
         {svg_document(6, 2, line),
          svg_path("M8 15V10H10V12.5H8M12 10V15C14 15 14 10 12 10M15.5 15V10H17M15.5 12.5H17",
                   accent),
          svg_line(4, 21, 20, 21, grey)}},
        {"png",
         {svg_tinted_path("M3 5H21V19H3Z", line),
          svg_polyline("3,17 9,11 13,15 16,12 21,17", accent), svg_disc(16, 9, 1.5f, yellow)}},
        {"audit", {svg_document(3, 3, line), svg_magnifier(13, 12, green)}},
        {"recover",
         {svg_document(3, 3, line), svg_path("M16 11A5 5 0 1 0 21 16", green),
          svg_arrowhead(21, 12, 270, green)}},
        {"purge",
         {svg_polyline("3,6 21,6", red), svg_path("M9 6V3H15V6", red),
          svg_path("M6 6V21H18V6", line), svg_line(10, 11, 10, 17, grey),
          svg_line(14, 11, 14, 17, grey)}},
        {"cut",
         {svg_circle(6, 18, 3, line), svg_circle(18, 18, 3, line), svg_line(8, 16, 17, 3, accent),
          svg_line(16, 16, 7, 3, accent)}},
        {"paste",
         {svg_path("M9 19H3V4H6M14 4H17V6M6 2H14V6H6Z", line), svg_document(9, 6, accent)}},

        {"account", {svg_circle(12, 8, 4, line), svg_path("M4 20A8 6 0 0 1 20 20", accent)}},
        {"survey", {svg_path("M12 3L15 9H21L16 14L18 21L12 17L6 21L8 14L3 9H9Z", yellow)}},
        {"whatsnew",
         {svg_tinted_path("M4 9H20V21H4Z", line),
          svg_path("M12 9V21M12 9C6 9 6 3 9 3C11 3 12 6 12 9C12 6 13 3 15 3C18 3 18 9 12 9",
                   accent)}},
        {"status", {svg_path("M3 12H7L9 16L13 4L16 18L18 12H21", green)}},
    };
    return icons;
}

}  // namespace quv::icons
