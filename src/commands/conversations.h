#pragma once

#include "commands/command.h"

// The functions that run the commands, grouped by the folder or file that defines them. If a
// function serves several commands, CommandStart::name tells which one was started.
namespace quv::commands {

// Commands that draw objects, defined in the folder draw
Conversation arc(CommandStart start);
Conversation break_line(CommandStart start);  // in cloud.cpp
Conversation circle(CommandStart start);
Conversation cloud(CommandStart start);
Conversation construction_line(CommandStart start);  // in construction_lines.cpp
Conversation donut(CommandStart start);              // in point_donut.cpp
Conversation ellipse(CommandStart start);
Conversation line(CommandStart start);
Conversation point(CommandStart start);  // in point_donut.cpp
Conversation polygon(CommandStart start);
Conversation polyline(CommandStart start);
Conversation rectangle(CommandStart start);
Conversation spaced_points(CommandStart start);  // serves DIVIDE and MEASURE
Conversation spline(CommandStart start);
Conversation wipeout(CommandStart start);

// Commands for dimensions, defined in the files annotate/dimension_….cpp
Conversation dim_angular(CommandStart start);
Conversation dim_any(CommandStart start);
Conversation dim_arc(CommandStart start);       // in dimension_radial.cpp
Conversation dim_chain(CommandStart start);     // serves DIMCONTINUE and DIMBASELINE
Conversation dim_jogged(CommandStart start);    // in dimension_radial.cpp
Conversation dim_linear(CommandStart start);    // in dimension_basic.cpp
Conversation dim_ordinate(CommandStart start);  // in dimension_basic.cpp
Conversation dim_radius(CommandStart start);    // in dimension_radial.cpp

// Commands for texts, leaders and tables, defined in the folder annotate
Conversation center_mark(CommandStart start);  // in leader.cpp
Conversation draw_table(CommandStart start);   // in tables.cpp
Conversation edit_text(CommandStart start);
Conversation find_text(CommandStart start);
Conversation leader(CommandStart start);
Conversation letter_case(CommandStart start);
Conversation multiline_text(CommandStart start);
Conversation set_scale(CommandStart start);  // in scales.cpp
Conversation single_line_text(CommandStart start);

// Commands for the drawing as a whole, defined in the folder drawing
Conversation audit(CommandStart start);
Conversation constrain(CommandStart start);   // in constraints.cpp
Conversation edit_group(CommandStart start);  // in groups.cpp
Conversation geographic_location(CommandStart start);
Conversation group(CommandStart start);       // in groups.cpp
Conversation named_view(CommandStart start);  // in named_views.cpp
Conversation parameters(CommandStart start);  // in constraints.cpp
Conversation pick_style(CommandStart start);  // in groups.cpp
Conversation point_style(CommandStart start);
Conversation purge(CommandStart start);
Conversation ungroup(CommandStart start);  // in groups.cpp

// Commands for layouts and viewports, defined in the folder layouts
Conversation add_viewport(CommandStart start);    // in viewports.cpp
Conversation manage_layouts(CommandStart start);  // in layout.cpp
Conversation scale_viewport(CommandStart start);  // in viewports.cpp

// Commands for layers, defined in layers/layer_states.cpp
Conversation change_picked_layer(CommandStart start);  // for LAYOFF, LAYLCK, LAYULK, LAYFRZ
Conversation end_isolation(CommandStart start);
Conversation isolate_layers(CommandStart start);
Conversation make_layer_current(CommandStart start);
Conversation move_to_layer(CommandStart start);
Conversation thaw_layers(CommandStart start);
Conversation turn_layers_on(CommandStart start);

// Commands that hide objects and show them again, defined in layers/hide_objects.cpp
Conversation hide_objects(CommandStart start);
Conversation isolate_objects(CommandStart start);
Conversation show_hidden_objects(CommandStart start);

// Commands that move, copy, rotate and scale objects, defined in modify/transform.cpp
Conversation copy(CommandStart start);
Conversation mirror(CommandStart start);
Conversation move(CommandStart start);
Conversation rotate(CommandStart start);
Conversation scale(CommandStart start);

// Commands that erase or explode objects, defined in modify/erase_explode.cpp
Conversation erase(CommandStart start);
Conversation explode(CommandStart start);

// Other commands that change or select objects, defined in the folders modify, select and clipboard
Conversation align(CommandStart start);
Conversation break_at_point(CommandStart start);     // in break.cpp
Conversation break_object(CommandStart start);       // in break.cpp
Conversation copy_to_clipboard(CommandStart start);  // in clipboard/clipboard.cpp
Conversation draw_order(CommandStart start);
Conversation fillet_or_chamfer(CommandStart start);
Conversation hatch_to_back(CommandStart start);  // in draw_order.cpp
Conversation join(CommandStart start);
Conversation lengthen(CommandStart start);
Conversation match_properties(CommandStart start);
Conversation offset(CommandStart start);
Conversation overkill(CommandStart start);
Conversation paste(CommandStart start);           // in clipboard/clipboard.cpp
Conversation paste_in_place(CommandStart start);  // in clipboard/clipboard.cpp
Conversation polyline_edit(CommandStart start);   // in pedit.cpp
Conversation reverse(CommandStart start);
Conversation select_by_property();  // in quick_select.cpp, for "-QSELECT"
Conversation select_similar(CommandStart start);
Conversation set_by_layer(CommandStart start);
Conversation stretch(CommandStart start);
Conversation text_to_front(CommandStart start);  // in draw_order.cpp
Conversation trim_or_extend(CommandStart start);

// Commands for blocks and arrays, defined in the folder blocks
Conversation array(CommandStart start);
Conversation edit_array(CommandStart start);   // in array.cpp
Conversation close_block(CommandStart start);  // in edit_block.cpp
Conversation edit_block(CommandStart start);
Conversation insert_block(CommandStart start);
Conversation make_block(CommandStart start);
Conversation paste_as_block(CommandStart start);  // in make_block.cpp
Conversation write_block(CommandStart start);

// Commands for hatches, defined in hatch/hatch.cpp and hatch/edit.cpp
Conversation hatch_areas(CommandStart start);   // in hatch.cpp
Conversation outline_areas(bool with_islands);  // in hatch.cpp
Conversation hatch_add(CommandStart start);
Conversation hatch_add_objects(CommandStart start);
Conversation hatch_edit(CommandStart start);
Conversation hatch_match(CommandStart start);
Conversation hatch_origin(CommandStart start);
Conversation hatch_outline(CommandStart start);
Conversation hatch_remove(CommandStart start);

// Commands that measure objects, defined in the folder inquiry
Conversation area(CommandStart start);
Conversation dist(CommandStart start);
Conversation id(CommandStart start);
Conversation list(CommandStart start);
Conversation measure_geometry(CommandStart start);

// Commands for attached files and links, defined in the folder links
Conversation attach_drawing(CommandStart start);     // in attach.cpp
Conversation link_data(CommandStart start);          // in data_link.cpp
Conversation manage_references(CommandStart start);  // in references.cpp

// Commands that import PDF files or plot, defined in the folder output
Conversation import_pdf(CommandStart start);
Conversation plot_window(CommandStart start);

// Commands for the view and for settings, defined in the folder view and in requests.cpp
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
