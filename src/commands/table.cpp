/*
 * Holds the list of commands and the list of their aliases, and answers lookups in both. A typed
 * text goes through `resolve_name`, which turns it into a canonical name; `find` then gives the
 * row for this name, with its flags and what starts it. Rows marked `in_app` begin without a
 * function, so `run_in_app` has to fill them before their commands can start. Searches run from
 * the front and take the first match, so the order of the aliases matters. The names are string
 * literals, so the returned views stay valid while the program runs.
 */
#include "commands/table.h"

#include <algorithm>
#include <stdexcept>

#include "base/letters.h"
#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

// A row that `run_in_app` never reaches keeps this value, which holds no function to call.
constexpr NotYet in_app;  // until the application has put its function there
// All flags keep their defaults. This constant compiles only while every member of `Row::Flags`
// has a default initializer, so a new flag needs one too.
constexpr Row::Flags plain;
// The constants from here on name just the flags that differ from the default. If a constant names
// several, they must stand in the order in which `Row::Flags` declares them, because C++ rejects
// designated initializers in another order.
constexpr Row::Flags not_in_block{.refused_in_block_editor = true};
constexpr Row::Flags only_in_block{.only_in_block_editor = true};
// Flags belong to the row and not to the function: ELLIPSE is recordable and ELLIPSEARC isn't,
// although both start `ellipse`.
constexpr Row::Flags recordable{.recordable = true};
// COPYBASE has this flag, while COPYCLIP and CUTCLIP, which start the same function, are plain.
constexpr Row::Flags keeps_picks{.keeps_selection = true};
constexpr Row::Flags pastes{.pastes = true};
// For AUDIT, which may also run while a block is edited. PURGE needs the variant below, which is
// refused there.
constexpr Row::Flags on_everything{.edits_drawing = true, .checks_everything = true};
constexpr Row::Flags on_everything_outside_blocks{
    .refused_in_block_editor = true, .edits_drawing = true, .checks_everything = true};
// Differs from the flags of PURGE in that `checks_everything` stays false.
constexpr Row::Flags on_layouts{.refused_in_block_editor = true, .edits_drawing = true};
// For LAYOUT, which works on the list of layouts itself. MVIEW and VPSCALE use `on_layouts`
// instead, without `leaves_viewport`.
constexpr Row::Flags on_list_of_layouts{
    .refused_in_block_editor = true, .edits_drawing = true, .leaves_viewport = true};
constexpr Row::Flags no_drawing{.needs_no_drawing = true};
// NEW and OPEN work without a drawing, but are still refused while a block is edited. OPTIONS and
// the other `no_drawing` rows don't have that second limit.
constexpr Row::Flags no_drawing_not_in_block{.refused_in_block_editor = true,
                                             .needs_no_drawing = true};
// `needs_no_drawing` stays false here, so being transparent doesn't by itself let a command run
// without a drawing. `beside_all` sets both flags.
constexpr Row::Flags transparent{.transparent = true};
constexpr Row::Flags transparent_outside_blocks{.refused_in_block_editor = true,
                                                .transparent = true};

constexpr Row::Flags beside_all{.transparent = true, .needs_no_drawing = true};
// Combines three independent flags for DXFIN: it may act beside a running command and without a
// drawing, but not in the block editor.
constexpr Row::Flags opens_beside{
    .refused_in_block_editor = true, .transparent = true, .needs_no_drawing = true};

