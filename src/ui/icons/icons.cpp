/*
 * Finds icons by key in the tables of all families. `for_each` walks these tables and splits each
 * list of keys at spaces, so one icon can have several names. `find` uses it once to fill a map,
 * and `keys` uses it to list the names in table order.
 */
#include "ui/icons/icons.h"

#include <unordered_map>

#include "base/text.h"
#include "ui/icons/tables.h"

namespace quv::icons {
namespace {

constexpr const std::vector<Icon>& (*tables[])(){
    layer_icons, status_icons, drawing_icons, editing_icons,
    text_icons,  block_icons,  file_icons,    view_icons,
};

/// Calls `use` with each key and the shapes of its icon.
template <class Use>
void for_each(const Use& use) {
    for (const auto table : tables) {
        for (const Icon& icon : table()) {
            for (std::string_view key : split(icon.keys, ' ')) use(key, icon.shapes);
        }
    }
}

}  // namespace

const Shapes* find(std::string_view key) {
    // Built at the first call. The map holds pointers to the shapes, so the tables must stay alive
    // and unchanged.
    static const auto all = [] {
        std::unordered_map<std::string_view, const Shapes*> found;
        for_each([&](std::string_view each, const Shapes& shapes) { found[each] = &shapes; });
        return found;
    }();
    const auto found = all.find(key);
    return found == all.end() ? nullptr : found->second;
}

std::vector<std::string_view> keys() {
    std::vector<std::string_view> all;
    for_each([&](std::string_view key, const Shapes&) { all.push_back(key); });
    return all;
}

std::optional<std::string> svg_for_key(std::string_view key) {
    const Shapes* shapes = find(key);
    if (!shapes) return std::nullopt;
    return svg(*shapes);
}

}  // namespace quv::icons
