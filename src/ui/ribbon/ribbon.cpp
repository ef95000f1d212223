#include "ui/ribbon/ribbon.h"

#include <algorithm>
#include <array>
#include <cmath>
#include <cstdint>
#include <functional>
#include <numeric>
#include <ranges>
#include <span>
#include <vector>

#include "app/interface/interface_options.h"
#include "app/interface/start_page.h"
#include "base/text.h"
#include "ui/ribbon/context_tabs.h"
#include "ui/ribbon/panels.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/tabs.h"
#include "ui/toolkit/windows.h"

// The ribbon: tabs with panels of tools, above the drawing. Panels become smaller if the window is
// too narrow for all of them.
namespace quv::ui {
namespace {

constexpr float tabs_height = 26, margin = 4, body_height = ToolLook::large_height;
constexpr float title_height = 18, panel_height = body_height + title_height;
constexpr std::size_t most_in_column = 3;

struct Mode {
    float height;  // height of the panels
    float button_height;
    std::string_view next;  // label of the button that switches the ribbon to the next mode
};
constexpr std::array<Mode, 4> modes{
    {{panel_height + 2 * margin, panel_height, "Minimize to Panel Buttons"},
     {56 + 2 * margin, 56, "Minimize to Panel Titles"},
     {24 + margin, 24, "Minimize to Tabs"},
     {0, 0, "Show Full Ribbon"}}};
const Mode& mode_of(RibbonMode mode) { return modes[static_cast<std::size_t>(mode)]; }

enum class Form : std::uint8_t { Full, Compact, Button };

// --- a tool ------------------------------------------------------------------------

/// Returns the tool that a button starts now: the variant that was chosen last, or else `tool`
/// itself.
const Tool& shown_for(const InterfaceState& interface, const Tool& tool) {
    const auto chosen = interface.tool_variants.find(tool.command);
    return chosen == interface.tool_variants.end() ? tool : *chosen->second;
}

ToolLook look_of(const Tool& tool, const Tool& shown, ToolLook::Shape shape) {
    const bool has_variants = !tools::variants(tool.command).empty();
    return {
        .shape = shape, .icon = shown.icon, .more = has_variants ? tool.label : std::string_view()};
}

/// Returns the width of a tool's button. The width is the same for all variants of the tool, so the
/// neighbouring buttons don't move when the user chooses another variant.
float width_of(const Tool& tool, ToolLook::Shape shape) {
    return ToolButton::width(tool.label, look_of(tool, tool, shape));
}

// --- the tools of a panel, in columns of three -------------------------------------

/// Arranges small buttons in columns. Calls `use` for each column, with its tools and the width of
/// the widest button.
template <class Use>
void for_each_column(const Tools& tools, ToolLook::Shape shape, const Use& use) {
    for (std::size_t i = 0; i < tools.size(); i += most_in_column) {
        const std::size_t end = std::min(i + most_in_column, tools.size());
        const std::span<const Tool* const> column(tools.begin() + i, tools.begin() + end);
        float width = 0;
        for (const Tool* tool : column) width = std::max(width, width_of(*tool, shape));
        use(column, width);
    }
}

float width_of(const PanelTools& tools, const PanelControls* controls) {
    float width = controls ? controls->width + margin : 0;
    const auto add = [&](const auto&, float column) { width += column + 1; };
    for (const Tool* tool : tools.large) add(tool, width_of(*tool, ToolLook::Large));
    for_each_column(tools.lines, ToolLook::Line, add);
    for_each_column(tools.icons, ToolLook::Icon, add);
    return width;
}

void tools_in_columns(Frame& frame, const PanelTools& tools, const PanelControls* controls) {
    const Row row({.height = body_height, .gap = 1});
    spring();
    for (const Tool* shown : tools.large) tool(frame, *shown, ToolLook::Large);
    const auto columns = [&](const Tools& tools, ToolLook::Shape shape) {
        for_each_column(tools, shape, [&](const auto& column, float width) {
            const Column region({.width = width, .gap = 1});
            for (const Tool* shown : column) tool(frame, *shown, shape, width);
        });
    };
    columns(tools.lines, ToolLook::Line);
    columns(tools.icons, ToolLook::Icon);
    if (controls) {
        gap(margin);
        const Column region({.width = controls->width, .gap = 1});
        controls->lay_out(frame);
    }
    spring();
}

// --- panels --------------------------------------------------------------------------

ToolLook button_look(const RibbonPanel& panel, RibbonMode mode) {
    const bool only_title = mode == RibbonMode::Titles;
    return {.shape = only_title ? ToolLook::Line : ToolLook::Large,
            .icon = only_title ? std::string_view() : panel.icon,
            .only_opens = true,
            .height = mode_of(mode).button_height};
}

const PanelControls* controls_of(const RibbonPanel& panel, Form form) {
    const bool is_compact = form == Form::Compact && panel.controls && panel.controls->compact;
    return is_compact ? panel.controls->compact : panel.controls;
}
bool has_compact_form(const RibbonPanel& panel) {
    return !panel.compact.empty() || controls_of(panel, Form::Compact) != panel.controls;
}

float width_of(const RibbonPanel& panel, Form form) {
    if (form == Form::Button)
        return ToolButton::width(panel.title, button_look(panel, RibbonMode::Full));
    const PanelTools& tools = form == Form::Full ? panel.full : panel.compact;
    const float title = std::ceil(text_extent(panel.title, TextSize::Label).width) + 28;
    return std::max(width_of(tools, controls_of(panel, form)), title);
}

/// Shows the title of a panel below it. If the panel has a list of all its tools, the title opens
/// this list as a menu.
void title(Frame& frame, const RibbonPanel& panel) {
    if (panel.all.empty()) {
        const Row row({.height = title_height});
        spring();
        text(panel.title, {.size = TextSize::Label, .color = theme::muted});
        return spring();
    }
    const bool opens = button(panel.title, {.style = ButtonLook::Flat,
                                            .fills = true,
                                            .height = title_height,
                                            .size = TextSize::Label,
                                            .color = theme::muted,
                                            .shown = message("{} ▾", panel.title)});
    const Menu list(panel.title, opens, Menu::At::Widget, 230, 420);
    if (!list) return;
    for (const Tool* tool : panel.all) {
        if (menu_row(tool->label,
                     {.shortcut = tool->shortcut, .enabled = tool->enabled, .icon = tool->icon}))
            frame.start(tool->command);
        if (is_hovered()) tooltip(message("{}: {}", tool->command, tool->tooltip));
    }
}

void panel_in_form(Frame& frame, const RibbonPanel& panel, Form form) {
    if (form == Form::Button) {
        if (const ToolButton button(panel.title, button_look(panel, frame.app.interface->ribbon));
            button)
            panel_in_form(frame, panel, Form::Full);
        return;
    }
    const Column column({.width = width_of(panel, form), .gap = 0});
    gap(margin);
    tools_in_columns(frame, form == Form::Full ? panel.full : panel.compact,
                     controls_of(panel, form));
    title(frame, panel);
}

/// The form of each panel in a tab (full, compact or a button), and the width that all panels need
/// together.
struct PanelForms {
    const std::vector<RibbonPanel>& panels;
    std::vector<Form> forms;
    std::vector<float> widths;
    float needed = 0;