// clang-format off
Row all_rows[] = {
    {"GCCOINCIDENT", constrain, not_in_block},
    {"GCPARALLEL", constrain, not_in_block},
    {"GCTANGENT", constrain, not_in_block},
    {"DCLINEAR", constrain, not_in_block},
    {"DCRADIUS", constrain, not_in_block},
    {"DCANGULAR", constrain, not_in_block},
    {"PARAMETERS", parameters, not_in_block},
    {"PDFIMPORT", import_pdf, plain},
    {"OPTIONS", in_app, no_drawing},
    {"VPORTS", tile_model_space, plain},
    {"XREF", manage_references, not_in_block},
    {"XATTACH", attach_drawing, not_in_block},
    {"DATALINK", link_data, plain},
    {"VIEW", named_view, plain},
    {"CUI", in_app, no_drawing},
    {"ACTRECORD", in_app, plain},
    {"ACTSTOP", in_app, plain},
    {"ACTPLAY", in_app, plain},
    {"DATAEXTRACTION", in_app, plain},
    {"GEOGRAPHICLOCATION", geographic_location, plain},
    {"CHECKSTANDARDS", in_app, plain},
    {"UCSICON", in_app, transparent},
    {"NAVBAR", in_app, transparent},
    {"CLEANSCREEN", in_app, transparent},
    {"PREVIEW", in_app, transparent_outside_blocks},
    {"DXFIN", in_app, opens_beside},
    {"QUICKCALC", in_app, beside_all},
    {"PICKADD", in_app, transparent},
    {"SELECT", select, keeps_picks},
    {"LINE", line, recordable},
    {"PLINE", polyline, recordable},
    {"CIRCLE", circle, recordable},
    {"ARC", arc, recordable},
    {"RECTANG", rectangle, recordable},
    {"POLYGON", polygon, recordable},
    {"ELLIPSE", ellipse, recordable},
    {"POINT", point, recordable},
    {"TEXT", single_line_text, plain},
    {"SPLINE", spline, recordable},
    {"DONUT", donut, recordable},
    {"MOVE", move, plain},
    {"COPY", copy, plain},
    {"ROTATE", rotate, plain},
    {"SCALE", scale, plain},
    {"MIRROR", mirror, plain},
    {"ERASE", erase, plain},
    {"OFFSET", offset, plain},
    {"EXPLODE", explode, plain},
    {"ZOOM", zoom, plain},
    {"PAN", in_app, transparent},
    {"REGEN", in_app, plain},
    {"DIST", dist, plain},
    {"ID", id, plain},
    {"LIST", list, plain},
    {"AREA", area, plain},
    {"DIMLINEAR", dim_linear, plain},
    {"DIMALIGNED", dim_linear, plain},
    {"DIMRADIUS", dim_radius, plain},
    {"DIMDIAMETER", dim_radius, plain},
    {"SELECTALL", in_app, plain},
    {"UNDO", in_app, plain},
    {"REDO", in_app, plain},
    {"LAYER", in_app, plain},
    {"NEW", in_app, no_drawing_not_in_block},
    {"OPEN", in_app, no_drawing_not_in_block},
    {"SAVE", in_app, not_in_block},
    {"SAVEAS", in_app, not_in_block},
    {"EXPORTDXF", in_app, not_in_block},
    {"STRESS", stress, plain},
    {"HELP", in_app, plain},
    {"TRIM", trim_or_extend, plain},
    {"EXTEND", trim_or_extend, plain},
    {"BREAK", break_object, plain},
    {"BREAKATPOINT", break_at_point, plain},
    {"LENGTHEN", lengthen, plain},
    {"DIVIDE", spaced_points, plain},
    {"MEASURE", spaced_points, plain},
    {"FILLET", fillet_or_chamfer, plain},
    {"CHAMFER", fillet_or_chamfer, plain},
    {"STRETCH", stretch, plain},
    {"JOIN", join, plain},
    {"PEDIT", polyline_edit, plain},
    {"REVERSE", reverse, plain},
    {"ALIGN", align, plain},
    {"OVERKILL", overkill, plain},
    {"MATCHPROP", match_properties, plain},
    {"COPYCLIP", copy_to_clipboard, plain},
    {"CUTCLIP", copy_to_clipboard, plain},
    {"PASTECLIP", paste, pastes},
    {"COPYBASE", copy_to_clipboard, keeps_picks},
    {"PASTEORIG", paste_in_place, pastes},
    {"QSELECT", in_app, plain},
    {"SELECTSIMILAR", select_similar, plain},
    {"FIND", find_text, plain},
    {"DESELECT", deselect, plain},
    {"DRAWORDER", draw_order, plain},
    {"TEXTTOFRONT", text_to_front, plain},
    {"HATCHTOBACK", hatch_to_back, plain},
    {"HATCH", hatch_areas, plain},
    {"GRADIENT", hatch_areas, plain},
    {"BOUNDARY", in_app, plain},
    {"HATCHEDIT", hatch_edit, plain},
    {"HATCHADD", hatch_add, plain},
    {"HATCHADDSEL", hatch_add_objects, plain},
    {"HATCHREMOVE", hatch_remove, plain},
    {"HATCHRECREATE", hatch_outline, plain},
    {"HATCHORIGIN", hatch_origin, plain},
    {"HATCHMATCH", hatch_match, plain},
    {"BLOCK", make_block, keeps_picks},
    {"INSERT", insert_block, plain},
    {"BEDIT", edit_block, not_in_block},
    {"BCLOSE", close_block, only_in_block},
    {"WBLOCK", write_block, keeps_picks},
    {"PASTEBLOCK", paste_as_block, pastes},
    {"ARRAY", array, plain},
    {"ARRAYRECT", array, plain},
    {"ARRAYPOLAR", array, plain},
    {"ARRAYPATH", array, plain},
    {"ARRAYEDIT", edit_array, plain},
    {"DIM", dim_any, plain},
    {"DIMANGULAR", dim_angular, plain},
    {"DIMARC", dim_arc, plain},
    {"DIMJOGGED", dim_jogged, plain},
    {"DIMORDINATE", dim_ordinate, plain},
    {"DIMCONTINUE", dim_chain, plain},
    {"DIMBASELINE", dim_chain, plain},
    {"CENTERMARK", center_mark, plain},
    {"MLEADER", leader, plain},
    {"TABLE", draw_table, plain},
    {"MTEXT", multiline_text, plain},
    {"TEXTEDIT", edit_text, plain},
    {"TCASE", letter_case, plain},
    {"DIMSTYLE", style, plain},
    {"STYLE", style, plain},
    {"DIMSCALE", set_scale, plain},
    {"LTSCALE", set_scale, plain},
    {"LWDISPLAY", lineweight_display, plain},
    {"SETBYLAYER", set_by_layer, plain},
    {"WIPEOUT", wipeout, plain},
    {"LAYISO", isolate_layers, plain},
    {"LAYUNISO", end_isolation, plain},
    {"LAYOFF", change_picked_layer, plain},
    {"LAYON", turn_layers_on, plain},
    {"LAYMCUR", make_layer_current, plain},
    {"LAYLCK", change_picked_layer, plain},
    {"LAYULK", change_picked_layer, plain},
    {"LAYFRZ", change_picked_layer, plain},
    {"LAYTHW", thaw_layers, plain},
    {"LAYMCH", move_to_layer, plain},
    {"ISOLATEOBJECTS", isolate_objects, plain},
    {"HIDEOBJECTS", hide_objects, plain},
    {"UNISOLATEOBJECTS", show_hidden_objects, plain},
    {"GROUP", group, plain},
    {"UNGROUP", ungroup, plain},
    {"GROUPEDIT", edit_group, plain},
    {"PICKSTYLE", pick_style, plain},
    {"PURGE", purge, on_everything_outside_blocks},
    {"PUBLISH", in_app, not_in_block},
    {"AUDIT", audit, on_everything},
    {"UNITS", in_app, not_in_block},
    {"DSETTINGS", in_app, plain},
    {"PTYPE", point_style, plain},
    {"LAYOUT", manage_layouts, on_list_of_layouts},
    {"PAGESETUP", in_app, not_in_block},
    {"MVIEW", add_viewport, on_layouts},
    {"VPSCALE", scale_viewport, on_layouts},
    {"MODEL", in_app, not_in_block},
    {"PLOT", in_app, not_in_block},
    {"EXPORTSVG", in_app, not_in_block},
    {"EXPORTPNG", in_app, not_in_block},
    {"RECOVER", in_app, no_drawing},
    {"PLOTWINDOW", plot_window, plain},
    {"MSPACE", in_app, not_in_block},
    {"PSPACE", in_app, plain},
    {"XLINE", construction_line, recordable},
    {"RAY", construction_line, recordable},
    {"REVCLOUD", cloud, plain},
    {"ELLIPSEARC", ellipse, plain},
    {"BREAKLINE", break_line, plain},
    {"MEASUREGEOM", measure_geometry, plain},
    {"GRID", grid_or_snap, plain},
    {"SNAP", grid_or_snap, plain},
    {"OSNAP", in_app, plain},
    {"PROPERTIES", in_app, transparent},
    {"QUICKPROPERTIES", in_app, transparent},
    {"GROUPBOX", group_box, plain},
    {"ISODRAFT", isometric_drafting, plain},
    {"ACCOUNT", in_app, no_drawing},
    {"STATUS", in_app, no_drawing},
    {"SURVEY", in_app, no_drawing},
    {"WHATSNEW", in_app, no_drawing},
};

