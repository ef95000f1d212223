#include "ui/ribbon/context_tabs.h"

#include <algorithm>
#include <utility>

#include "app/app.h"
#include "app/drawings/selecting.h"
#include "ui/ribbon/ribbon.h"

namespace quv::ui {
namespace {

bool edits_block(const App& app) { return app.drawing().block.has_value(); }

bool makes_hatch(const App& app) { return app.active && app.active->command.hatch_options(); }

/// Very large selections are left alone: this is looked at in every frame.
template <GeomKind kind>
bool only_selected(const App& app) {
    constexpr std::size_t most = 5000;
    const Space& space = app.space();
    const auto is_such = [&](EntityIndex index) {
        const Entity* entity = space.doc.entity(index);
        return entity && entity->kind() == kind;
    };
    return !space.selection.empty() && space.selection.size() <= most &&
           std::ranges::all_of(space.selection.indices(), is_such);
}

void close_editor(Frame& frame) {
    if (large_button("erase", "Close editor", "Close this tab (Esc)"))
        frame.then([](App& app) { app.space().selection.clear(); });
}
constexpr PanelControls close_controls{64, close_editor};

struct ContextTab {
    bool (*is_called_for)(const App&);
    RibbonTab tab;
};
/// The first that is called for shows.
const std::vector<ContextTab>& context_tabs() {
    static const std::vector<ContextTab> tabs{
        {edits_block, block_editor_tab()},
        {makes_hatch, hatch_tab("Hatch Creation")},
        {only_selected<GeomKind::Hatch>, hatch_tab("Hatch Editor")},
        {only_selected<GeomKind::Text>, text_editor_tab()},
        {only_selected<GeomKind::Dim>, dimension_tab()},
    };
    return tabs;
}

}  // namespace

void select_again(Frame& frame) {
    App& app = frame.app;
    auto& kept = frame.ui.select_again;
    if (!kept || (app.active && app.active->name == kept->command)) return;
    const LastFrame::SelectAgain again = *std::exchange(kept, {});
    const Space& space = app.space();
    if (app.active || !space.selection.empty() || space.serial != again.space) return;
    const std::string others = selecting::select_shown(app, again.objects);
    if (!others.empty()) app.say(others);
}

RibbonPanel close_editor_panel() {
    return {.title = "Close", .icon = "erase", .controls = &close_controls, .gives_way = -1};
}

const RibbonTab* context_tab(const App& app) {
    const auto is_called_for = [&](const ContextTab& tab) { return tab.is_called_for(app); };
    const auto found = std::ranges::find_if(context_tabs(), is_called_for);
    return found == context_tabs().end() ? nullptr : &found->tab;
}

}  // namespace quv::ui
