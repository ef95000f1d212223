/*
 * Turns what the user types into a command: two constant tables hold the commands and their short
 * names, and a few functions search them. Typed text goes through `resolve_name`, which gives the
 * full name of a command, and with that name `find` gives the row that holds the function to run
 * and the flags for it. Some rows share one function, such as TRIM and EXTEND, so there only the
 * name tells the two commands apart. The small functions at the top serve rows whose work is too
 * short for a place of its own. The tables are constant, so views and pointers into them stay
 * valid while the program runs.
 */
#include "app/input/command_table.h"

#include <algorithm>

#include "app/app.h"
#include "app/dialogs/boundary_creation.h"
#include "app/dialogs/calculator.h"
#include "app/dialogs/drafting_settings.h"
#include "app/dialogs/drawing_units.h"
#include "app/dialogs/program_dialogs.h"
#include "app/drawings/quick_select.h"
#include "app/drawings/selecting.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "app/files/check_standards.h"
#include "app/files/files.h"
#include "app/files/recovery.h"
#include "app/input/recorder.h"
#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/interface/web_pages.h"
#include "app/layers/layer_manager.h"
#include "app/online/survey.h"
#include "app/plotting/data_extraction.h"
#include "app/plotting/plot.h"
#include "app/plotting/publish.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "app/sheets/layout_tabs.h"
#include "app/sheets/page_setup.h"
#include "app/sheets/sheets.h"
#include "app/sheets/viewport_editing.h"
#include "base/letters.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"

