#include "commands/table.h"

#include <algorithm>
#include <stdexcept>

#include "base/letters.h"
#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

constexpr NotYet in_app;  // until the application has put its function there
constexpr Row::Flags plain;
constexpr Row::Flags not_in_block{.refused_in_block_editor = true};
constexpr Row::Flags only_in_block{.only_in_block_editor = true};
constexpr Row::Flags recordable{.recordable = true};
constexpr Row::Flags keeps_picks{.keeps_selection = true};
constexpr Row::Flags pastes{.pastes = true};
constexpr Row::Flags on_everything{.edits_drawing = true, .checks_everything = true};
constexpr Row::Flags on_everything_outside_blocks{
    .refused_in_block_editor = true, .edits_drawing = true, .checks_everything = true};
constexpr Row::Flags on_layouts{.refused_in_block_editor = true, .edits_drawing = true};
constexpr Row::Flags on_list_of_layouts{
    .refused_in_block_editor = true, .edits_drawing = true, .leaves_viewport = true};
constexpr Row::Flags transparent{.transparent = true};
constexpr Row::Flags transparent_outside_blocks{.refused_in_block_editor = true,
                                                .transparent = true};

// clang-format off
Row all_rows[] = {
    {"GCCOINCIDENT", constrain, not_in_block, "Keeps an end or center on another one"},
    {"GCPARALLEL", constrain, not_in_block, "Keeps two lines parallel"},
    {"GCTANGENT", constrain, not_in_block, "Keeps a circle touching a line"},
    {"DCLINEAR", constrain, not_in_block, "Fixes the length of a line"},
    {"DCRADIUS", constrain, not_in_block, "Fixes the radius of a circle or arc"},
    {"DCANGULAR", constrain, not_in_block, "Fixes the angle between two lines"},
    {"PARAMETERS", parameters, not_in_block, "Lists and changes constraints"},
    {"PDFIMPORT", import_pdf, plain, "Brings in the lines of a PDF page"},
    {"OPTIONS", in_app, plain, "Sets up the program"},
    {"VPORTS", tile_model_space, plain, "Splits model space into tiles"},
    {"XREF", manage_references, not_in_block, "Manages attached drawings"},
    {"XATTACH", attach_drawing, not_in_block, "Attaches another drawing"},
    {"DATALINK", link_data, plain, "Links a table to a CSV file"},
    {"VIEW", named_view, plain, "Saves and restores named views"},
    {"CUI", in_app, plain, "Chooses the quick access tools"},
    {"ACTRECORD", in_app, plain, "Starts recording drawing commands"},
    {"ACTSTOP", in_app, plain, "Ends the recording"},
    {"ACTPLAY", in_app, plain, "Plays the recorded commands"},
    {"DATAEXTRACTION", in_app, plain, "Writes object data to a CSV file"},
    {"GEOGRAPHICLOCATION", geographic_location, plain, "Stores where the drawing lies on Earth"},
    {"CHECKSTANDARDS", in_app, plain, "Compares layers and styles with a standard"},
    {"UCSICON", in_app, transparent, "Shows or hides the axis icon"},
    {"NAVBAR", in_app, transparent, "Shows or hides the navigation bar"},
    {"CLEANSCREEN", in_app, transparent, "Hides everything but the drawing"},
    {"PREVIEW", in_app, transparent_outside_blocks, "Shows how the drawing will plot"},
    {"DXFIN", in_app, transparent_outside_blocks, "Opens a DXF file"},
    {"QUICKCALC", in_app, transparent, "Opens the calculator"},
    {"PICKADD", in_app, transparent, "Whether a pick adds to the selection"},
    {"SELECT", select, keeps_picks, "Selects objects"},
    {"LINE", line, recordable, "Draws straight lines from point to point"},
    {"PLINE", polyline, recordable, "Draws a polyline of lines and arcs"},
    {"CIRCLE", circle, recordable, "Draws a circle"},
    {"ARC", arc, recordable, "Draws an arc"},
    {"RECTANG", rectangle, recordable, "Draws a rectangle"},
    {"POLYGON", polygon, recordable, "Draws a regular polygon"},
    {"ELLIPSE", ellipse, recordable, "Draws an ellipse"},
    {"POINT", point, recordable, "Places points"},
    {"TEXT", single_line_text, plain, "Writes lines of text"},
    {"SPLINE", spline, recordable, "Draws a smooth curve through points"},
    {"DONUT", donut, recordable, "Draws filled rings"},
    {"MOVE", move, plain, "Moves objects"},
    {"COPY", copy, plain, "Copies objects"},
    {"ROTATE", rotate, plain, "Turns objects about a point"},
    {"SCALE", scale, plain, "Makes objects larger or smaller"},
    {"MIRROR", mirror, plain, "Mirrors objects about a line"},
    {"ERASE", erase, plain, "Erases objects"},
    {"OFFSET", offset, plain, "Draws parallel copies at a distance"},
    {"EXPLODE", explode, plain, "Takes objects apart"},
    {"ZOOM", zoom, plain, "Zooms the view"},
    {"PAN", in_app, transparent, "Moves the view by dragging"},
    {"REGEN", in_app, plain, "Builds the display anew"},
    {"DIST", dist, plain, "Measures between two points"},
    {"ID", id, plain, "Shows the coordinates of a point"},
    {"LIST", list, plain, "Describes objects"},
    {"AREA", area, plain, "Measures areas and adds them up"},
    {"DIMLINEAR", dim_linear, plain, "Dimensions a horizontal or vertical distance"},
    {"DIMALIGNED", dim_linear, plain, "Dimensions the distance between two points"},
    {"DIMRADIUS", dim_radius, plain, "Dimensions a radius"},
    {"DIMDIAMETER", dim_radius, plain, "Dimensions a diameter"},
    {"SELECTALL", in_app, plain, "Selects everything that shows"},
    {"UNDO", in_app, plain, "Takes back the last step"},
    {"REDO", in_app, plain, "Repeats the step that was taken back"},
    {"LAYER", in_app, plain, "Opens the layer manager"},
    {"NEW", in_app, not_in_block, "Starts a new drawing"},
    {"OPEN", in_app, not_in_block, "Opens a drawing"},
    {"SAVE", in_app, not_in_block, "Saves the drawing"},
    {"SAVEAS", in_app, not_in_block, "Saves the drawing under another name"},
    {"EXPORTDXF", in_app, not_in_block, "Writes the drawing as DXF"},
    {"STRESS", stress, plain, "Fills the drawing with test objects"},
    {"HELP", in_app, plain, "Lists all commands"},
    {"TRIM", trim_or_extend, plain, "Cuts objects off at edges"},
    {"EXTEND", trim_or_extend, plain, "Lengthens objects to edges"},
    {"BREAK", break_object, plain, "Takes a piece out of an object"},
    {"BREAKATPOINT", break_at_point, plain, "Splits an object at a point"},
    {"LENGTHEN", lengthen, plain, "Changes the length of an object"},
    {"DIVIDE", spaced_points, plain, "Sets points at equal parts of an object"},
    {"MEASURE", spaced_points, plain, "Sets points at equal distances along an object"},
    {"FILLET", fillet_or_chamfer, plain, "Rounds the corner of two objects"},
    {"CHAMFER", fillet_or_chamfer, plain, "Cuts off the corner of two objects"},
    {"STRETCH", stretch, plain, "Moves the corners inside a window"},
    {"JOIN", join, plain, "Joins objects that touch"},
    {"PEDIT", polyline_edit, plain, "Edits a polyline"},
    {"REVERSE", reverse, plain, "Turns the direction of objects around"},
    {"ALIGN", align, plain, "Moves and turns objects onto others"},
    {"OVERKILL", overkill, plain, "Removes doubled objects"},
    {"MATCHPROP", match_properties, plain, "Gives objects the properties of another one"},
    {"COPYCLIP", copy_to_clipboard, plain, "Copies objects to the clipboard"},
    {"CUTCLIP", copy_to_clipboard, plain, "Moves objects to the clipboard"},
    {"PASTECLIP", paste, pastes, "Inserts objects from the clipboard"},
    {"COPYBASE", copy_to_clipboard, keeps_picks, "Copies objects with a base point"},
    {"PASTEORIG", paste_in_place, pastes, "Inserts copied objects where they were"},
    {"QSELECT", in_app, plain, "Selects objects by their properties"},
    {"SELECTSIMILAR", select_similar, plain, "Selects objects like the chosen ones"},
    {"FIND", find_text, plain, "Finds and replaces text"},
    {"DESELECT", deselect, plain, "Empties the selection"},
    {"DRAWORDER", draw_order, plain, "Puts objects in front of or behind others"},
    {"TEXTTOFRONT", text_to_front, plain, "Puts texts and dimensions in front"},
    {"HATCHTOBACK", hatch_to_back, plain, "Puts hatches behind everything"},
    {"HATCH", hatch_areas, plain, "Fills an area with a pattern"},
    {"GRADIENT", hatch_areas, plain, "Fills an area with blending colors"},
    {"BOUNDARY", in_app, plain, "Draws the outline of an area"},
    {"HATCHEDIT", hatch_edit, plain, "Changes a hatch"},
    {"HATCHADD", hatch_add, plain, "Adds areas to a hatch by points"},
    {"HATCHADDSEL", hatch_add_objects, plain, "Adds areas to a hatch by objects"},
    {"HATCHREMOVE", hatch_remove, plain, "Removes areas from a hatch"},
    {"HATCHRECREATE", hatch_outline, plain, "Draws the outline of a hatch anew"},
    {"HATCHORIGIN", hatch_origin, plain, "Moves the origin of a hatch pattern"},
    {"HATCHMATCH", hatch_match, plain, "Gives a hatch the look of another one"},
    {"BLOCK", make_block, keeps_picks, "Makes a block from objects"},
    {"INSERT", insert_block, plain, "Inserts a block"},
    {"BEDIT", edit_block, not_in_block, "Edits the definition of a block"},
    {"BCLOSE", close_block, only_in_block, "Closes the block editor"},
    {"WBLOCK", write_block, keeps_picks, "Writes a block to a file"},
    {"PASTEBLOCK", paste_as_block, pastes, "Inserts copied objects as a block"},
    {"ARRAY", array, plain, "Repeats objects in a pattern"},
    {"ARRAYRECT", array, plain, "Repeats objects in rows and columns"},
    {"ARRAYPOLAR", array, plain, "Repeats objects around a point"},
    {"ARRAYPATH", array, plain, "Repeats objects along a path"},
    {"ARRAYEDIT", edit_array, plain, "Changes an array"},
    {"DIM", dim_any, plain, "Dimensions what is picked"},
    {"DIMANGULAR", dim_angular, plain, "Dimensions an angle"},
    {"DIMARC", dim_arc, plain, "Dimensions the length of an arc"},
    {"DIMJOGGED", dim_jogged, plain, "Dimensions a large radius with a jogged line"},
    {"DIMORDINATE", dim_ordinate, plain, "Dimensions one coordinate of a point"},
    {"DIMCONTINUE", dim_chain, plain, "Goes on from the last dimension"},
    {"DIMBASELINE", dim_chain, plain, "Dimensions from the same origin again"},
    {"CENTERMARK", center_mark, plain, "Marks the center of a circle or arc"},
    {"MLEADER", leader, plain, "Draws an arrow with a text"},
    {"TABLE", draw_table, plain, "Places a table"},
    {"MTEXT", multiline_text, plain, "Writes a text of several lines"},
    {"TEXTEDIT", edit_text, plain, "Edits a text"},
    {"TCASE", letter_case, plain, "Changes capital and small letters"},
    {"DIMSTYLE", style, plain, "Opens the dimension styles"},
    {"STYLE", style, plain, "Opens the text styles"},
    {"DIMSCALE", set_scale, plain, "Sets the size of all dimensions"},
    {"LTSCALE", set_scale, plain, "Sets the length of dashes"},
    {"LWDISPLAY", lineweight_display, plain, "Shows or hides lineweights"},
    {"SETBYLAYER", set_by_layer, plain, "Gives objects the looks of their layer"},
    {"WIPEOUT", wipeout, plain, "Covers what lies below an area"},
    {"LAYISO", isolate_layers, plain, "Shows only the layers of chosen objects"},
    {"LAYUNISO", end_isolation, plain, "Ends the isolation of layers"},
    {"LAYOFF", change_picked_layer, plain, "Turns off the layer of an object"},
    {"LAYON", turn_layers_on, plain, "Turns on all layers"},
    {"LAYMCUR", make_layer_current, plain, "Makes an object's layer the current one"},
    {"LAYLCK", change_picked_layer, plain, "Locks the layer of an object"},
    {"LAYULK", change_picked_layer, plain, "Unlocks the layer of an object"},
    {"LAYFRZ", change_picked_layer, plain, "Freezes the layer of an object"},
    {"LAYTHW", thaw_layers, plain, "Thaws all layers"},
    {"LAYMCH", move_to_layer, plain, "Moves objects to another object's layer"},
    {"ISOLATEOBJECTS", isolate_objects, plain, "Hides all but the chosen objects"},
    {"HIDEOBJECTS", hide_objects, plain, "Hides objects"},
    {"UNISOLATEOBJECTS", show_hidden_objects, plain, "Shows hidden objects again"},
    {"GROUP", group, plain, "Makes a group of objects"},
    {"UNGROUP", ungroup, plain, "Dissolves groups"},
    {"GROUPEDIT", edit_group, plain, "Adds objects to a group or removes them"},
    {"PICKSTYLE", pick_style, plain, "Whether a pick selects whole groups"},
    {"PURGE", purge, on_everything_outside_blocks, "Removes what the drawing doesn't use"},
    {"PUBLISH", in_app, not_in_block, "Plots several layouts"},
    {"AUDIT", audit, on_everything, "Finds and repairs faults in the drawing"},
    {"UNITS", in_app, not_in_block, "Sets how lengths are shown"},
    {"DSETTINGS", in_app, plain, "Opens the drafting settings"},
    {"PTYPE", point_style, plain, "Sets how points are shown"},
    {"LAYOUT", manage_layouts, on_list_of_layouts, "Creates and manages layouts"},
    {"PAGESETUP", in_app, not_in_block, "Sets up the sheet of a layout"},
    {"MVIEW", add_viewport, on_layouts, "Places a viewport on a layout"},
    {"VPSCALE", scale_viewport, on_layouts, "Sets the scale of a viewport"},
    {"MODEL", in_app, not_in_block, "Goes to model space"},
    {"PLOT", in_app, not_in_block, "Plots the drawing"},
    {"EXPORTSVG", in_app, not_in_block, "Writes the drawing as SVG"},
    {"EXPORTPNG", in_app, not_in_block, "Writes the drawing as a picture"},
    {"RECOVER", in_app, plain, "Looks for drawings that were not saved"},
    {"PLOTWINDOW", plot_window, plain, "Picks the area to plot"},
    {"MSPACE", in_app, not_in_block, "Works inside a viewport"},
    {"PSPACE", in_app, plain, "Goes back from a viewport to the sheet"},
    {"XLINE", construction_line, recordable, "Draws endless lines"},
    {"RAY", construction_line, recordable, "Draws lines that end on one side only"},
    {"REVCLOUD", cloud, plain, "Draws a revision cloud"},
    {"ELLIPSEARC", ellipse, plain, "Draws a part of an ellipse"},
    {"BREAKLINE", break_line, plain, "Draws a break line symbol"},
    {"MEASUREGEOM", measure_geometry, plain, "Measures lengths, radii, angles and areas"},
    {"GRID", grid_or_snap, plain, "Sets the grid"},
    {"SNAP", grid_or_snap, plain, "Sets the snap spacing"},
    {"OSNAP", in_app, plain, "Chooses the object snaps"},
    {"PROPERTIES", in_app, transparent, "Shows or hides the properties"},
    {"QUICKPROPERTIES", in_app, transparent, "Shows or hides the quick properties"},
    {"GROUPBOX", group_box, plain, "Whether selected groups have a frame"},
    {"ISODRAFT", isometric_drafting, plain, "Sets up isometric drafting"},
    {"ACCOUNT", in_app, plain, "Opens your account in the browser"},
    {"STATUS", in_app, plain, "Opens the service status in the browser"},
    {"SURVEY", in_app, plain, "Sends us your opinion"},
    {"WHATSNEW", in_app, plain, "Tells what has changed"},
};

