/*
 * Picks the ribbon tab that fits the current work. Each entry in a fixed list pairs a test on the
 * app with a finished tab, and `context_tab` returns the tab of the first entry whose test passes.
 */
#include "ui/ribbon/context_tabs.h"

#include <algorithm>

#include "app/app.h"
#include "ui/ribbon/ribbon.h"

namespace quv::ui {
namespace {

bool edits_block(App& app) { return app.drawing().block.has_value(); }

bool makes_hatch(App& app) { return app.active && app.active->command.hatch_options(); }

template <GeomKind kind>
bool selects(App& app) {
    // The size is tested first, so a larger selection skips the summary of its objects: 5000
    // objects can still call for a tab, 5001 cannot.
    constexpr std::size_t most_objects = 5000;
    return app.space().selection.size() <= most_objects &&
           properties::selected(app, properties::Among::Selected).only(kind);
}

void close_editor(Frame& frame) {
    if (large_button("erase", "Close editor", "Close this tab (Esc)"))
        frame.after_layout([](App& app) { app.space().selection.clear(); });
}
constexpr PanelControls close_controls{64, close_editor};

struct ContextTab {
    bool (*is_called_for)(App&);
    RibbonTab tab;
};
/// Returns all context tabs. The ribbon shows the first one whose `is_called_for` returns true.
const std::vector<ContextTab>& context_tabs() {
    // Built once, on the first call. Order decides between matches: a hatch selected inside a
    // block still gives the block editor tab.
    static const std::vector<ContextTab> tabs{
        {edits_block, block_editor_tab()},
        {makes_hatch, hatch_tab("Hatch Creation")},
        {selects<GeomKind::Hatch>, hatch_tab("Hatch Editor")},
        {selects<GeomKind::Text>, text_editor_tab()},
        {selects<GeomKind::Dim>, dimension_tab()},
    };
    return tabs;
}

}  // namespace

RibbonPanel close_editor_panel() {
    return {.title = "Close", .icon = "erase", .controls = &close_controls, .shrink_priority = -1};
}

const RibbonTab* context_tab(App& app) {
    const auto is_called_for = [&](const ContextTab& tab) { return tab.is_called_for(app); };
    const auto found = std::ranges::find_if(context_tabs(), is_called_for);
    // The pointer stays valid because the list is never changed.
    return found == context_tabs().end() ? nullptr : &found->tab;
}

}  // namespace quv::ui
