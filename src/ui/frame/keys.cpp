#include <algorithm>

#include "app/dialogs/calculator.h"
#include "app/dialogs/tool_search.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "app/input/command_line.h"
#include "app/input/shortcuts.h"
#include "app/interface/interface_options.h"
#include "app/interface/palettes.h"
#include "app/interface/start_page.h"
#include "app/layers/layer_manager.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/pointer.h"
#include "base/text.h"
#include "commands/view/isoplane.h"
#include "model/settings.h"
#include "ui/canvas/canvas.h"
#include "ui/command_line/command_line.h"
#include "ui/dialogs/dialogs.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/menus.h"
#include "ui/toolkit/toolkit.h"

// Decides what each key does.
//
// The same key can have several meanings. Delete, for example, removes a character of a text field,
// removes a character of the command line, or erases the selected objects. The GUI toolkit only
// knows the first meaning. So `handle_keys` looks at the events of each frame before the toolkit
// does. It removes the events that it handles, and the toolkit gets the remaining ones.
//
// `handle_keys` goes through these steps. The first step that has a use for a key removes it:
//
// 1. Escape closes the calculator, an open text field outside of dialogs, or an open menu.
// 2. An open menu or dialog uses keys such as Tab, the arrows and Enter (`take_widget_keys`).
//    Escape closes a dialog. If a dialog is open, all other keys are left to its text fields, and
//    the steps below are skipped.
// 3. The start page knows a few shortcuts, such as Ctrl+O. It also uses the keys of step 2. While
//    it is open, the steps below are skipped.
// 4. A panel beside the drawing, such as the layer manager, uses the keys of step 2 as well, but
//    only after the user has moved the focus into the panel with Tab.
// 5. Shortcuts of the whole program follow, such as F3 or Ctrl+S (`handle_shortcut`). Some of them,
//    such as Delete, work only while the command line is empty and no text field is open.
// 6. The command line uses all remaining keys. If a text field is open, they are left to the field.
//
// Example: no menu or dialog is open, and the user presses Delete.
// - If a text field is open, no step uses the key. So the toolkit deletes a character in the field.
// - If the command line contains text, step 6 deletes a character of this text.
// - If the command line is empty, step 5 erases the selected objects.
namespace quv::ui {
namespace {

using namespace platform;

constexpr Modifiers ctrl{.ctrl = true};

template <drafting::Aid aid, drafting::Tell tell = drafting::Tell::State>
void turn(Frame& frame) {
    drafting::toggle(frame.app, aid, tell);
}

void next_isoplane(Frame& frame) {
    const std::string_view now = setting::text(frame.app.space().doc.settings, "isoplane");
    const std::string_view next = now == "left" ? "top" : now == "top" ? "right" : "left";
    std::string told;
    frame.app.edit("Isoplane", [&](EditContext& edit) {
        told = isoplane::choose(edit, next, isoplane::Undo::Nothing);
    });
    drafting::set(frame.app, &DraftingAids::isometric, true);
    frame.app.say(std::move(told));
}

void copy_selection(Frame& frame, std::string_view command) {
    if (!frame.app.space().selection.empty()) frame.app.start(command);
}

void next_tab(App& app, std::size_t steps) {
    tabs::show(app, (app.current + steps) % app.drawings.size());
}

/// Whether the user has clicked into a list of layers last. Delete is then probably meant for a
/// layer, not for the selected objects.
bool works_with_layers(const App& app) {
    const Palettes& palettes = *app.palettes;
    const bool lists_layers =
        palettes.open && palettes.kind == Palettes::Layers && !app.interface->clean_screen;
    return (app.layers->open && app.layers->clicked_last) ||
           (lists_layers && palettes.clicked_last);
}

/// Starts ERASE or CUTCLIP for the selected objects. But if the user works in a list of layers, or
/// in a panel beside the drawing, only shows a message: the key was probably not meant for the
/// objects. `done` is the verb in this message, such as "erased".
void take_away(Frame& frame, std::string_view command, std::string_view done) {
    App& app = frame.app;
    if (!works_with_layers(app) && !keys_are_in_panel()) return app.start(command);
    app.say(Failure{
        message("No object was {}. Click into the drawing first, or type {}.", done, command)});
}

void erase_selection(Frame& frame) {
    if (command_line::takes_names(frame.app) && !frame.app.space().selection.empty())
        take_away(frame, "ERASE", "erased");
}

void cut_selection(Frame& frame) {
    if (!frame.app.space().selection.empty()) take_away(frame, "CUTCLIP", "cut");
}

/// Cancels the selection window that the user is dragging, or the list that asks which of several
/// objects is meant. Returns whether there was such a window or list.
bool drop_selecting(Frame& frame) {
    if (std::exchange(frame.app.cursor->cycling, {})) return true;
    const auto dragged = std::exchange(frame.ui.canvas->press, {});
    return dragged && dragged->on == CanvasState::Press::On::Drawing;
}

void undo(Frame& frame) {
    if (!drop_selecting(frame)) steps::undo(frame.app);
}

/// The action of a shortcut that does more than start a command. `does` is the name of the shortcut
/// in the table of `app/input/shortcuts.cpp`.
struct Action {
    std::string_view does;
    void (*act)(Frame&);
};
constexpr Action actions[]{
    {"next drawing", [](Frame& f) { next_tab(f.app, 1); }},
    {"previous drawing", [](Frame& f) { next_tab(f.app, f.app.drawings.size() - 1); }},
    {"command history",
     [](Frame& f) {
         f.app.interface->log_shown = !f.app.interface->command_line || !f.app.interface->log_shown;
         f.app.interface->command_line = true;
     }},
    {"object snap", turn<&DraftingAids::object_snap>},
    {"ISODRAFT", next_isoplane},
    {"GRID", turn<&DraftingAids::grid, drafting::Tell::Nothing>},
    {"ortho", turn<&DraftingAids::ortho>},
    {"SNAP", turn<&DraftingAids::snap>},
    {"polar tracking", turn<&DraftingAids::polar>},
    {"tracking", turn<&DraftingAids::tracking>},
    {"dynamic input", turn<&DraftingAids::dynamic_input>},
    {"selection cycling", turn<&DraftingAids::selection_cycling>},
    {"tool search", [](Frame& f) { f.app.dialogs.open(ToolSearch()); }},
    {"command line",
     [](Frame& f) { f.app.interface->command_line = !f.app.interface->command_line; }},
    {"erase selection", erase_selection},
    {"UNDO", undo},
    {"REDO", [](Frame& f) { steps::redo(f.app); }},
    {"COPYCLIP", [](Frame& f) { copy_selection(f, "COPYCLIP"); }},
    {"COPYBASE", [](Frame& f) { copy_selection(f, "COPYBASE"); }},
    {"CUTCLIP", cut_selection},
};

void follow(Frame& frame, const Shortcut& shortcut) {
    const auto action = std::ranges::find(actions, shortcut.does, &Action::does);
    if (action == std::end(actions)) return frame.app.start(shortcut.does);
    action->act(frame);
}

/// Handles Escape while no menu, dialog or text field is open. Each press ends only one thing, the
/// first in this list that exists:
/// - a selection window, or the list that asks which of several objects is meant
/// - pan mode
/// - the running command
/// - the selection
/// - a panel beside the drawing that was opened since the last click
void escape(Frame& frame) {
    App& app = frame.app;
    if (drop_selecting(frame)) return;
    if (app.cursor->pan_mode) {
        app.cursor->pan_mode = false;
        return;
    }
    if (app.active) {
        app.cancel();
    } else if (!app.space().selection.empty()) {
        app.space().selection.clear();
    } else if (app.command_line->input.empty()) {
        frame.keys.escape = true;
    }
    app.command_line->clear();
}

bool handle_shortcut(Frame& frame, const KeyPress& press, bool in_field) {
    if (press.key == Key::Escape) {
        escape(frame);
        return true;
    }
    const bool empty_line = !in_field && frame.app.command_line->input.empty();
    const auto found = std::ranges::find_if(shortcuts::all(), [&](const Shortcut& row) {
        if (row.key != press.key || row.mods != press.mods) return false;
        return row.when == Shortcut::Always || (row.when == Shortcut::EmptyLine && empty_line);
    });
    if (found == shortcuts::all().end()) return false;
    follow(frame, *found);
    return true;
}

/// Whether to ignore a key that the user still holds after it has emptied the command line. For
/// example, a held Ctrl+Z undoes the typing in the command line, but must not go on to undo changes
/// of the drawing.
bool ignores_held_key(Frame& frame, const KeyPress& press, bool in_field) {
    const bool is_empty = frame.app.command_line->input.empty();
    if (!press.repeat) frame.ui.key_edits_line = !in_field && !is_empty;
    return press.repeat && is_empty && frame.ui.key_edits_line;
}

/// Handles an event as a shortcut or as input of the command line. Returns false for an event that
/// belongs to the open text field.
bool handle_event(Frame& frame, const Event& event, bool in_field) {
    if (ends_space_tap(event)) end_space_tap(frame);
    if (const auto* press = std::get_if<KeyPress>(&event)) {
        if (ignores_held_key(frame, *press, in_field)) return true;
        if (handle_shortcut(frame, *press, in_field)) return true;
        if (in_field || press->key == Key::None) return false;
        press_in_command_line(frame, *press);
        return true;
    }
    if (const auto* typed = std::get_if<Typed>(&event); typed && !in_field) {
        type_in_command_line(frame, *typed);
        return true;
    }
    const auto* release = std::get_if<KeyRelease>(&event);
    if (release && release->key == Key::Space) let_go_of_space(frame);
    return false;
}

bool types_blank(const Event& event) {
    const auto* typed = std::get_if<Typed>(&event);
    return typed && typed->text == " ";
}

bool types_letter(const Event& event) {
    return std::holds_alternative<Typed>(event) && !types_blank(event);
}

/// Takes all typed characters out of the events of this frame, and returns them. With these
/// characters, the user looks for a row of the open list. Also removes the keys that edit text.
std::string take_letters(Frame& frame) {
    std::string letters;
    std::erase_if(frame.events, [&](const Event& event) {
        const auto* typed = std::get_if<Typed>(&event);
        if (typed) letters += typed->text;
        const auto* press = std::get_if<KeyPress>(&event);
        return typed || (press && !press->mods.ctrl && !press->mods.alt &&
                         (press->key < Key::F1 || press->key > Key::F12));
    });
    return letters;
}

/// Returns the pressed keys that control a menu or dialog, such as Tab, the arrows and Enter.
/// Removes them from the events of this frame.
WidgetKeys take_widget_keys(Frame& frame) {
    const bool in_list = list_is_open() && !frame.toolkit.field_has_focus();
    const bool presses = in_list || a_dialog_is_open(frame.app) || key_focus_is_shown();
    WidgetKeys keys;
    keys.tab = frame.take_key(Key::Tab) - frame.take_key(Key::Tab, {.shift = true});
    const bool in_menu = menu_is_open(), in_field = frame.toolkit.field_has_focus();
    const bool leads = std::ranges::any_of(
        frame.events, [](const Event& event) { return for_field(event) == ForField::Leads; });
    if (!in_field || leads) {
        constexpr int page = 10;
        keys.down = frame.take_key(Key::Down) - frame.take_key(Key::Up) +
                    page * (frame.take_key(Key::PageDown) - frame.take_key(Key::PageUp));
    }
    if (!in_field) {
        constexpr int all = 1 << 20;
        keys.down += all * (frame.take_key(Key::End) - frame.take_key(Key::Home));
        if (in_menu) keys.right = frame.take_key(Key::Right) - frame.take_key(Key::Left);
    }
    if (!presses) return keys;
    keys.escape = frame.take_key(Key::Escape);
    if (in_field) {
        if (keys.escape) frame.toolkit.leave_field(true);
        return keys;
    }
    keys.enter = frame.take_key(Key::Enter) || frame.take_key(Key::Enter, ctrl);
    const bool types =
        in_list && (letters_go_on() || std::ranges::any_of(frame.events, types_letter));
    // In a dialog, Space presses a button only if the user can see which button has the focus.
    // Otherwise Space types a blank.
    const bool presses_blank = in_menu || !a_dialog_is_open(frame.app) || key_focus_is_shown() ||
                               keys.tab != 0 || keys.down != 0;
    keys.space = !types && presses_blank && frame.take_key(Key::Space);
    // Space also arrives as a typed blank. The command line would take this blank for Enter.
    if (keys.space) std::erase_if(frame.events, types_blank);
    if (in_list) keys.letters = take_letters(frame);
    return keys;
}

/// Moves the focus into a panel beside the drawing, such as the layer manager, if the user has
/// pressed Tab. This works only while the command line is empty and no command runs. Returns
/// whether the focus has moved.
bool enters_panel(const Frame& frame) {
    const App& app = frame.app;
    const auto is_tab = [](const Event& event) {
        const auto* press = std::get_if<KeyPress>(&event);
        return press && press->key == Key::Tab && !press->mods.ctrl;
    };
    return !app.active && app.command_line->input.empty() && !frame.toolkit.field_has_focus() &&
           std::ranges::any_of(frame.events, is_tab) && enter_key_panel();
}

/// Handles the keys while a panel beside the drawing has the focus. Usually, they work as in a
/// dialog. But if no field or list of the panel is open, typed text goes to the command line.
void take_panel_keys(Frame& frame) {
    const auto brings_letters = [](const Event& event) {
        const auto* press = std::get_if<KeyPress>(&event);
        if (press) return press->key == Key::V && press->mods.ctrl;
        return types_letter(event);
    };
    const bool types = !frame.toolkit.field_has_focus() && !list_is_open() &&
                       std::ranges::any_of(frame.events, brings_letters);
    if (frame.app.active || types) return leave_key_panel();
    frame.keys = take_widget_keys(frame);
}

/// Handles the keys of the start page, which has no drawing and no command line.
void take_start_page_keys(Frame& frame) {
    App& app = frame.app;
    if (frame.take_key(Key::Escape) || frame.take_key(Key::Tab, ctrl)) app.start_page->open = false;
    if (frame.take_key(Key::N, ctrl)) app.start("NEW");
    if (frame.take_key(Key::O, ctrl)) app.start("OPEN");
    // An open menu has already used its keys.
    if (!menu_is_open()) frame.keys = take_widget_keys(frame);
}

}  // namespace

bool goes_on_while_held(const App& app, const KeyPress& press) {
    const Key key = press.key;
    if (key == Key::Escape) return false;
    if (for_field(press) == ForField::Types) return true;
    if (press.mods.ctrl && (key == Key::Z || key == Key::Y)) return true;
    if (key == Key::Space) return asks_for_free_text(app);
    if (key == Key::Tab) return !press.mods.ctrl;
    // Delete repeats only while it deletes characters of the command line. If the command line is
    // empty, Delete erases the selected objects instead.
    if (key == Key::Delete) return !app.command_line->input.empty();
    return key == Key::Backspace || (key >= Key::Left && key <= Key::PageDown);
}

void handle_keys(Frame& frame) {
    const bool in_field = frame.toolkit.field_has_focus();
    bool& calculates = frame.app.calculator->open;
    if (calculates && !menu_is_open() && !a_dialog_is_open(frame.app) &&
        frame.take_key(Key::Escape)) {
        calculates = false;
        return frame.toolkit.leave_field(true);
    }
    // Outside of dialogs, Escape closes only the text field. The panel around the field stays open.
    if (in_field && !a_dialog_is_open(frame.app) && frame.take_key(Key::Escape))
        return frame.toolkit.leave_field(true);
    if (menu_is_open() && frame.take_key(Key::Escape)) return close_top_menu();
    if (menu_is_open() || a_dialog_is_open(frame.app)) frame.keys = take_widget_keys(frame);
    if (a_dialog_is_open(frame.app)) return;
    if (frame.app.start_page->open) return take_start_page_keys(frame);
    if (!menu_is_open() && (keys_are_in_panel() || enters_panel(frame))) take_panel_keys(frame);
    std::erase_if(frame.events, [&](const Event& event) {
        if (!handle_event(frame, event, in_field)) return false;
        // The key may have changed the objects that an open menu or list refers to.
        close_menus();
        frame.app.cursor->cycling.reset();
        return true;
    });
}

}  // namespace quv::ui
