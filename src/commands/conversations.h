#pragma once

#include "commands/command.h"

// The conversations behind the command names, by the file in which they stand.
// One that serves several names tells them apart by CommandStart::name.
namespace quv::commands {

// drawing
Conversation arc(CommandStart start);
Conversation break_line(CommandStart start);  // cloud.cpp
Conversation circle(CommandStart start);
Conversation cloud(CommandStart start);
Conversation construction_line(CommandStart start);  // construction_lines.cpp
Conversation donut(CommandStart start);              // point_donut.cpp
Conversation ellipse(CommandStart start);
Conversation line(CommandStart start);
Conversation point(CommandStart start);  // point_donut.cpp
Conversation polygon(CommandStart start);
Conversation polyline(CommandStart start);
Conversation rectangle(CommandStart start);
Conversation spaced_points(CommandStart start);  // DIVIDE, MEASURE
Conversation spline(CommandStart start);
Conversation wipeout(CommandStart start);

// dimensions: dimension_….cpp
Conversation dim_angular(CommandStart start);
Conversation dim_any(CommandStart start);
Conversation dim_arc(CommandStart start);       // dimension_radial.cpp
Conversation dim_chain(CommandStart start);     // DIMCONTINUE, DIMBASELINE
Conversation dim_jogged(CommandStart start);    // dimension_radial.cpp
Conversation dim_linear(CommandStart start);    // dimension_basic.cpp
Conversation dim_ordinate(CommandStart start);  // dimension_basic.cpp
Conversation dim_radius(CommandStart start);    // dimension_radial.cpp

// texts, leaders and tables
Conversation center_mark(CommandStart start);  // leader.cpp
Conversation draw_table(CommandStart start);   // tables.cpp
Conversation edit_text(CommandStart start);
Conversation find_text(CommandStart start);
Conversation leader(CommandStart start);
Conversation letter_case(CommandStart start);
Conversation multiline_text(CommandStart start);
Conversation set_scale(CommandStart start);  // scales.cpp
Conversation single_line_text(CommandStart start);

// the drawing as a whole: drawing/
Conversation audit(CommandStart start);
Conversation constrain(CommandStart start);   // constraints.cpp
Conversation edit_group(CommandStart start);  // groups.cpp
Conversation geographic_location(CommandStart start);
Conversation group(CommandStart start);       // groups.cpp
Conversation named_view(CommandStart start);  // named_views.cpp
Conversation parameters(CommandStart start);  // constraints.cpp
Conversation pick_style(CommandStart start);  // groups.cpp
Conversation point_style(CommandStart start);
Conversation purge(CommandStart start);
Conversation ungroup(CommandStart start);  // groups.cpp

// sheets: layouts/
Conversation add_viewport(CommandStart start);    // viewports.cpp
Conversation manage_layouts(CommandStart start);  // layout.cpp
Conversation scale_viewport(CommandStart start);  // viewports.cpp

// layers/layer_states.cpp
Conversation change_picked_layer(CommandStart start);  // LAYOFF, LAYLCK, LAYULK, LAYFRZ
Conversation end_isolation(CommandStart start);
Conversation isolate_layers(CommandStart start);
Conversation make_layer_current(CommandStart start);
Conversation move_to_layer(CommandStart start);
Conversation thaw_layers(CommandStart start);
Conversation turn_layers_on(CommandStart start);

// layers/hide_objects.cpp
Conversation hide_objects(CommandStart start);
Conversation isolate_objects(CommandStart start);
Conversation show_hidden_objects(CommandStart start);

// transform.cpp
Conversation copy(CommandStart start);
Conversation mirror(CommandStart start);
Conversation move(CommandStart start);
Conversation rotate(CommandStart start);
Conversation scale(CommandStart start);

// erase_explode.cpp
Conversation erase(CommandStart start);
Conversation explode(CommandStart start);

// changing what is there
Conversation align(CommandStart start);
Conversation break_at_point(CommandStart start);     // break.cpp
Conversation break_object(CommandStart start);       // break.cpp
Conversation copy_to_clipboard(CommandStart start);  // clipboard/clipboard.cpp
Conversation draw_order(CommandStart start);
Conversation fillet_or_chamfer(CommandStart start);
Conversation hatch_to_back(CommandStart start);  // draw_order.cpp
Conversation join(CommandStart start);
Conversation lengthen(CommandStart start);
Conversation match_properties(CommandStart start);
Conversation offset(CommandStart start);
Conversation overkill(CommandStart start);
Conversation paste(CommandStart start);           // clipboard/clipboard.cpp
Conversation paste_in_place(CommandStart start);  // clipboard/clipboard.cpp
Conversation polyline_edit(CommandStart start);   // pedit.cpp
Conversation reverse(CommandStart start);
Conversation select_by_property();  // quick_select.cpp; "-QSELECT"
Conversation select_similar(CommandStart start);
Conversation set_by_layer(CommandStart start);
Conversation stretch(CommandStart start);
Conversation text_to_front(CommandStart start);  // draw_order.cpp
Conversation trim_or_extend(CommandStart start);

// blocks
Conversation array(CommandStart start);
Conversation edit_array(CommandStart start);   // array.cpp
Conversation close_block(CommandStart start);  // edit_block.cpp
Conversation edit_block(CommandStart start);
Conversation insert_block(CommandStart start);
Conversation make_block(CommandStart start);
Conversation paste_as_block(CommandStart start);  // make_block.cpp
Conversation write_block(CommandStart start);

// hatches
Conversation hatch_areas(CommandStart start);   // hatch.cpp
Conversation outline_areas(bool with_islands);  // hatch.cpp
Conversation hatch_add(CommandStart start);     // edit.cpp, like all that follow
Conversation hatch_add_objects(CommandStart start);
Conversation hatch_edit(CommandStart start);
Conversation hatch_match(CommandStart start);
Conversation hatch_origin(CommandStart start);
Conversation hatch_outline(CommandStart start);
Conversation hatch_remove(CommandStart start);

// inquiry.cpp, measure_geometry.cpp
Conversation area(CommandStart start);
Conversation dist(CommandStart start);
Conversation id(CommandStart start);
Conversation list(CommandStart start);
Conversation measure_geometry(CommandStart start);

// links to files
Conversation attach_drawing(CommandStart start);     // attach.cpp
Conversation link_data(CommandStart start);          // data_link.cpp
Conversation manage_references(CommandStart start);  // references.cpp

// output: import_pdf.cpp, plot_window.cpp
Conversation import_pdf(CommandStart start);
Conversation plot_window(CommandStart start);

// view and settings: zoom.cpp, drafting_settings.cpp, requests.cpp
Conversation deselect(CommandStart start);
Conversation grid_or_snap(CommandStart start);
Conversation group_box(CommandStart start);
Conversation isometric_drafting(CommandStart start);
Conversation lineweight_display(CommandStart start);
Conversation select(CommandStart start);
Conversation stress(CommandStart start);
Conversation style(CommandStart start);
Conversation tile_model_space(CommandStart start);
Conversation zoom(CommandStart start);

}  // namespace quv::commands
