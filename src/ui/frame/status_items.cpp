/*
 * Lays out the status bar's items from one constant table, whose order is their order from left to
 * right. status_items first adds up widths from the right end to find how many items fit, then
 * calls the `show` function of each item to draw it and react to a press. The measuring and the
 * drawing are separate code, so a change to how an item looks needs the same change in width_of.
 * Whether an item shows is kept in the interface options, which the customization menu at the
 * right end switches through the same table.
 */
#include <algorithm>
#include <charconv>
#include <cmath>
#include <iterator>

#include "app/dialogs/graphics_performance.h"
#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "app/sheets/annotation_scale.h"
#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/chosen_lengths.h"
#include "model/layers/layer_isolation.h"
#include "model/layouts/layout.h"
#include "model/settings.h"
#include "model/units.h"
#include "ui/frame/frame.h"
#include "ui/frame/status_menus.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widget_notes.h"
#include "ui/toolkit/widgets.h"

// The items of the status bar, and the menu in which the user chooses the items that show.
namespace quv::ui {
namespace {

// Drawing and measuring share these sizes. `between` is both the gap of the row and the extra that
// each measured width includes.
constexpr float height = 24, icon_width = 26, arrow_width = 13, line_width = 7, between = 1;

// The table below fills many entries by position, so the order of the first fields, from `option`
// to `aid`, must not change without changing those entries.
struct StatusItem {
    InterfaceOption option;  // the user's choice whether the item shows
    std::string_view label;
    // Draws the item and handles its press. It receives its own table entry, so one function such
    // as `aid` can serve many items.
    void (*show)(Frame&, const StatusItem&);
    std::string_view icon = {};
    std::string_view tooltip = {};
    // Must be set if `show` is `aid` or `object_snap`, as both use it without a check for null.
    drafting::Aid aid = nullptr;
    // Only adds the arrow's width to the measured width. The `show` function has to draw the arrow
    // itself.
    bool has_arrow = false;
    /// Returns the text of an item that has no icon.
    std::string (*words)(const App&) = nullptr;
    bool ends_group = false;  // a separator line follows the item
    /// Whether the status bar keeps this item while a layout is open, even if the bar is too narrow
    /// for all items.
    bool stays_on_sheets = false;
};

// --- what items are made of --------------------------------------------------

bool toggle_item(const StatusItem& item, bool on, std::string_view tooltip = {}) {
    // Returns whether the toggle was pressed, not its new state, so each caller makes the change
    // itself. An empty `tooltip` falls back to the one in the table, and both may hold names in
    // braces for shortcuts::written_in.
    return icon_toggle(
        item.icon, item.label, on,
        {.width = icon_width,
         .height = height,
         .fill = on ? std::optional(theme::accent_fill) : std::nullopt,
         .tooltip = shortcuts::written_in(tooltip.empty() ? item.tooltip : tooltip)});
}

/// Lays out a button that opens a menu or a dialog. Returns whether the user has pressed it.
bool opener_button(std::string_view icon, std::string_view label, std::string_view tooltip = {}) {
    return icon_button(icon, label, {.width = icon_width, .height = height, .tooltip = tooltip});
}

// The item must have `words`, which is called here without a check for null.
bool text_button(const StatusItem& item, const App& app, float width = 0) {
    return button(item.words(app), {.style = ButtonLook::Flat,
                                    .width = width,
                                    .height = height,
                                    .size = TextSize::Label,
                                    .tooltip = item.tooltip});
}

bool arrow_button(std::string_view label) {
    const Picture arrow(label, {arrow_width, height}, {.tooltip = label});
    const ScreenPoint middle = arrow.place().center();
    // The highlight is painted before the triangle, which would otherwise be covered by it.
    if (arrow.hovered()) arrow.pen.fill(arrow.place(), theme::hovered, theme::rounding);
    // With the middle at (100, 12), the corners are (96, 10), (104, 10) and (100, 14.5): a
    // triangle 8 wide with its tip at the bottom.
    const ScreenPoint corners[]{
        {middle.x - 4, middle.y - 2}, {middle.x + 4, middle.y - 2}, {middle.x, middle.y + 2.5f}};
    arrow.pen.polygon(corners, theme::text);
    return arrow.pressed();
}

void line_between() {
    const Picture place("", {line_width, height - 4}, {.enabled = false});
    // Rounding down puts the line on a whole coordinate, so that it fills one column instead of
    // blurring over two. A center of 103.5 gives a line from 103 to 104.
    const float x = std::floor(place.place().center().x);
    place.pen.fill({x, place.place().top, x + 1, place.place().bottom}, theme::border);
}

void aid(Frame& frame, const StatusItem& item) {
    if (toggle_item(item, drafting::is_on(frame.app, item.aid)))
        drafting::toggle(frame.app, item.aid);
}

/// Changes a setting that is stored in the drawing. UNDO takes the change back, like any other
/// edit.
void put_setting(App& app, std::string_view label, setting::Key<bool> key, bool on) {
    app.edit_drawing(std::string(label), [=](EditContext& edit) { setting::set(edit, key, on); });
}
bool setting_is_on(const App& app, setting::Key<bool> key) {
    return setting::flag(app.space().doc.settings, key);
}

// --- the items ---------------------------------------------------------------

/// Returns a coordinate as text. From 1e15 on it is written like "1.23e+15", as all of its digits
/// would fill the window.
std::string coordinate(const UnitFormat& format, double value) {
    // The negated comparison also sends NaN to this branch, since every comparison with NaN is
    // false. Infinity takes it too.
    if (!(std::abs(value) < 1e15)) {
        char digits[32];
        // The result's error code needs no check, because even the longest text, such as
        // "-1.23e+308", is far shorter than the buffer. No terminating null is written, so the
        // string is built from the end pointer.
        const auto end = std::to_chars(std::begin(digits), std::end(digits), value,
                                       std::chars_format::scientific, 2);
        return {digits, end.ptr};
    }
    return format.format == UnitFormat::Style::Decimal ? format_fixed_decimals(value, 4)
                                                       : units::format_length(format, value, 4);
}

// If the pointer has no position in the drawing, a default value stands in, so the item always has
// text to show and to measure. The third coordinate is always written as 0.
std::string coordinates(const App& app) {
    const UnitFormat format = display_units(app.space().doc);
    const P at = pointer::in_drawing(app).value_or(P{});
    return message("{}, {}, {}", coordinate(format, at.x), coordinate(format, at.y),
                   coordinate(format, 0));
}

/// Returns the width to reserve for the coordinates, a text of `count` characters. Each character
/// has the width of a digit, and `count` is rounded up to a multiple of 8. So a small change of the
/// coordinates moves neither their digits nor the items beside them.
float width_for_characters(std::size_t count) {
    constexpr std::size_t step = 8;
    // Adding 7 before the whole-number division rounds up. A count of 17 gives 24 / 8 * 8 = 24,
    // while 16 gives 23 / 8 * 8 = 16 and stays as it is.
    const std::size_t places = (count + step - 1) / step * step;
    return static_cast<float>(places) * text_extent("0", TextSize::Label).width;
}

// Draws the text one character at a time in cells as wide as a digit, so that changing digits
// don't shift their neighbours.
void show_coordinates(Frame& frame, const StatusItem& item) {
    const std::string shown = item.words(frame.app);
    const Size digit = text_extent("0", TextSize::Label);
    const Picture picture("", {width_for_characters(shown.size()), height}, {.enabled = false});
    const ScreenRect& place = picture.place();
    // Notes the whole text as a single text widget, as the drawing below handles separate
    // characters only.
    note_widget(Widget::Text, shown, "", place);
    // The text is aligned to the right of the reserved width. With 17 characters in 24 cells, it
    // starts 7 cells from the left, and a longer number grows into that space.
    ScreenPoint at{place.right - static_cast<float>(shown.size()) * digit.width,
                   std::round(place.center().y - digit.height / 2)};
    for (const char& sign : shown) {
        const std::string_view one(&sign, 1);
        // Half of the unused width goes to each side. In a cell of 7, a point that is 3 wide
        // leaves 4 and is drawn 2 further right.
        const float beside = digit.width - text_extent(one, TextSize::Label).width;
        picture.pen.text({at.x + beside / 2, at.y}, one, theme::muted, TextSize::Label);
        at.x += digit.width;
    }
    // This gap is part of the 16 that width_of adds to the width of the coordinates.
    gap(8);
}

void polar(Frame& frame, const StatusItem& item) {
    App& app = frame.app;
    const bool on = app.aids->polar;
    if (toggle_item(item, on,
                    message("Polar tracking every {}° ({polar tracking})",
                            format_shortest(app.aids->polar_increment)))) {
        drafting::toggle(app, &DraftingAids::polar);
        // `on` still holds the state before the press, so this runs only when polar tracking has
        // just been turned on. Turning it off leaves ortho mode alone.
        if (!on) drafting::set(app, &DraftingAids::ortho, false);
    }
    // The arrow is drawn while the menu's arguments are evaluated, so it appears even when the
    // menu is closed. The line must therefore run in each pass, with no condition around it.
    const Menu menu("polar-angles", arrow_button("Polar angles"), Menu::At::Widget, 150);
    if (menu) polar_angle_menu(app);
}

void isometric(Frame& frame, const StatusItem& item) {
    if (toggle_item(item, frame.app.aids->isometric)) frame.start("ISODRAFT");
}

void object_snap(Frame& frame, const StatusItem& item) {
    aid(frame, item);
    const Menu menu("snap-modes", arrow_button("Object snap modes"), Menu::At::Widget, 170);
    if (menu) object_snap_menu(frame.app);
}

void transparency(Frame& frame, const StatusItem& item) {
    const bool on = frame.app.toggles.transparency;
    if (toggle_item(item, on)) drafting::show_transparency(frame.app, !on);
}

// Returns the name of the unit style with its first letter in upper case, so "decimal" becomes
// "Decimal". The name must not be empty, because substr(1) would throw.
std::string unit_style(const App& app) {
    const UnitFormat format = UnitFormat::from_settings(app.space().doc.settings);
    const std::string_view name = unit_style_name(format.format);
    return ascii_upper(name.substr(0, 1)) + std::string(name.substr(1));
}
void drawing_units(Frame& frame, const StatusItem& item) {
    if (text_button(item, frame.app)) frame.start("UNITS");
}

// The highlight tells that a filter is set, but a press opens the menu and does not clear the
// filter.
void selection_filter(Frame& frame, const StatusItem& item) {
    const bool on = frame.app.aids->filter != 0;
    const bool opens =
        toggle_item(item, on,
                    on ? "Selection Filtering is on: some object types cannot be picked"
                       : "Selection Filtering: choose which object types can be picked");
    if (const Menu menu("selection-filter", opens); menu) selection_filter_menu(frame.app);
}

void annotation_visibility(Frame& frame, const StatusItem& item) {
    const bool on = setting_is_on(frame.app, "annoAll");
    if (toggle_item(item, on,
                    on ? "Annotation Visibility: showing annotative objects at every scale. Click "
                         "to show only the current scale."
                       : "Annotation Visibility: only annotative objects with the current scale "
                         "show. Click to show all."))
        put_setting(frame.app, "Annotation visibility", "annoAll", !on);
}

void auto_scale(Frame& frame, const StatusItem& item) {
    const bool on = setting_is_on(frame.app, "annoAutoScale");
    if (toggle_item(item, on)) put_setting(frame.app, "AutoScale", "annoAutoScale", !on);
}

std::string annotation_scale(const App& app) {
    return layout::scale_label(annotate::shown_scale(app));
}
/// Returns the width of the button that shows the annotation scale. Inside a viewport, each turn of
/// the wheel changes the scale, for example from 1:58.5378 to 1:51.6578. So the button is wide
/// enough for "1:100.0000" there, and the items beside it don't move.
float width_for_scale(const App& app) {
    const std::string_view usual = app.drawing().in_viewport() ? "1:100.0000" : "1:100";
    const auto width = [](std::string_view text) {
        return text_extent(text, TextSize::Label).width;
    };
    // The current label takes part in the maximum, so one longer than the usual text still fits.
    // If the two texts are 30.2 and 22 wide, the button gets 31 + 14 = 45.
    return std::ceil(std::max(width(usual), width(annotation_scale(app)))) + 14;
}
void show_annotation_scale(Frame& frame, const StatusItem& item) {
    const bool opens = text_button(item, frame.app, width_for_scale(frame.app));
    const Menu menu("annotation-scales", opens, Menu::At::Widget, 140);
    if (menu) annotation_scale_menu(frame.app);
}

/// Shows the button that opens and closes the Quick Properties panel. The panel also disappears if
/// the user hides this button.
void quick_properties_panel(Frame& frame, const StatusItem& item) {
    bool& on = frame.app.interface->quick_properties;
    if (toggle_item(item, on)) on = !on;
}

void lock(Frame& frame, const StatusItem& item) {
    bool& on = frame.app.interface->locked;
    // The table is constant, so the icon is set in a copy. The table's entry has no icon, as it
    // depends on the state.
    StatusItem shown = item;
    shown.icon = on ? "lockshut" : "lockopen";
    if (toggle_item(shown, on,
                    on ? "UI locked: palettes cannot move or resize. Click to unlock."
                       : "Lock UI: keep palettes from moving or resizing"))
        on = !on;
}

/// Shows the button that brings hidden objects back. If none are hidden, the button isolates the
/// selected objects.
void isolation(Frame& frame, const StatusItem& item) {
    Space& space = frame.app.space();
    // The count of hidden objects decides the highlight, the tooltip and the command together, so
    // the button does what its tooltip says.
    const std::size_t hidden = space.usage.hidden_objects(space.doc);
    const std::string tooltip =
        hidden > 0 ? message("{} hidden objects: click to show them", fmt_thousands(hidden))
                   : "Isolate objects";
    if (toggle_item(item, hidden > 0, tooltip))
        frame.start(hidden > 0 ? "UNISOLATEOBJECTS" : "ISOLATEOBJECTS");
}

void graphics_performance(Frame& frame, const StatusItem& item) {
    if (opener_button(item.icon, item.label)) frame.app.dialogs.open(GraphicsPerformance());
}

void clean_screen(Frame& frame, const StatusItem& item) {
    bool& on = frame.app.interface->clean_screen;
    if (toggle_item(item, on,
                    on ? "Show the ribbon and panels again ({CLEANSCREEN})"
                       : "Clean screen: hide the ribbon and panels ({CLEANSCREEN})"))
        on = !on;
}

void workspace(Frame& frame, const StatusItem& item) {
    // The toggle is always passed as off, so it acts as a plain button that opens the menu and is
    // never highlighted.
    const Menu menu("workspaces", toggle_item(item, false), Menu::At::Widget, 230);
    if (!menu) return;
    workspace_rows(frame.app);
    separator();
    if (menu_row("Drafting Settings...")) frame.start("DSETTINGS");
    if (menu_row("Units...")) frame.start("UNITS");
    if (menu_row("Customize status bar...",
                 {.tooltip = "The ≡ button at the right end of the status bar"}))
        frame.app.say(
            "Use the ≡ button at the right end of the status bar to choose what it shows.");
}

// Items further left are the first to be dropped when the bar is narrow. Each option key must be
// unique, as the customization menu finds items by it. The `words` of "space" serve only to
// measure its width, because space_button draws its own label.
constexpr StatusItem items[]{
    {.option = "coords", .label = "Coordinates", .show = show_coordinates, .words = coordinates},
    {.option = "space",
     .label = "Model Space",
     .show = [](Frame& frame, const StatusItem&) { space_button(frame); },
     .words = [](const App&) -> std::string { return "MODEL  "; },
     .stays_on_sheets = true},
    {"grid", "Grid", aid, "sb_grid", "Grid ({GRID})", &DraftingAids::grid},
    {.option = "snap",
     .label = "Snap Mode",
     .show = aid,
     .icon = "sb_snap",
     .tooltip = "Snap to grid ({SNAP})",
     .aid = &DraftingAids::snap,
     .ends_group = true},
    {"dyn", "Dynamic Input", aid, "sb_dyn",
     "Dynamic input at the cursor ({dynamic input}). Type a distance, Tab, then an angle.",
     &DraftingAids::dynamic_input},
    {"ortho", "Ortho Mode", aid, "sb_ortho", "Ortho ({ortho})", &DraftingAids::ortho},
    {.option = "polar",
     .label = "Polar Tracking",
     .show = polar,
     .icon = "sb_polar",
     .has_arrow = true},
    {"iso", "Isometric Drafting", isometric, "isodraft",
     "Isometric drafting (ISODRAFT, {ISODRAFT} changes the plane)"},
    {"otrack", "Object Snap Tracking", aid, "sb_otrack",
     "Object snap tracking ({tracking}): rest on a snap point to track from it",
     &DraftingAids::tracking},
    {.option = "osnap",
     .label = "2D Object Snap",
     .show = object_snap,
     .icon = "sb_osnap",
     .tooltip = "Object snap ({object snap})",
     .aid = &DraftingAids::object_snap,
     .has_arrow = true},
    {"lwt", "LineWeight", aid, "sb_lwt", "Show lineweights", &DraftingAids::lineweights},
    {"cycle", "Selection Cycling", aid, "sb_cycle",
     "Selection cycling: pick from a list where objects overlap ({selection cycling})",
     &DraftingAids::selection_cycling},
    {.option = "transp",
     .label = "Transparency",
     .show = transparency,
     .icon = "sb_transp",
     .tooltip = "Transparency: show or hide object, layer and hatch transparency",
     .ends_group = true},
    {.option = "units",
     .label = "Units",
     .show = drawing_units,
     .tooltip = "Drawing units (UNITS)",
     .words = unit_style},
    {"selfilter", "Selection Filtering", selection_filter, "sb_selfilter"},
    {"annovis", "Annotation Visibility", annotation_visibility, "sb_annovis"},
    {"autoscale", "AutoScale", auto_scale, "sb_autoscale",
     "AutoScale: when the annotation scale changes, add it to every annotative object"},
    {.option = "annoscale",
     .label = "Annotation Scale",
     .show = show_annotation_scale,
     .tooltip = "Annotation Scale: annotative text, dimensions and hatches show at this scale",
     .words = annotation_scale},
    {.option = "ws",
     .label = "Workspace Switching",
     .show = workspace,
     .icon = "sb_ws",
     .tooltip = "Workspace Switching",
     .ends_group = true},
    {"qprops", "Quick Properties", quick_properties_panel, "sb_qprops",
     "Quick Properties: a small properties panel when you select objects"},
    {"lockui", "Lock UI", lock},
    {"isolate", "Isolate Objects", isolation, "sb_isolate"},
    {.option = "gfx",
     .label = "Graphics Performance",
     .show = graphics_performance,
     .icon = "sb_gfx",
     .ends_group = true},
    {.option = "clean",
     .label = "Clean Screen",
     .show = clean_screen,
     .icon = "sb_full",
     .ends_group = true},
};

/// Shows the button that ends the isolation of layers. It stands to the left of all items, so they
/// keep their places when it appears.
void isolated_layers(Frame& frame) {
    // The state is passed as on without a check, since status_items calls this only while layers
    // are isolated.
    if (icon_toggle("layiso", "Isolated layers", true,
                    {.width = icon_width,
                     .height = height,
                     .fill = theme::accent_fill,
                     .tooltip = "Layers isolated: click to bring them back (LAYUNISO)"}))
        frame.start("LAYUNISO");
}

// --- all of them -------------------------------------------------------------

/// The items in the menu where the user chooses what the status bar shows, named by the keys of
/// their options. "|" puts a separator between two groups.
constexpr std::string_view groups_to_choose_from =
    "coords|space|grid snap|dyn|ortho polar iso|otrack osnap|lwt|transp|cycle|selfilter|"
    "annovis autoscale annoscale|ws units|qprops|lockui|isolate|gfx|clean";

// Changes to the options apply at once, but status_items calls this after the other items, so they
// show from the next layout of the bar.
void customization(Frame& frame) {
    InterfaceState& state = *frame.app.interface;
    const bool opens = opener_button("sb_menu", "Customization",
                                     "Customization: choose what the status bar shows");
    const Menu menu("customization", opens, Menu::At::Widget, 260);
    if (!menu) return;
    const auto row = [&](std::string_view label, const InterfaceOption& option) {
        const bool on = state.is_on(option);
        // The menu stays open after a press, so the user can switch several items in a row.
        if (menu_row(label, {.checked = on, .closes = false})) state.turn(option, !on);
    };
    for (const std::string_view group : split(groups_to_choose_from, '|')) {
        for (const std::string_view key : split(group, ' ')) {
            // The result is used without a check, so each key in `groups_to_choose_from` must
            // belong to an entry of `items`. The group "grid snap", for example, gives two rows.
            const auto item = std::ranges::find_if(
                items, [&](const StatusItem& item) { return item.option.key == key; });
            row(item->label, item->option);
        }
        // A separator also follows the last group, which sets off the row below. That row is an
        // option of its own and not a status item.
        separator();
    }
    row("Right-click Menu in Commands", interface_option::menu_in_commands);
}

// Returns the width that an item takes in the row, including the gap after it. A plain icon takes
// 26 + 1 = 27, and one with an arrow takes 26 + 13 + 1 + 1 = 41.
float width_of(const StatusItem& item, const App& app) {
    constexpr float margins = 16;
    float width = icon_width;
    // The coordinates and the annotation scale also have `words`, so they must be tested before
    // the general case. Their widths are reserved in steps or by a usual text, not measured from
    // the text alone.
    if (item.show == show_coordinates) {
        width = width_for_characters(item.words(app).size()) + margins;
    } else if (item.show == show_annotation_scale) {
        width = width_for_scale(app);
    } else if (item.words) {
        width = text_extent(item.words(app), TextSize::Label).width + margins;
    }
    if (item.has_arrow) width += arrow_width + between;
    return width + between;
}

}  // namespace

// `room` is the width available for everything laid out here, including the customization button.
// If it is too small even for the rightmost item, only the items that stay, the button for
// isolated layers and the customization button are shown.
void status_items(Frame& frame, float room) {
    const auto is_shown = [&](const StatusItem& item) {
        return frame.app.interface->is_on(item.option);
    };
    // The button for isolated layers has no entry in the table. It follows the option of the
    // "isolate" item, so hiding that item hides this button too.
    const bool isolated = frame.app.interface->is_on("isolate") &&
                          layer_isolation::is_on(frame.app.space().doc.settings);
    if (isolated) room -= icon_width + between;
    const bool on_sheet = frame.app.drawing().shown == Drawing::Shown::Sheet;
    const auto stays = [&](const StatusItem& item) { return on_sheet && item.stays_on_sheets; };
    // Items that stay are paid for before the others, wherever they stand in the table. The loop
    // below skips their width so that it isn't subtracted twice.
    for (const StatusItem& item : items) {
        if (stays(item) && is_shown(item)) room -= width_of(item, frame.app);
    }
    // If the bar is too narrow for all items, the leftmost ones are left out.
    std::size_t first = std::size(items);
    // The first subtraction reserves the customization button. With a room of 100, no sheet and no
    // isolated layers, 74 remain. "clean" and its line take 27 + 8, leaving 39, and "gfx" with its
    // line leaves 4. "isolate" would need 27, so the loop stops with `first` still at "gfx".
    for (room -= icon_width; first > 0; --first) {
        const StatusItem& item = items[first - 1];
        if (!stays(item) && is_shown(item)) room -= width_of(item, frame.app);
        // The line is counted even if its item is hidden, because the loop below draws it in that
        // case too.
        if (item.ends_group) room -= line_width + between;
        if (room < 0) break;
    }
    const Row row({.gap = between});
    if (isolated) isolated_layers(frame);
    for (std::size_t i = 0; i < std::size(items); ++i) {
        const StatusItem& item = items[i];
        const bool has_room = i >= first;
        if ((has_room || stays(item)) && is_shown(item)) item.show(frame, item);
        // An item that stays without having room is drawn without its line, as the widths above
        // didn't include one for it.
        if (has_room && item.ends_group) line_between();
    }
    // Laid out last and with its width reserved, so the user can reach the menu even when the
    // items are hidden.
    customization(frame);
}

}  // namespace quv::ui
