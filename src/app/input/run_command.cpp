#include "app/app.h"
#include "base/text.h"
#include "commands/table.h"

namespace quv {

void App::run_command(std::string_view text) {
    std::string_view typed = trim(text);
    // The dash asks for the questions in the command line, which are all there is.
    if (equal_ignoring_case(typed, "-QSELECT")) typed.remove_prefix(1);
    const auto name = commands::resolve_name(typed);
    if (!name) {
        return say(message("Unknown command \"{}\". Press F1 or type HELP for the list.",
                           upper_case(typed)));
    }
    const commands::Row& row = *commands::find(*name);
    if (!row.flags.transparent) {
        cancel_command();
        say(message("Command: {}", row.name));
        last_command = row.name;
    }
    if (drawing().block && row.flags.refused_in_block_editor) {
        return say("Close the block editor first (BCLOSE).");
    }
    if (const auto* run = std::get_if<commands::RunInApp>(&row.start)) return (*run)(*this);
    const auto* start = std::get_if<commands::StartConversation>(&row.start);
    if (!start) return say(message("{} is not available yet.", row.name));

    if (row.flags.pastes) hear_system_clipboard();
    install(row.name, (*start)({row.name, space().doc, memory}));
    if (active->command.begins_at_once()) return command_input(Enter{});
    const bool asks_for_objects = active->command.prompt().takes.objects;
    if (!row.flags.keeps_selection) {
        Picks selected = space().selection.indices();
        set_selection({});
        if (asks_for_objects && !selected.empty()) return command_input(std::move(selected));
    }
    echo_prompt();
}

void App::install(std::string_view name, Conversation conversation) {
    ++begun_;
    drawing().open_record = {};
    drawing().open_record.label = name;
    recorder.inputs.clear();
    active.emplace(ActiveCommand{std::string(name), Command(std::move(conversation))});
}

void App::begin_command(std::string_view name, Conversation conversation) {
    cancel_command();
    install(name, std::move(conversation));
    if (active->command.begins_at_once()) return command_input(Enter{});
    echo_prompt();
}

namespace {

struct InterfaceAction {
    std::string_view name;
    void (*run)(App&);
};
/// Names that only menus, ribbon and shortcuts use.
constexpr InterfaceAction interface_actions[] = {
    {"CLOSE", [](App& app) { app.close_tab(app.current); }},
    {"EXIT", [](App& app) { app.request_close(); }},
    {"LAYOUT_NEW", [](App& app) { app.start_command("LAYOUT|New|"); }},
    {"ZOOM_E", [](App& app) { app.space().view.zoom_box(app.space().scene.extents()); }},
    {"ZOOM_I", [](App& app) { app.space().view.zoom_by(2); }},
    {"ZOOM_O", [](App& app) { app.space().view.zoom_by(0.5); }},
};

}  // namespace

void App::start_command(std::string_view action) {
    for (const InterfaceAction& known : interface_actions) {
        if (known.name == action) return known.run(*this);
    }
    const std::vector<std::string_view> macro = split(action, '|');
    const std::uint64_t before = begun_;
    run_command(macro.front());
    // The rest answers the command that the macro began. Without that command
    // the pieces would be taken for commands of their own.
    const std::uint64_t own = begun_;
    if (own == before) return;
    for (std::size_t i = 1; i < macro.size() && active && begun_ == own; ++i) {
        parse_typed_input(macro[i]);
    }
}

void App::start_command_with_pick(std::string_view name, PickedObject pick) {
    if (space().doc.is_locked(pick.index)) return;
    start_command(name);
    if (active && active->name == name && active->command.prompt().takes.object) {
        command_input(pick);
    }
}

}  // namespace quv
