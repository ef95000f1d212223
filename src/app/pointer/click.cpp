#include "app/app.h"
#include "app/pointer/picking.h"

// What a click on the canvas does.
namespace quv {

std::optional<EntityIndex> App::hover_pick(P at) {
    return picking::nearest({space(), filter, cursor.blocks, at});
}

bool App::cycle_candidates(P at, bool shift) {
    if (!aids.selection_cycling || !pointer) return false;
    std::vector<EntityIndex> candidates = picking::all_at({space(), filter, cursor.blocks, at});
    if (candidates.size() < 2) return false;
    cycling = SelectionCycling{std::move(candidates), *pointer, at, pointer_task(), shift, {}};
    return true;
}

void App::choose_cycled(EntityIndex chosen) {
    const auto choice = std::exchange(cycling, {});
    if (!choice || choice->task != pointer_task()) return;
    if (choice->task == PointerTask::PickObject)
        return command_input(PickedObject{chosen, choice->at});
    pick_with_groups({chosen}, choice->shift);
}

void App::click(bool shift) {
    // The pointer may have moved since the last frame.
    follow_pointer();
    const auto at = pointer_in_drawing();
    if (!at) return;
    if (cursor.task == PointerTask::GivePoint) {
        aids.locked_length.reset();
        return command_input(cursor.point.at);
    }
    if (cycle_candidates(*at, shift)) return;
    if (cursor.task == PointerTask::PickObject) {
        if (!cursor.hovered) return say("Nothing found there. Click on an object.");
        return command_input(PickedObject{*cursor.hovered, *at});
    }
    if (cursor.hovered) pick_with_groups({*cursor.hovered}, shift);
}

void App::select_in_window(P from, P to, bool shift) {
    const auto kind = to.x < from.x ? picking::Window::Crossing : picking::Window::Inside;
    Picks picked = picking::in_window(space(), filter, BBox::around(from, to), kind);
    if (!picked.empty()) pick_with_groups(std::move(picked), shift);
}

bool App::take_grip() {
    if (!cursor.grip || active) return false;
    begin_command("GRIP", commands::grip_edit(space().doc, *cursor.grip));
    return true;
}

void App::edit_at_pointer() {
    const auto at = pointer_in_drawing();
    const auto index = at ? hover_pick(*at) : std::nullopt;
    if (!index) return;
    const Entity& entity = *space().doc.entity(*index);
    const Insert* insert = entity.as<Insert>();
    const std::string_view command = entity.as<Text>()       ? "TEXTEDIT"
                                     : entity.as<Pline>()    ? "PEDIT"
                                     : entity.hatch()        ? "HATCHEDIT"
                                     : insert && insert->arr ? "ARRAYEDIT"
                                                             : "";
    if (!command.empty()) start_command_with_pick(command, {*index, *at});
}

}  // namespace quv
