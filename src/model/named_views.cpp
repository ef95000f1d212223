/*
 * Keeps the named views in one JSON object under a single setting, with a five-element array for
 * each name. Reading decodes entries from that object. put, erase and change_each copy it, alter
 * the copy and hand the whole object back to the edit, so untouched entries travel along as raw
 * JSON.
 */
#include "model/named_views.h"

#include <limits>

#include "base/letters.h"

namespace quv::named_views {
namespace {

constexpr std::string_view key = "namedViews";

Json stored(const Props& settings) {
    const Json* views = settings.find(key);
    return views && views->is_object() ? *views : Json::object();
}

std::optional<NamedView> read(const Json& view) {
    // A wrong shape makes the view unreadable, but a non-number in the first four places only
    // becomes NaN and the view still loads.
    if (!view.is_array() || view.size() != 5) return {};
    const auto number = [&](std::size_t i) {
        return json_as_number(&view[i]).value_or(std::numeric_limits<double>::quiet_NaN());
    };
    return NamedView{{number(0), number(1)}, {number(2), number(3)}, view[4]};
}

Json to_json(const NamedView& view) {
    return Json::array({json_number(view.corner.x), json_number(view.corner.y),
                        json_number(view.opposite.x), json_number(view.opposite.y), view.space});
}

}  // namespace

std::vector<std::string> names(const Props& settings) {
    std::vector<std::string> names;
    const Json views = stored(settings);
    for (const auto& [name, view] : views.items()) names.push_back(name);
    return names;
}

std::string written_name(const Props& settings, const std::string& typed) {
    return existing_spelling(names(settings), typed);
}

std::optional<NamedView> find(const Props& settings, std::string_view name) {
    const Json* view = json_member(settings.find(key), name);
    return view ? read(*view) : std::nullopt;
}

void put(EditContext& edit, const std::string& name, const NamedView& view) {
    Json views = stored(edit.document().settings);
    views[name] = to_json(view);
    edit.set_setting(key, std::move(views));
}

bool erase(EditContext& edit, const std::string& name) {
    Json views = stored(edit.document().settings);
    // An unknown name leaves the edit untouched, because nothing is stored before this check.
    if (views.erase(name) == 0) return false;
    edit.set_setting(key, std::move(views));
    return true;
}

void change_each(EditContext& edit, const std::function<bool(NamedView&)>& change) {
    const Json before = stored(edit.document().settings);
    if (before.empty()) return;
    Json views = Json::object();
    for (const auto& [name, written] : before.items()) {
        std::optional<NamedView> view = read(written);
        if (!view) {
            // An entry that can't be decoded is copied as written, and `change` never sees it.
            // Skipping it here would delete it, since `views` starts empty.
            views[name] = written;
        } else if (change(*view)) {
            views[name] = to_json(*view);
        }
    }
    edit.set_setting(key, std::move(views));
}

}  // namespace quv::named_views
