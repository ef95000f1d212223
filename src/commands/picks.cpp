#include "commands/picks.h"

#include "base/tasks.h"
#include "base/text.h"
#include "model/geometry/geom.h"

namespace quv::commands {

std::map<std::uint32_t, std::uint32_t> groups_for_copies(const Document& document,
                                                         const std::vector<std::uint32_t>& groups) {
    std::map<std::uint32_t, std::uint32_t> copies;
    for (const std::uint32_t group : groups) copies[group] = 0;
    copies.erase(0);  // in no group
    if (copies.empty()) return copies;
    const std::vector<std::uint32_t> free = document.free_group_ids(copies.size());
    auto next = free.begin();
    for (auto& [group, copy] : copies) copy = *next++;
    return copies;
}

void transform_objects(EditContext& edit, const Picks& picks, const Affine& by) {
    edit.change_entities(picks, [&](Entity& entity) { geom::transform_entity(entity, by); });
}

void move_all(std::vector<Entity>& objects, P way) {
    tasks::for_each_index(
        objects.size(),
        [&](std::size_t i) { geom::transform_entity(objects[i], Affine::move(way)); }, 256);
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
