#include <algorithm>

#include "base/text.h"
#include "commands/conversations.h"
#include "model/named_views.h"

// VIEW stores the visible part of the drawing under a name, and shows it again later.
namespace quv::commands {
namespace {

/// Returns where the current view belongs. This is the index of a layout for its sheet, the name of
/// the block that is being edited, or null for the model.
Json space_of(const Answer& a) {
    if (const auto block = a.here().edited_block) return std::string(*block);
    return a.here().layout ? Json(*a.here().layout) : Json();
}

/// Returns a view that shows the whole area of a stored view. If the canvas has another shape than
/// before, the returned view shows a larger area.
Result<RestoreView> restored(const Answer& a, const NamedView& view) {
    if (view.space != space_of(a)) return Failure{"Open the view's original drawing space first."};
    if (!finite(view.corner) || !finite(view.opposite)) return Failure{"Invalid view."};
    const BBox wanted = BBox::around(view.corner, view.opposite), &seen = a.here().visible;
    const double larger = std::max(std::max(wanted.width(), 1e-6) / seen.width(),
                                   std::max(wanted.height(), 1e-6) / seen.height());
    return RestoreView{wanted.center(), a.here().scale / larger};
}

}  // namespace

Conversation named_view(CommandStart) {
    Prompt next = ask::option("Named views", {"Save", "Restore", "Delete", "List"})
                      .with_default("List")
                      .else_say("Choose Save, Restore, Delete or List.");
    Answer a = co_await next;
    if (a.chose("List")) {
        const std::vector<std::string> names = named_views::names(a.document().settings);
        co_return a.say(message("Named views: {}", quv::join(names, ", ")));
    }
    const std::string action(a.option());
    next = ask::text("Enter view name:").enter_ends();
    for (;;) {
        a = co_await next;
        const std::string name = named_views::written_name(a.document().settings, a.text());
        if (action == "Save") {
            const BBox& seen = a.here().visible;
            co_return named_views::put(a.edit(), name, {seen.min, seen.max, space_of(a)});
        }
        if (action == "Delete" && named_views::erase(a.edit(), name)) co_return;
        const auto view = named_views::find(a.document().settings, name);
        if (!view) {
            a.refuse("Unknown view.");
            continue;
        }
        const Result<RestoreView> seen = restored(a, *view);
        if (seen) co_return a.ask_app(*seen);
        a.refuse(seen.reason());
    }
}

}  // namespace quv::commands