    explicit PanelForms(const std::vector<RibbonPanel>& panels)
        : panels(panels), forms(panels.size(), Form::Full) {
        for (const RibbonPanel& panel : panels) {
            widths.push_back(width_of(panel, Form::Full));
            needed += widths.back() + separator_width;
        }
    }
    /// Gives a panel another form. Refuses a larger form that doesn't fit into the ribbon, and a
    /// smaller one that saves no width. Returns whether the form has changed.
    bool change(std::size_t i, Form form, float room) {
        if (form == Form::Compact && !has_compact_form(panels[i])) return false;
        const float width = width_of(panels[i], form);
        const bool grows = form < forms[i];
        if (grows ? needed + width - widths[i] > room : width >= widths[i]) return false;
        needed += width - widths[i];
        widths[i] = width;
        forms[i] = form;
        return true;
    }
};

/// Returns the panels of a tab in the order in which they shrink when the window is narrow.
std::vector<std::size_t> shrink_order(const std::vector<RibbonPanel>& panels) {
    std::vector<std::size_t> order(panels.size());
    std::iota(order.rbegin(), order.rend(), std::size_t(0));
    std::ranges::stable_sort(order, std::greater(),
                             [&](std::size_t i) { return panels[i].shrink_priority; });
    return order;
}

/// Returns the form of each panel in a ribbon that is `room` screen points wide:
///
/// 1. One panel after the other becomes compact, until all panels fit.
/// 2. If they still don't fit, one panel after the other becomes a button.
/// 3. If some width is left now, as many buttons as possible become panels again.
/// 4. If some width is still left, compact panels get their full form.
std::vector<Form> forms_within(const RibbonTab& tab, float room) {
    PanelForms panel_forms(tab.panels);
    const std::vector<std::size_t> order = shrink_order(tab.panels);
    for (const Form form : {Form::Compact, Form::Button}) {
        for (const std::size_t i : order) {
            if (panel_forms.needed > room) panel_forms.change(i, form, room);
        }
    }
    for (const std::size_t i : std::views::reverse(order)) {
        if (panel_forms.forms[i] != Form::Button) continue;
        if (!panel_forms.change(i, Form::Compact, room)) panel_forms.change(i, Form::Full, room);
    }
    for (std::size_t i = 0; i < tab.panels.size(); ++i) {
        if (panel_forms.forms[i] == Form::Compact) panel_forms.change(i, Form::Full, room);
    }
    return panel_forms.forms;
}

void panels(Frame& frame, const RibbonTab& tab, RibbonMode mode) {
    const Panel panel("ribbon", frame.take_top(mode_of(mode).height), {theme::panel, {margin, 0}});
    const Scope own(tab.name);
    // On a tab for selected objects, the fields begin anew when the selection changes. Otherwise, a
    // half-typed value could be applied to the newly selected objects.
    const bool for_selection = frame.ui.context.chosen;
    const Scope objects(for_selection ? frame.app.space().selection.version() : 0);
    const Row strip({.height = mode_of(mode).height, .gap = 0});
    const float room = frame.free.width() - 2 * margin;
    const auto forms = mode == RibbonMode::Full
                           ? forms_within(tab, room)
                           : std::vector<Form>(tab.panels.size(), Form::Button);
    const Disabled on_start_page(frame.app.start_page->open, "Open a drawing first");
    for (std::size_t i = 0; i < forms.size(); ++i) {
        const Scope scope(tab.panels[i].title);
        panel_in_form(frame, tab.panels[i], forms[i]);
        if (mode != RibbonMode::Titles) separator();
    }
}

// --- tabs ----------------------------------------------------------------------------

/// Opens the context tab when the current work begins to need one. When it is no longer needed,
/// returns to the tab that was open before.
void follow_context(Frame& frame) {
    InterfaceMemory::ContextTab& context = frame.ui.context;
    const RibbonTab* now = context_tab(frame.app);
    if (now == context.tab) return;
    if (!context.tab) context.before = frame.app.interface->ribbon_tab;
    if (!now && context.chosen) frame.app.interface->ribbon_tab = context.before;
    context.tab = now;
    context.chosen = now != nullptr;
}

void context_tab_button(Frame& frame, RibbonMode& mode) {
    InterfaceMemory::ContextTab& context = frame.ui.context;
    if (!context.tab) return;
    const bool current = context.chosen && mode != RibbonMode::Tabs;
    if (!tab(context.tab->name, {.current = current, .passing = true}).chosen) return;
    context.chosen = true;
    mode = RibbonMode::Full;
}

void tab_row(Frame& frame) {
    RibbonMode& mode = frame.app.interface->ribbon;
    bool& in_context = frame.ui.context.chosen;
    const Panel panel("ribbon-tabs", frame.take_top(tabs_height), {theme::strip, {8, 0}});
    const Row row({.height = tabs_height, .gap = 4});
    {
        const TabStrip strip("ribbon-tabs", tabs_height, TabStrip::AsTabsNeed);
        for (std::size_t i = 0; i < ribbon_tabs().size(); ++i) {
            const bool current =
                i == frame.app.interface->ribbon_tab && !in_context && mode != RibbonMode::Tabs;
            if (!tab(ribbon_tabs()[i].name, {.current = current, .joins = true}).chosen) continue;
            frame.app.interface->ribbon_tab = i;
            in_context = false;
            if (mode == RibbonMode::Tabs) mode = RibbonMode::Full;
        }
        context_tab_button(frame, mode);
    }
    const bool is_last = mode == RibbonMode::Tabs;
    if (icon_button("", mode_of(mode).next,
                    {.height = 22, .color = theme::muted, .shown = is_last ? "▾" : "▴"}))
        mode = static_cast<RibbonMode>((static_cast<std::size_t>(mode) + 1) % modes.size());
}

bool explained_button(std::string_view label, const ToolLook& look, std::string_view explained) {
    const ToolButton button(label, look);
    if (button.hovered()) tooltip(explained);
    return button.pressed();
}

}  // namespace

void tool(Frame& frame, const Tool& tool, ToolLook::Shape shape, float width) {
    const Tool& shown = shown_for(*frame.app.interface, tool);
    const Disabled disabled(!tool.enabled, tool.tooltip);
    ToolLook look = look_of(tool, shown, shape);
    look.width = width > 0 ? width : width_of(tool, shape);
    const ToolButton button(shown.label, look);
    if (button.hovered()) tooltip(shown.explained());
    if (button.pressed()) frame.start(shown.command);
    if (!button) return;
    const std::vector<Tool>& variants = tools::variants(tool.command);
    for (const Tool& variant : variants) {
        const bool is_shown = variant.command == shown.command;
        if (!menu_row(variant.label, {.highlighted = is_shown, .icon = variant.icon})) continue;
        frame.start(variant.command);
        // The first variant is the tool in its usual form, but may have another label in the menu,
        // such as "Center, Radius" for the tool "Circle". If the user chooses this variant, the
        // button is labelled "Circle" again.
        frame.app.interface->tool_variants[tool.command] =
            &variant == &variants.front() ? &tool : &variant;
    }
}

bool large_button(std::string_view icon, std::string_view label, std::string_view explained,
                  std::optional<bool> on) {
    return explained_button(label, {.shape = ToolLook::Large, .icon = icon, .on = on}, explained);
}
bool line_button(std::string_view icon, std::string_view label, std::string_view explained,
                 std::optional<bool> on) {
    return explained_button(label, {.shape = ToolLook::Line, .icon = icon, .on = on}, explained);
}

void ribbon(Frame& frame) {
    const RibbonMode mode = frame.app.interface->ribbon;
    follow_context(frame);
    tab_row(frame);
    const InterfaceMemory::ContextTab& context = frame.ui.context;
    const RibbonTab& shown =
        context.chosen ? *context.tab : ribbon_tabs()[frame.app.interface->ribbon_tab];
    if (mode != RibbonMode::Tabs) panels(frame, shown, mode);
}

}  // namespace quv::ui
