#include <bit>

#include "app/app.h"
#include "app/drawings/selecting.h"
#include "app/input/command_line.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/picking.h"
#include "app/pointer/pointer.h"
#include "app/sheets/viewport_clip.h"
#include "base/text.h"
#include "model/geometry/geom.h"

// Carries out clicks on the canvas.
namespace quv::pointer {
namespace {

/// Opens the list of objects if several lie under the click. Returns false if there are fewer than
/// two.
bool cycle(App& app, P at, bool shift) {
    if (!app.aids->selection_cycling || !app.cursor->hovered) return false;
    const std::vector<PickRule> rules = wanted_object(app);
    std::vector<EntityIndex> candidates =
        picking::all_at({app.space(), app.aids->filter, app.cursor->blocks, at, rules});
    if (candidates.size() < 2) return false;
    Cursor& cursor = *app.cursor;
    cursor.cycling =
        SelectionCycling{std::move(candidates), *cursor.pointer, at, cursor.task, shift, {}};
    return true;
}

/// Selects a block reference after a double click, and tells the user how to edit its block. The
/// block editor does not open by itself, because it changes all references of the block.
void tell_of_editor(App& app, EntityIndex reference, std::string_view block) {
    app.space().selection.set({reference});
    if (block.starts_with('*')) return;  // the program has made this block
    app.say(message("Block \"{}\". Type BEDIT to change its definition.", block));
}

/// Returns the message for a click where the chosen snap mode finds no point. The mode stays
/// chosen, since the user doesn't want any other point.
std::string no_such_point(SnapModes chosen) {
    return message(
        "There is no \"{}\" point there. Click where its marker shows, or choose \"None\".",
        snap_label(static_cast<SnapKind>(std::countr_zero(chosen))));
}

}  // namespace

void choose_cycled(App& app, EntityIndex chosen) {
    const auto choice = std::exchange(app.cursor->cycling, {});
    if (!choice || choice->task != task(app)) return;
    if (choice->task == PointerTask::PickObject)
        return command_line::answer(app, PickedObject{chosen, choice->at});
    selecting::pick(app, {chosen}, choice->shift);
}

void click(App& app, bool shift) {
    follow(app);  // the pointer may have moved since the last frame
    const Cursor& cursor = *app.cursor;
    const auto at = in_drawing(app);
    if (!at) return;
    if (cursor.task == PointerTask::GivePoint) {
        if (cursor.point.missing) return app.say(Failure{no_such_point(*app.aids->snap_override)});
        app.cursor->clicked = at;
        command_line::answer(app, cursor.point.at);
        app.cursor->clicked.reset();
        return;
    }
    if (cycle(app, *at, shift)) return;
    if (cursor.task == PointerTask::PickObject) {
        if (!cursor.hovered) return app.say(Failure{"Nothing found there. Click on an object."});
        return command_line::answer(app, PickedObject{*cursor.hovered, *at});
    }
    if (cursor.hovered) selecting::pick(app, {*cursor.hovered}, shift);
}

bool drags_window(const App& app) {
    return app.active && app.active->command.prompt().goal == Goal::Window;
}

void set_down(App& app, P at) {
    if (in_drawing(app)) return click(app, false);
    if (task(app) == PointerTask::GivePoint) command_line::answer(app, at);
}

void end_window(App& app, P corner) {
    // If the user has typed the second corner while he dragged, the command no longer waits for it.
    if (drags_window(app)) set_down(app, corner);
}

void select_for_menu(App& app) {
    follow(app);  // the pointer may have moved since the last frame
    const auto index = app.cursor->hovered;
    Selection& selection = app.space().selection;
    if (!index || selection.contains(*index)) return;
    selection.set(with_groups(app.space().doc, {*index}, app.aids->filter));
}

bool select_in_window(App& app, P from, P to, bool shift) {
    const auto kind = to.x < from.x ? picking::Window::Crossing : picking::Window::Inside;
    const Space& space = app.space();
    BBox window = BBox::around(from, to);
    const std::optional<sheets::ViewportClip> clip = sheets::edited_clip(app.drawing());
    if (clip && kind == picking::Window::Crossing) window = window.common(clip->box);
    if (!window.valid()) return false;
    Picks picked = picking::in_window(space, app.aids->filter, window, kind);
    if (clip) std::erase_if(picked, [&](EntityIndex index) { return !clip->shows(space, index); });
    if (picked.empty()) return false;
    const bool is_all = !shift && window.contains(space.scene.extents());
    selecting::pick(app, std::move(picked), shift);
    if (is_all) app.space().selection.note_all();
    return true;
}

namespace {
constexpr std::string_view moving_a_grip = "GRIP";
}

bool take_grip(App& app) {
    if (!app.cursor->grip || app.active) return false;
    app.start(moving_a_grip, commands::grip_edit(app.space().doc, *app.cursor->grip));
    return true;
}

bool holds_grip(const App& app) { return app.active && app.active->name == moving_a_grip; }

bool grip_has_snapped(const App& app) {
    const CursorPoint& point = app.cursor->point;
    return holds_grip(app) && point.snapped_to_object() &&
           !geom::is_one_place(point.at, *app.active->command.prompt().base);
}

bool edit_object(App& app) {
    follow(app);  // the pointer may have moved since the last frame
    const auto at = in_drawing(app);
    const auto index = app.cursor->hovered;
    if (!at || !index) return false;
    edit_object(app, *index, *at);
    return true;
}

void edit_object(App& app, EntityIndex index, P at) {
    const Entity& entity = *app.space().doc.entity(index);
    const Insert* insert = entity.as<Insert>();
    if (insert && !insert->arr) return tell_of_editor(app, index, insert->name);
    const Table* table = entity.table();
    const bool has_text =
        table ? table::cell_at(*table, at).has_value() : !!geom::editable_text(entity.geom);
    if (app.space().doc.is_locked(index)) {
        if (has_text) app.say(Failure{std::string(pick::unlocked.refusal)});
        return;
    }
    const std::string_view command = has_text             ? "TEXTEDIT"
                                     : entity.as<Pline>() ? "PEDIT"
                                     : entity.hatch()     ? "HATCHEDIT"
                                     : insert             ? "ARRAYEDIT"
                                                          : "";
    if (!command.empty()) app.start(command, {PickedObject{index, at}});
}

}  // namespace quv::pointer