// Marks an alias that works when typed but that `short_form` passes over. For example, DEL
// resolves to ERASE, but the short form of ERASE is E.
constexpr bool unshown = false;
// The second value must be the exact name of a row, in capitals. `resolve_name` returns it without
// looking it up again, so it can't be another alias, and a misspelled name would only show when
// `find` returns null. If a command has several shown aliases, the first one becomes its short
// form. An alias that equals the name of a row takes precedence over that row, so FIND and UNITS
// point to themselves.
constexpr Alias all_aliases[] = {
    {"L", "LINE"}, {"PL", "PLINE"}, {"C", "CIRCLE"}, {"A", "ARC"}, {"REC", "RECTANG"},
    {"RECTANGLE", "RECTANG", unshown}, {"POL", "POLYGON"}, {"EL", "ELLIPSE"}, {"PO", "POINT"},
    {"T", "MTEXT", unshown}, {"DT", "TEXT"}, {"MT", "MTEXT"}, {"SPL", "SPLINE"}, {"M", "MOVE"},
    {"CO", "COPY"}, {"CP", "COPY", unshown}, {"RO", "ROTATE"}, {"SC", "SCALE"}, {"MI", "MIRROR"},
    {"E", "ERASE"}, {"DEL", "ERASE", unshown}, {"O", "OFFSET"}, {"X", "EXPLODE"}, {"Z", "ZOOM"},
    {"P", "PAN"}, {"RE", "REGEN"}, {"DI", "DIST"}, {"LI", "LIST"}, {"AA", "AREA"},
    {"DLI", "DIMLINEAR"}, {"DAL", "DIMALIGNED"}, {"DRA", "DIMRADIUS"}, {"DDI", "DIMDIAMETER"},
    {"LA", "LAYER"}, {"U", "UNDO"}, {"TR", "TRIM"}, {"EX", "EXTEND"}, {"F", "FILLET"},
    {"CHA", "CHAMFER"}, {"S", "STRETCH"}, {"J", "JOIN"}, {"BR", "BREAK"}, {"LEN", "LENGTHEN"},
    {"DIV", "DIVIDE"}, {"ME", "MEASURE"}, {"MA", "MATCHPROP"}, {"AL", "ALIGN"}, {"PE", "PEDIT"},
    {"QSE", "QSELECT"}, {"FIND", "FIND", unshown}, {"DR", "DRAWORDER"}, {"H", "HATCH"},
    {"BH", "HATCH", unshown}, {"BHATCH", "HATCH", unshown}, {"GD", "GRADIENT"}, {"BO", "BOUNDARY"},
    {"HE", "HATCHEDIT"}, {"B", "BLOCK"}, {"I", "INSERT"}, {"BE", "BEDIT"}, {"W", "WBLOCK"},
    {"AR", "ARRAY"}, {"D", "DIMSTYLE"}, {"DST", "DIMSTYLE", unshown}, {"DAN", "DIMANGULAR"},
    {"DAR", "DIMARC"}, {"DCO", "DIMCONTINUE"}, {"DBA", "DIMBASELINE"}, {"DJO", "DIMJOGGED"},
    {"DOR", "DIMORDINATE"}, {"DCE", "CENTERMARK", unshown}, {"CM", "CENTERMARK"},
    {"MLD", "MLEADER"}, {"LE", "MLEADER", unshown}, {"LEADER", "MLEADER", unshown},
    {"QLEADER", "MLEADER", unshown}, {"TB", "TABLE"}, {"ED", "TEXTEDIT"},
    {"DDEDIT", "TEXTEDIT", unshown}, {"ST", "STYLE"}, {"LTS", "LTSCALE"},
    {"LWT", "LWDISPLAY", unshown}, {"WI", "WIPEOUT", unshown}, {"G", "GROUP"},
    {"UNITS", "UNITS", unshown}, {"UN", "UNITS"}, {"DS", "DSETTINGS"}, {"SE", "DSETTINGS", unshown},
    {"OS", "OSNAP"}, {"XL", "XLINE"}, {"MS", "MSPACE"}, {"PS", "PSPACE"}, {"REV", "REVCLOUD"},
    {"MEA", "MEASUREGEOM"}, {"QC", "QUICKCALC"}, {"PR", "PROPERTIES"},
    {"PROPS", "PROPERTIES", unshown}, {"CH", "PROPERTIES", unshown},
    {"CHANGELOG", "WHATSNEW", unshown}, {"DDPTYPE", "PTYPE", unshown}, {"PU", "PURGE"},
    {"LO", "LAYOUT"}, {"MV", "MVIEW"}, {"PRINT", "PLOT", unshown}, {"HIDE", "HIDEOBJECTS", unshown},
    {"ISOLATE", "ISOLATEOBJECTS", unshown}, {"UNISOLATE", "UNISOLATEOBJECTS", unshown},
    {"UNHIDE", "UNISOLATEOBJECTS", unshown}, {"PNGOUT", "EXPORTPNG", unshown},
    {"SVGOUT", "EXPORTSVG", unshown}, {"EXPORTPDF", "PLOT", unshown},
};
// clang-format on

}  // namespace

