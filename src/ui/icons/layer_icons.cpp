/*
 * Builds a table that pairs keys with lists of shapes, in coordinates of a square of 24 by 24
 * units. Common parts come from functions such as `svg_layer_stack`, and the rest is drawn in
 * place. The order in a list is the order of painting, so a sign follows the stack that it partly
 * covers. The lookup by key reads this table together with those of the other families, and it
 * splits each key text at spaces: "layerprops setbylayer" gives one icon two keys.
 */
#include "ui/icons/tables.h"

// Icons for layers. Most show a stack of sheets, which stands for layers. A sign at its upper right
// stands for what the tool does to the layers, such as a lock.
namespace quv::icons {

// Returns the same table at each call. The lookup keeps pointers to the shapes in it, so it has to
// be a static object and not a temporary one. A new entry needs a key that no other family uses,
// because the map of `find` keeps just the last icon for a repeated key.
const std::vector<Icon>& layer_icons() {
    // Signs have fixed coordinates, so moving one means shifting each of its numbers. In "laythw",
    // the four rays lie 5 to 5.5 units from the centre 18,6 of the sun. They are that short
    // because round line ends make them longer. A sign may touch the edge of the square, since
    // `paint` adds a margin for the width of its lines.
    static const std::vector<Icon> icons{
        {"lay_used", {svg_layer_stack(accent, line)}},
        {"lay_unused", {svg_layer_stack(grey, grey)}},
        {"layiso", {svg_layer_stack(accent, grey)}},
        {"layuniso",
         {svg_layer_stack(line, line), svg_path("M13 7A4 4 0 1 0 18 3M18 1V5L16 3Z", green)}},
        {"layon",
         {svg_layer_stack(accent, line), svg_circle(18, 5.5f, 3.5f, yellow),
          svg_line(18, 9, 18, 11, yellow)}},
        {"layoff",
         {svg_layer_stack(grey, line), svg_circle(18, 6, 3.5f, red),
          svg_line(15.5f, 8.5f, 20.5f, 3.5f, red)}},
        {"layfrz", {svg_layer_stack(accent, line), snowflake(18, 6, 4)}},
        {"laythw",
         {svg_layer_stack(line, grey), svg_circle(18, 6, 2.5f, yellow),
          svg_line(18, 0.5f, 18, 1, yellow), svg_line(18, 11, 18, 11.5f, yellow),
          svg_line(12.5f, 6, 13, 6, yellow), svg_line(23, 6, 23.5f, 6, yellow)}},
        {"laylck", {svg_layer_stack(line, grey), svg_lock(14, 6, false)}},
        {"layulk", {svg_layer_stack(line, grey), svg_lock(14, 6, true)}},
        {"laymcur", {svg_layer_stack(accent, line), tick(13, 3)}},
        {"laymch",
         {svg_polygon("8,3 13,6 8,9 3,6", line), svg_polygon("16,15 21,18 16,21 11,18", accent),
          svg_path("M14 6A4 4 0 0 1 18 10", yellow), svg_arrowhead(18, 13, 90, yellow)}},
        {"lay_new",
         {svg_layer_stack(accent, line),
          svg_filled_polygon("18,1 19,4.5 23,4.5 20,7 21,10.5 18,8.5 15,10.5 16,7 13,4.5 17,4.5",
                             yellow)}},
        {"lay_del", {svg_layer_stack(accent, line), cross(15, 3, 6, red)}},
        {"lay_vpf",
         {svg_layer_stack(accent, line), svg_circle(18, 6, 4, accent),
          svg_line(18, 2, 18, 10, line), svg_line(14, 6, 22, 6, line)}},
        {"laystate",
         {svg_layer_stack(grey, line), svg_box(13, 2, 8, 10, accent), svg_line(15, 5, 19, 5, line),
          svg_line(15, 9, 19, 9, line)}},
        {"layerprops setbylayer",
         {svg_tinted_path("M12 4L21 8.5L12 13L3 8.5Z", accent),
          svg_polyline("3,13 12,17 21,13", grey), svg_polyline("3,17 12,21 21,17", grey)}},
        {"filter_prop", {folder(), funnel(8, 9)}},
        {"filter_group", {folder(), svg_line(3, 12, 21, 12, line)}},
        {"refresh",
         {svg_path("M4.5 12A7.5 7.5 0 0 1 18 7.5", green),
          svg_path("M19.5 12A7.5 7.5 0 0 1 6 16.5", green), svg_polyline("18,3 18,8 13,8", green),
          svg_polyline("6,21 6,16 11,16", green)}},

        // Icons for the properties of a layer, such as frozen or locked. Lists of layers have a
        // column for each property.
        {"bulb", {bulb(yellow)}},
        {"bulboff", {dark_bulb()}},
        {"sun",
         {svg_disc(12, 12, 4, yellow), svg_line(12, 3, 12, 5, yellow),
          svg_line(12, 19, 12, 21, yellow), svg_line(3, 12, 5, 12, yellow),
          svg_line(19, 12, 21, 12, yellow), svg_line(6, 6, 7, 7, yellow),
          svg_line(18, 6, 17, 7, yellow), svg_line(6, 18, 7, 17, yellow),
          svg_line(18, 18, 17, 17, yellow)}},
        {"snowflake", {snowflake(12, 12, 9)}},
        {"lockopen", {svg_lock(7.5f, 12, true)}},
        {"lockshut", {svg_lock(7.5f, 12, false)}},
        {"plot_off",
         {svg_box(7, 3, 10, 5, grey), svg_path("M7 17H3V8H21V17H17", grey),
          svg_box(7, 14, 10, 7, grey), svg_line(3, 21, 21, 3, red)}},
        {"vpthaw",
         {svg_box(3, 4, 18, 16, line), svg_disc(12, 12, 3, yellow),
          svg_line(12, 7, 12, 7.5f, yellow), svg_line(12, 16.5f, 12, 17, yellow),
          svg_line(7, 12, 7.5f, 12, yellow), svg_line(16.5f, 12, 17, 12, yellow)}},
        {"vpfrozen", {svg_box(3, 4, 18, 16, line), snowflake(12, 12, 5)}},
    };
    return icons;
}

}  // namespace quv::icons