namespace quv::commands {
namespace {

// Lists the full names from the rows, without the aliases. The text is built anew at each call, so
// a new row appears in it without further work.
void help(App& app) {
    std::vector<std::string> names;
    for (const Row& row : rows()) names.emplace_back(row.name);
    // The JOIN row uses the plain name `join` for its command, so the function that strings texts
    // together is called with its namespace.
    app.say(message("Commands: {}", quv::join(names, ", ")));
    // The parts in braces are names for `shortcuts::written_in` to handle. They are not places
    // that `message` fills, so this text must not go through `message`.
    app.say(
        shortcuts::written_in("Press {command history} to see the whole list, or {tool search} to "
                              "find tools by what they do."));
}

// Selects at once and asks nothing. If a command later asks for objects, `App::feed` hands it this
// selection as the answer, together with the note that it is the whole.
void select_all(App& app) {
    Picks all = selecting::all(app);
    // Counted before the list is moved into the selection, because a list that has been moved from
    // no longer has a dependable size.
    const std::size_t count = all.size();
    app.space().selection.set(std::move(all));
    // Comes after `set`, since the note describes the selection that has just been put in place.
    // `App::feed` passes `is_all()` on to the command's step as `took_all`.
    app.space().selection.note_all();
    app.say(message("{} objects selected.", fmt_thousands(count)));
}

// Works on the current space only: its scene is brought into line with its own document, under the
// toggles in force now.
void regenerate(App& app) { app.space().scene.resync_all(app.space().doc, app.toggles); }

// Switches the mode on or off, so a second PAN ends it, without a message. Esc ends it too, since
// `App::cancel` clears the same flag even when no command runs.
void pan(App& app) {
    app.cursor->pan_mode = !app.cursor->pan_mode;
    if (app.cursor->pan_mode) app.say("Drag to pan. Press Esc to resume drawing.");
}

// Opens a page of the program's web host, for ACCOUNT and STATUS. The page is put into the address
// as it stands, so it must already be written as a path and have no slash in front: "status"
// becomes the part after the host's slash.
void open_page(App& app, std::string_view page) {
    open_url(app, message("https://{}/{}", web_host, page));
}

// Flips the setting first and then reports the new state. If it was on, the user reads "PICKADD
// 0"; if it was off, "PICKADD 2". The setting has two states here, so 1 is never shown.
void pick_add(App& app) {
    app.aids->pick_add = !app.aids->pick_add;
    app.say(message("PICKADD {}", app.aids->pick_add ? "2" : "0"));
}

// Has no initializer, which a constant may lack only if the members of `Row::Flags` have default
// values. A new flag needs a default too, and that default then holds for each row whose constant
// doesn't name the flag.
constexpr Row::Flags plain;
// The members named in braces must stand in the order in which `Row::Flags` declares them, here
// and in the constants below, or the code doesn't compile.
constexpr Row::Flags not_in_block{.refused_in_block_editor = true};
// For saving, exporting, plotting, and the change between model and layouts. It differs from
// `not_in_block` in that a running command is finished as well.
constexpr Row::Flags takes_all{.refused_in_block_editor = true, .finishes_running_command = true};
// PSPACE has this one instead of `takes_all`, so it isn't refused in the block editor, while its
// counterpart MSPACE is.
constexpr Row::Flags takes_all_anywhere{.finishes_running_command = true};
constexpr Row::Flags only_in_block{.only_in_block_editor = true, .finishes_running_command = true};
// The flag belongs to the row and not to the function: ELLIPSE and ELLIPSEARC both run `ellipse`,
// but only ELLIPSE is recordable.
constexpr Row::Flags recordable{.recordable = true};
constexpr Row::Flags keeps_picks{.keeps_selection = true};
// For LIST and COPYCLIP. CUTCLIP and COPYBASE run the same function as COPYCLIP but have other
// flags, so a change to that function must suit all three rows.
constexpr Row::Flags reads_picks{.keeps_selection = true, .reads_selection = true};
constexpr Row::Flags pastes{.pastes = true};
constexpr Row::Flags on_everything{.edits_drawing = true, .checks_everything = true};
// PURGE has this one and AUDIT has `on_everything`. The refusal in the block editor is the whole
// difference.
constexpr Row::Flags on_everything_outside_blocks{
    .refused_in_block_editor = true, .edits_drawing = true, .checks_everything = true};
constexpr Row::Flags on_layouts{
    .refused_in_block_editor = true, .edits_drawing = true, .leaves_viewport = true};
// The flags of `on_layouts`, and a running command is finished too. LAYOUT has it, while MVIEW and
// VPSCALE do without that last flag.
constexpr Row::Flags on_list_of_layouts{.refused_in_block_editor = true,
                                        .edits_drawing = true,
                                        .leaves_viewport = true,
                                        .finishes_running_command = true};
constexpr Row::Flags no_drawing{.needs_no_drawing = true};
constexpr Row::Flags another_drawing{
    .refused_in_block_editor = true, .needs_no_drawing = true, .finishes_running_command = true};
// Its rows are switches, such as PAN, NAVBAR and PROPERTIES, whose functions act at once and put
// no question to the user.
constexpr Row::Flags transparent{.transparent = true};
// For UNDO alone. REDO is a plain row, so the two are not treated alike when a command is running.
constexpr Row::Flags ends_running_command_itself{.ends_running_command_itself = true};
constexpr Row::Flags beside_all{.transparent = true, .needs_no_drawing = true};
// Like `beside_all`, but refused in the block editor, because DXFIN brings in a drawing while
// QUICKCALC only opens a calculator.
constexpr Row::Flags opens_beside{
    .refused_in_block_editor = true, .transparent = true, .needs_no_drawing = true};

// clang-format off
// HELP lists the commands in the order of these rows, so a new command gets the last one.
constexpr Row all_rows[] = {
    {"GCCOINCIDENT", constrain, not_in_block},
    {"GCPARALLEL", constrain, not_in_block},
    {"GCTANGENT", constrain, not_in_block},
    {"DCLINEAR", constrain, not_in_block},
    {"DCRADIUS", constrain, not_in_block},
    {"DCANGULAR", constrain, not_in_block},
    {"PARAMETERS", parameters, not_in_block},
    {"PDFIMPORT", import_pdf, plain},
    {"OPTIONS", [](App& app) { app.dialogs.open(ProgramOptions()); }, no_drawing},
    {"VPORTS", tile_model_space, keeps_picks},
    {"XREF", manage_references, not_in_block},
    {"XATTACH", attach_drawing, not_in_block},
    {"DATALINK", link_data, plain},
    {"VIEW", named_view, keeps_picks},
    {"CUI", [](App& app) { app.dialogs.open(QuickAccessChoice{app.interface->options}); },
     no_drawing},
    {"ACTRECORD", recorder::start, plain},
    {"ACTSTOP", recorder::stop, plain},
    {"ACTPLAY", recorder::play, plain},
    {"DATAEXTRACTION", extract_data, plain},
    {"GEOGRAPHICLOCATION", geographic_location, plain},
    {"CHECKSTANDARDS", check_standards, plain},
    {"UCSICON", [](App& app) { app.interface->axis_icon = !app.interface->axis_icon; },
     transparent},
    {"NAVBAR", [](App& app) { app.interface->navigation_bar = !app.interface->navigation_bar; },
     transparent},
    {"CLEANSCREEN", [](App& app) { app.interface->clean_screen = !app.interface->clean_screen; },
     transparent},
    {"PREVIEW", plot::open_preview, takes_all},
    {"DXFIN", files::choose_and_import_dxf, opens_beside},
    {"QUICKCALC", calculator::open, beside_all},
    {"PICKADD", pick_add, transparent},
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
    {"ZOOM", zoom, keeps_picks},
    {"PAN", pan, transparent},
    {"REGEN", regenerate, plain},
    {"DIST", dist, keeps_picks},
    {"ID", id, keeps_picks},
    {"LIST", list, reads_picks},
    {"AREA", area, keeps_picks},
    {"DIMLINEAR", dim_linear, plain},
    {"DIMALIGNED", dim_linear, plain},
    {"DIMRADIUS", dim_radius, plain},
    {"DIMDIAMETER", dim_radius, plain},
    {"SELECTALL", select_all, plain},
    {"UNDO", steps::undo, ends_running_command_itself},
    {"REDO", steps::redo, plain},
    {"LAYER", layer_manager::open, plain},
    {"NEW", tabs::open_new, another_drawing},
    {"OPEN", files::choose_and_open, another_drawing},
    {"SAVE", [](App& app) { files::save(app); }, takes_all},
    {"SAVEAS", [](App& app) { files::save_as(app); }, takes_all},
    {"EXPORTDXF", files::choose_and_export_dxf, takes_all},
    {"STRESS", stress, plain},
    {"HELP", help, plain},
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
    {"COPYCLIP", copy_to_clipboard, reads_picks},
    {"CUTCLIP", copy_to_clipboard, plain},
    {"PASTECLIP", paste, pastes},
    {"COPYBASE", copy_to_clipboard, keeps_picks},
    {"PASTEORIG", paste_in_place, pastes},
    {"QSELECT", quick_select::open, plain},
    {"SELECTSIMILAR", select_similar, plain},
    {"FIND", find_text, plain},
    {"DESELECT", deselect, plain},
    {"DRAWORDER", draw_order, plain},
    {"TEXTTOFRONT", text_to_front, plain},
    {"HATCHTOBACK", hatch_to_back, plain},
    {"HATCH", hatch_areas, plain},
    {"GRADIENT", hatch_areas, plain},
    {"BOUNDARY", [](App& app) { app.dialogs.open(BoundaryCreation()); }, plain},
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
    {"DIMSCALE", set_scale, keeps_picks},
    {"LTSCALE", set_scale, keeps_picks},
    {"LWDISPLAY", lineweight_display, keeps_picks},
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
    {"PICKSTYLE", pick_style, keeps_picks},
    {"PURGE", purge, on_everything_outside_blocks},
    {"PUBLISH", [](App& app) { publish::open_dialog(app, layout_tabs::picked(app)); },
     takes_all},
    {"AUDIT", audit, on_everything},
    {"UNITS", drawing_units::open, not_in_block},
    {"DSETTINGS", drafting::open_settings, plain},
    {"PTYPE", point_style, keeps_picks},
    {"LAYOUT", manage_layouts, on_list_of_layouts},
    {"PAGESETUP", page_setup::open, not_in_block},
    {"MVIEW", add_viewport, on_layouts},
    {"VPSCALE", scale_viewport, on_layouts},
    {"MODEL", [](App& app) { sheets::activate_layout(app, {}); }, takes_all},
    {"PLOT", [](App& app) { plot::open_dialog(app, PlotFormat::Pdf); }, takes_all},
    {"EXPORTSVG", [](App& app) { plot::open_dialog(app, PlotFormat::Svg); }, takes_all},
    {"EXPORTPNG", [](App& app) { plot::open_dialog(app, PlotFormat::Png); }, takes_all},
    {"RECOVER", recovery::offer, no_drawing},
    {"PLOTWINDOW", plot_window, plain},
    {"MSPACE", sheets::enter_active_viewport, takes_all},
    {"PSPACE", sheets::leave_viewport, takes_all_anywhere},
    {"XLINE", construction_line, recordable},
    {"RAY", construction_line, recordable},
    {"REVCLOUD", cloud, plain},
    {"ELLIPSEARC", ellipse, plain},
    {"BREAKLINE", break_line, plain},
    {"MEASUREGEOM", measure_geometry, keeps_picks},
    {"GRID", grid_or_snap, keeps_picks},
    {"SNAP", grid_or_snap, keeps_picks},
    {"OSNAP", drafting::open_settings, plain},
    {"PROPERTIES", [](App& app) { palettes::toggle(app, Palettes::Properties); }, transparent},
    {"QUICKPROPERTIES", [](App& app) { app::toggle_quick_properties(*app.interface); },
     transparent},
    {"GROUPBOX", group_box, keeps_picks},
    {"ISODRAFT", isometric_drafting, keeps_picks},
    {"ACCOUNT", [](App& app) { open_page(app, "account"); }, no_drawing},
    {"STATUS", [](App& app) { open_page(app, "status"); }, no_drawing},
    {"SURVEY", [](App& app) { app.dialogs.open(Survey()); }, no_drawing},
    {"WHATSNEW", [](App& app) { app.dialogs.open(WhatsNew()); }, no_drawing},
};

// Third value of an alias that can be typed like any other but is not offered as the short form.
// CP starts COPY just as CO does, but `short_form("COPY")` gives "CO".
constexpr bool unshown = false;
// Aliases must be in upper case, because typed text is converted before the search, and must be
// unique, because the first match wins. The second value must be the full name of a row: an alias
// that led to another alias would not be followed further.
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

std::span<const Row> rows() { return all_rows; }
std::span<const Alias> aliases() { return all_aliases; }

// Needs the exact full name in upper case. "PLINE" finds its row, but "pline" and the alias "PL"
// give null, so typed text has to pass through `resolve_name` first.
const Row* find(std::string_view canonical_name) {
    const auto row = std::ranges::find(all_rows, canonical_name, &Row::name);
    // The end of the array is no row and must not be read, so a failed search becomes null, which
    // callers can test.
    return row == std::end(all_rows) ? nullptr : row;
}

// Ignores case and blanks at either end. " pl " becomes "PL", which is an alias and gives "PLINE";
// "Circle" matches no alias and is then found among the rows. Empty text matches neither table and
// gives nothing. The same happens to the name of a tool such as "CIRCLE|2P", and
// `command_line::submit` relies on this to decide what goes into the history.
std::optional<std::string_view> resolve_name(std::string_view text) {
    const std::string name = ascii_upper(trim(text));
    const auto alias = std::ranges::find(all_aliases, std::string_view(name), &Alias::alias);
    // Aliases are tried before full names, so an alias spelled like a command would hide that
    // command. The result is a view into the table and not into the local `name`, so
    // `recent_commands` can keep it after this call.
    if (alias != std::end(all_aliases)) return alias->name;
    if (const Row* row = find(name)) return row->name;
    return {};
}

// Searches the aliases backwards, from command to alias, and takes the first one that is shown.
// "CENTERMARK" gives "CM", although DCE stands before it, because DCE is unshown.
std::string_view short_form(std::string_view canonical_name) {
    const auto alias = std::ranges::find_if(
        all_aliases, [&](const Alias& row) { return row.shown && row.name == canonical_name; });
    // An empty view means that the command has no shown alias, as with PUBLISH, so callers must
    // expect it.
    return alias == std::end(all_aliases) ? std::string_view() : alias->alias;
}

// Only builds the text; telling the user is left to the caller. The name is repeated in upper
// case, so "foo" is reported as "FOO". Blanks around it are not trimmed here, unlike in
// `resolve_name`.
std::string unknown_name(std::string_view text) {
    return message("Unknown command \"{}\". Press F1 or type HELP for the list.", upper_case(text));
}

}  // namespace quv::commands