// The span refers to the table itself and isn't a copy. A function that `run_in_app` sets later is
// therefore visible through a span obtained earlier.
std::span<const Row> rows() { return all_rows; }
std::span<const Alias> aliases() { return all_aliases; }

// Compares names exactly, so the name must be in capitals, and an alias isn't found: "LINE" gives
// a row, while "line" and "L" give null. Text from the user has to pass through `resolve_name`
// first. The pointer refers to the table and needs no release.
const Row* find(std::string_view canonical_name) {
    const auto row = std::ranges::find(all_rows, canonical_name, &Row::name);
    return row == std::end(all_rows) ? nullptr : row;
}

// Takes canonical names only; an alias such as "PR" throws, although PROPERTIES has a row. The
// exception makes a wrong name show up at the call, instead of leaving a command silently without
// a function.
void run_in_app(std::string_view canonical_name, RunInApp run) {
    const auto row = std::ranges::find(all_rows, canonical_name, &Row::name);
    if (row == std::end(all_rows)) throw std::logic_error("There is no row for this command.");
    // Replaces whatever the row held, so a second call for the same name wins, and a call for a
    // row with a conversation would displace that conversation. This write is the reason why the
    // table of rows isn't constant, unlike the table of aliases.
    row->start = run;
}

// Ignores the case of the letters and the spaces around the text. For example, " bh " becomes
// "BH", which is an alias of HATCH, and "hatch" matches no alias but is the name of a row. Empty
// or unknown text gives no value.
std::optional<std::string_view> resolve_name(std::string_view text) {
    // Converting ASCII letters is enough, since the tables contain no others. This string ends
    // with the function, so the results below are taken from the tables and never from `name`.
    const std::string name = ascii_upper(trim(text));
    const auto alias = std::ranges::find(all_aliases, std::string_view(name), &Alias::alias);
    if (alias != std::end(all_aliases)) return alias->name;
    if (const Row* row = find(name)) return row->name;
    return {};
}

// Returns the first shown alias. For MTEXT this is "MT", because "T" comes earlier in the table
// but is unshown. Expects a canonical name in capitals.
std::string_view short_form(std::string_view canonical_name) {
    const auto alias = std::ranges::find_if(
        all_aliases, [&](const Alias& row) { return row.shown && row.name == canonical_name; });
    // The result is empty both for a command without aliases, such as SELECT, and for one whose
    // aliases are all unshown, such as HIDEOBJECTS. Callers can't tell these cases, or an unknown
    // name, apart.
    return alias == std::end(all_aliases) ? std::string_view() : alias->alias;
}

// Only builds the message and doesn't check the name, so call it after `resolve_name` has returned
// no value. It repeats the whole text in capitals and, unlike `resolve_name`, doesn't trim it
// first.
std::string unknown_name(std::string_view text) {
    return message("Unknown command \"{}\". Press F1 or type HELP for the list.", upper_case(text));
}

}  // namespace quv::commands