constexpr Alias all_aliases[] = {
    {"L", "LINE"}, {"PL", "PLINE"}, {"C", "CIRCLE"}, {"A", "ARC"}, {"REC", "RECTANG"},
    {"RECTANGLE", "RECTANG"}, {"POL", "POLYGON"}, {"EL", "ELLIPSE"}, {"PO", "POINT"},
    {"T", "MTEXT"}, {"DT", "TEXT"}, {"MT", "MTEXT"}, {"SPL", "SPLINE"}, {"M", "MOVE"},
    {"CO", "COPY"}, {"CP", "COPY"}, {"RO", "ROTATE"}, {"SC", "SCALE"}, {"MI", "MIRROR"},
    {"E", "ERASE"}, {"DEL", "ERASE"}, {"O", "OFFSET"}, {"X", "EXPLODE"}, {"Z", "ZOOM"},
    {"P", "PAN"}, {"RE", "REGEN"}, {"DI", "DIST"}, {"LI", "LIST"}, {"AA", "AREA"},
    {"DLI", "DIMLINEAR"}, {"DAL", "DIMALIGNED"}, {"DRA", "DIMRADIUS"}, {"DDI", "DIMDIAMETER"},
    {"LA", "LAYER"}, {"U", "UNDO"}, {"TR", "TRIM"}, {"EX", "EXTEND"}, {"F", "FILLET"},
    {"CHA", "CHAMFER"}, {"S", "STRETCH"}, {"J", "JOIN"}, {"BR", "BREAK"}, {"LEN", "LENGTHEN"},
    {"DIV", "DIVIDE"}, {"ME", "MEASURE"}, {"MA", "MATCHPROP"}, {"AL", "ALIGN"}, {"PE", "PEDIT"},
    {"QSE", "QSELECT"}, {"FIND", "FIND"}, {"DR", "DRAWORDER"}, {"H", "HATCH"}, {"BH", "HATCH"},
    {"BHATCH", "HATCH"}, {"GD", "GRADIENT"}, {"BO", "BOUNDARY"}, {"HE", "HATCHEDIT"},
    {"B", "BLOCK"}, {"I", "INSERT"}, {"BE", "BEDIT"}, {"W", "WBLOCK"}, {"AR", "ARRAY"},
    {"D", "DIMSTYLE"}, {"DST", "DIMSTYLE"}, {"DAN", "DIMANGULAR"}, {"DAR", "DIMARC"},
    {"DCO", "DIMCONTINUE"}, {"DBA", "DIMBASELINE"}, {"DJO", "DIMJOGGED"}, {"DOR", "DIMORDINATE"},
    {"DCE", "CENTERMARK"}, {"CM", "CENTERMARK"}, {"MLD", "MLEADER"}, {"LE", "MLEADER"},
    {"LEADER", "MLEADER"}, {"QLEADER", "MLEADER"}, {"TB", "TABLE"}, {"ED", "TEXTEDIT"},
    {"DDEDIT", "TEXTEDIT"}, {"ST", "STYLE"}, {"LTS", "LTSCALE"}, {"LWT", "LWDISPLAY"},
    {"WI", "WIPEOUT"}, {"G", "GROUP"}, {"UNITS", "UNITS"}, {"UN", "UNITS"}, {"DS", "DSETTINGS"},
    {"SE", "DSETTINGS"}, {"OS", "OSNAP"}, {"XL", "XLINE"}, {"MS", "MSPACE"}, {"PS", "PSPACE"},
    {"REV", "REVCLOUD"}, {"MEA", "MEASUREGEOM"}, {"QC", "QUICKCALC"}, {"PR", "PROPERTIES"},
    {"PROPS", "PROPERTIES"}, {"CH", "PROPERTIES"}, {"CHANGELOG", "WHATSNEW"}, {"DDPTYPE", "PTYPE"},
    {"PU", "PURGE"}, {"LO", "LAYOUT"}, {"MV", "MVIEW"}, {"PRINT", "PLOT"}, {"HIDE", "HIDEOBJECTS"},
    {"ISOLATE", "ISOLATEOBJECTS"}, {"UNISOLATE", "UNISOLATEOBJECTS"},
    {"UNHIDE", "UNISOLATEOBJECTS"}, {"PNGOUT", "EXPORTPNG"}, {"SVGOUT", "EXPORTSVG"},
    {"EXPORTPDF", "PLOT"},
};
// clang-format on

}  // namespace

std::span<const Row> rows() { return all_rows; }
std::span<const Alias> aliases() { return all_aliases; }

const Row* find(std::string_view canonical_name) {
    const auto row = std::ranges::find(all_rows, canonical_name, &Row::name);
    return row == std::end(all_rows) ? nullptr : row;
}

void run_in_app(std::string_view canonical_name, RunInApp run) {
    const auto row = std::ranges::find(all_rows, canonical_name, &Row::name);
    if (row == std::end(all_rows)) throw std::logic_error("There is no row for this command.");
    row->start = run;
}

std::optional<std::string_view> resolve_name(std::string_view text) {
    const std::string name = ascii_upper(trim(text));
    const auto alias = std::ranges::find(all_aliases, std::string_view(name), &Alias::alias);
    if (alias != std::end(all_aliases)) return alias->name;
    if (const Row* row = find(name)) return row->name;
    return {};
}

std::string unknown_name(std::string_view text) {
    return message("Unknown command \"{}\". Press F1 or type HELP for the list.", upper_case(text));
}

}  // namespace quv::commands
