#include "ui/ribbon/hatch_tab.h"

#include <algorithm>

#include "app/app.h"
#include "app/drawings/selecting.h"
#include "app/input/command_line.h"
#include "app/properties/hatch_looks.h"
#include "app/properties/properties.h"
#include "ui/ribbon/context_tabs.h"
#include "ui/ribbon/ribbon.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/layout.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/widgets.h"

// The ribbon tab for hatches. While a command makes a hatch, the buttons answer the prompts of this
// command. While hatches are selected, each button starts a command that changes them.
namespace quv::ui {
namespace {

struct HatchButton {
    std::string_view icon, label, explained;
    // The option of the hatching command that the button chooses. Empty if there is no such option.
    std::string_view option;
    std::string_view command;  // command that the button starts for a selected hatch
};
constexpr HatchButton pick_points{"boundary", "Pick Points",
                                  "Pick inside closed areas to hatch them", "", "HATCHADD"};
constexpr HatchButton other_boundaries[]{
    {"selall", "Select", "Pick closed objects to hatch", "Select", "HATCHADDSEL"},
    {"erase", "Remove", "Remove a boundary from the hatch", "Remove", "HATCHREMOVE"},
    {"boundary", "Recreate", "Draw a polyline around the hatch", "", "HATCHRECREATE"}};
constexpr HatchButton set_origin{"id", "Set Origin", "Pick where the pattern starts", "Origin",
                                 "HATCHORIGIN"};
constexpr HatchButton match{"matchprop", "Match Properties",
                            "Use the settings of a hatch already in the drawing", "Match",
                            "HATCHMATCH"};

/// Leads the command that makes a hatch back to its main prompt, which asks for points in closed
/// areas. If the command is asking something else, answers that prompt with Enter.
void go_back_to_points(Frame& frame) {
    const Prompt& prompt = frame.app.active->command.prompt();
    if (!prompt.takes.point || prompt.options.empty()) frame.answer(Enter{});
}

/// Selects the edited hatches again after a command, so that the ribbon tab for hatches stays open.
/// Does nothing if the command has selected other objects.
void keep_selected(App& app, const Picks& hatches) {
    if (!app.space().selection.empty()) return;
    const std::string others = selecting::select_shown(app, hatches);
    if (!others.empty()) app.say(others);
}

/// Carries out what a button stands for. If a command is making a hatch, the button's option
/// answers the prompt. Otherwise, the button's command starts for the selected hatch. If several
/// hatches are selected, the command asks for one of them.
void press(Frame& frame, const HatchButton& button, bool is_new) {
    if (is_new) {
        go_back_to_points(frame);
        return frame.answer(Option{button.option});
    }
    const Space& space = frame.app.space();
    const Picks hatches = space.selection.indices();
    std::vector<CommandInput> answers;
    if (hatches.size() == 1) {
        answers.push_back(PickedObject{hatches.front(), space.view.center});
    } else {
        frame.after_layout([](App& app) { app.space().selection.clear(); });
    }
    frame.start(button.command, std::move(answers));
    frame.after_layout([hatches](App& app) {
        app.when_ended([hatches](App& app) { keep_selected(app, hatches); });
    });
}

void boundaries(Frame& frame) {
    App& app = frame.app;
    const auto looks = properties::hatch_looks(app);
    const HatchButton* pressed = nullptr;
    {
        const Row row({.gap = 1});
        if (large_button(pick_points.icon, pick_points.label, pick_points.explained))
            pressed = &pick_points;
        const Column others({.gap = 1});
        for (const HatchButton& each : other_boundaries) {
            const Disabled not_yet(looks->is_new && each.option.empty(), "Finish the hatch first");
            if (line_button(each.icon, each.label, each.explained)) pressed = &each;
        }
    }
    if (!pressed) return;
    if (looks->is_new && pressed == &pick_points) return go_back_to_points(frame);
    press(frame, *pressed, looks->is_new);
}

void origin(Frame& frame) {
    App& app = frame.app;
    const auto looks = properties::hatch_looks(app);
    if (looks->settings.htype != HatchType::Gradient) {
        if (large_button(set_origin.icon, set_origin.label, set_origin.explained))
            press(frame, set_origin, looks->is_new);
        return;
    }
    const bool centered = looks->settings.grad.centered;
    if (large_button("gradient", "Centered", "Center the gradient in the area", centered))
        properties::change_hatches(app, [&](HatchSettings& own) { own.grad.centered = !centered; });
}

void turn_annotative(App& app, const HatchLooks& looks, bool annotative) {
    if (!looks.is_new)
        return properties::make_annotative(app, app.space().selection.indices(), annotative);
    const double on_paper = paper_length_factor(app.space().doc);
    properties::change_hatches(app, [&](HatchSettings& own) {
        own.annotative = annotative;
        // Annotative hatches store their spacing in another unit. The spacing is converted, so that
        // its field shows the same number as before.
        own.spacing *= annotative ? on_paper : 1 / on_paper;
    });
}

void options(Frame& frame) {
    App& app = frame.app;
    const auto looks = properties::hatch_looks(app);
    {
        const Disabled never(true,
                             "Hatches here keep their own boundary and do not follow edits to the "
                             "objects around them yet.");
        line_button("join", "Associative", "");
    }
    const SelectionSummary& selected = properties::selected(app, properties::Among::Selected);
    const bool annotative =
        looks->is_new ? looks->settings.annotative : selected.annotative_ones == selected.selected;
    if (line_button("dimscale", "Annotative",
                    "Annotative: the pattern is sized on paper and shown at the annotation scale",
                    annotative))
        turn_annotative(app, *looks, !annotative);
    if (line_button(match.icon, match.label, match.explained)) press(frame, match, looks->is_new);
}

void close(Frame& frame) {
    App& app = frame.app;
    const auto looks = properties::hatch_looks(app);
    const bool is_new = looks->is_new;
    if (!large_button("hatch", is_new ? "Close Hatch Creation" : "Close Hatch Editor",
                      is_new ? "Finish the hatch (Enter)" : "Close this tab (Esc)"))
        return;
    if (is_new) return frame.answer(Enter{});
    frame.after_layout([](App& app) { app.space().selection.clear(); });
}

constexpr PanelControls boundary_controls{166, boundaries}, origin_controls{70, origin},
    option_controls{134, options}, close_controls{84, close};

}  // namespace

RibbonTab hatch_tab(std::string_view name) {
    return {
        .name = name,
        .panels = {
            {.title = "Boundaries",
             .icon = "boundary",
             .controls = &boundary_controls,
             .shrink_priority = 3},
            {.title = "Pattern", .icon = "hatch", .controls = &hatch_gallery, .shrink_priority = 2},
            {.title = "Properties",
             .icon = "matchprop",
             .controls = &hatch_look_fields,
             .shrink_priority = 1},
            {.title = "Origin", .icon = "id", .controls = &origin_controls, .shrink_priority = 4},
            {.title = "Options",
             .icon = "dimscale",
             .controls = &option_controls,
             .shrink_priority = 5},
            {.title = "Close", .icon = "hatch", .controls = &close_controls}}};
}

}  // namespace quv::ui
