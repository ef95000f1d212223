#include "commands/picks.h"

#include "base/text.h"
#include "model/geometry/geom.h"

namespace quv::commands {

Picks editable_picks(const Answer& a) {
    const auto* picks = std::get_if<Picks>(&a.input());
    return picks ? a.document().unlocked_only(*picks) : Picks{};
}

bool take_picks(const Answer& a, Picks& picks) {
    if (!std::holds_alternative<Picks>(a.input())) {
        a.refuse();
        return true;
    }
    picks = editable_picks(a);
    return !picks.empty();
}

void transform_objects(EditContext& edit, const Picks& picks, const Affine& by) {
    edit.change_entities(picks, [&](Entity& entity) { geom::transform_entity(entity, by); });
}

void select_matching(const Answer& a, const std::function<bool(const Entity&)>& accept) {
    Picks found = a.document().indices_matching(
        [&](const Entity& entity) { return a.document().is_visible(entity) && accept(entity); });
    a.say(count_message(found.size(), "selected"));
    a.ask_app(SetSelection{std::move(found)});
}

std::string count_message(std::size_t count, std::string_view done) {
    return message("{} object{} {}.", count, plural(count), done);
}

}  // namespace quv::commands
