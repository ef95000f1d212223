#include <algorithm>

#include "base/json.h"
#include "base/text.h"
#include "commands/conversations.h"

// VIEW keeps what the canvas shows under a name.
namespace quv::commands {
namespace {

Json views_of(const Document& document) {
    const Json* stored = document.settings.find("namedViews");
    return stored && stored->is_object() ? *stored : Json::object();
}

/// Where a view belongs: to a sheet, by its place, to a block or to the model.
Json space_of(const Answer& a) {
    if (const auto block = a.here().edited_block) return std::string(*block);
    return a.here().layout ? Json(*a.here().layout) : Json();
}

Json view_now(const Answer& a) {
    const BBox& seen = a.here().visible;
    return Json::array({json_number(seen.min.x), json_number(seen.min.y), json_number(seen.max.x),
                        json_number(seen.max.y), space_of(a)});
}

/// "plan" finds "Plan".
std::string stored_name(const Json& views, const std::string& typed) {
    for (const auto& [name, view] : views.items()) {
        if (equal_ignoring_case(name, typed)) return name;
    }
    return typed;
}

/// The view exactly as it was, as far as the canvas has the same shape.
Result<RestoreView> restored(const Answer& a, const Json& view) {
    if (!view.is_array() || view.size() != 5) return Failure{"Unknown view."};
    if (view[4] != space_of(a)) return Failure{"Open the view's original drawing space first."};
    P corners[2];
    for (int i = 0; i < 2; ++i) {
        const auto x = json_as_number(&view[2 * i]), y = json_as_number(&view[2 * i + 1]);
        if (!x || !y) return Failure{"Invalid view."};
        corners[i] = {*x, *y};
    }
    const BBox wanted = BBox::around(corners[0], corners[1]), &seen = a.here().visible;
    const double larger = std::max(std::max(wanted.width(), 1e-6) / seen.width(),
                                   std::max(wanted.height(), 1e-6) / seen.height());
    return RestoreView{wanted.center(), a.here().scale / larger};
}

std::string names_in(const Json& views) {
    std::vector<std::string> names;
    for (const auto& [name, view] : views.items()) names.push_back(name);
    return quv::join(names, ", ");
}

}  // namespace

Conversation named_view(CommandStart) {
    Prompt next = ask::option("Named views", {"Save", "Restore", "Delete", "List"})
                      .offer("List")
                      .else_say("Choose Save, Restore, Delete or List.");
    Answer a = co_await next;
    if (a.chose("List")) {
        co_return a.say(message("Named views: {}", names_in(views_of(a.document()))));
    }
    const std::string action(a.option());
    next = ask::text("Enter view name:").enter_ends();
    for (;;) {
        a = co_await next;
        Json views = views_of(a.document());
        const std::string name = stored_name(views, a.text());
        if (action == "Save") {
            views[name] = view_now(a);
        } else if (!views.contains(name)) {
            a.refuse("Unknown view.");
            continue;
        } else if (action == "Delete") {
            views.erase(name);
        } else {
            const Result<RestoreView> view = restored(a, views[name]);
            if (view) co_return a.ask_app(*view);
            a.refuse(view.reason());
            continue;
        }
        co_return a.edit().set_setting("namedViews", std::move(views));
    }
}

}  // namespace quv::commands
