/*
 * Edits one polyline through a menu that repeats until the user leaves or the polyline is gone. A
 * picked line or arc must be turned into a polyline first, and the menu doesn't start if the user
 * declines. The object is kept by its index and not by a pointer, because the document can change
 * at each `co_await`. So the helpers look it up again after a wait, and test for a locked layer
 * before they change it.
 */
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/modify/join_paths.h"
#include "commands/modify/reverse.h"
#include "commands/picks.h"
#include "model/geometry/outline.h"
#include "model/stored_names.h"

namespace quv::commands {
namespace {

// Construction lines are stored as `Line` too, so they have to be excluded explicitly.
bool is_editable(const Document&, const Entity& entity) {
    return entity.as<Pline>() || (!entity.is_construction_line() && entity.as<Line>()) ||
           entity.as<Arc>();
}

void join_objects(const Answer& a, EntityIndex polyline, const Picks& objects) {
    // A closed polyline has no end to which an object could be joined.
    const bool open = !a.document().entity(polyline)->as<Pline>()->closed;
    const Joined joined = open ? join_onto(a, polyline, still_editable(a, objects)) : Joined{};
    // One source is the polyline itself, so 4 sources mean 3 added segments. The test for 0 keeps
    // the unsigned subtraction from wrapping round to a huge number.
    const std::size_t added = joined.sources == 0 ? 0 : joined.sources - 1;
    a.say(message("{} segment{} added to the polyline.", added, plural(added)));
}

void set_closed(EditContext& edit, EntityIndex index, const Pline& pline, bool closed) {
    if (pline.pts.size() < 2) return;
    // Opening only clears the flag. The points and bulges stay as they are.
    edit.set_geom(index, closed ? geom::closed(pline) : Pline{pline.pts, pline.bulges, false});
}

/// Returns the polyline that the command edits. Returns null if the polyline was erased while the
/// command waited for an answer.
const Pline* polyline_at(const Answer& a, EntityIndex index) {
    const Entity* entity = a.document().entity(index);
    return entity ? entity->as<Pline>() : nullptr;
}
/// Returns the polyline that the command edits. Returns null if the polyline was erased. If its
/// layer is locked now, refuses the answer and returns null.
const Pline* editable_polyline_at(const Answer& a, EntityIndex index) {
    return refuse_locked(a, index) ? nullptr : polyline_at(a, index);
}

Conversation join_more(EntityIndex index) {
    Prompt next = ask::objects("Select objects to join:").that_is({pick::open_path});
    Answer a = co_await next;
    // If the polyline is gone or locked by now, nothing is joined and control returns to the menu.
    if (editable_polyline_at(a, index)) join_objects(a, index, a.objects());
}

Conversation change_width(EntityIndex index) {
    Prompt next = ask::number("Specify constant width:").at_least(0).enter_ends();
    Answer a = co_await next;
    if (!editable_polyline_at(a, index)) co_return;
    Entity changed = *a.document().entity(index);
    // A missing width counts as 0, so entering 0 for a polyline without a width changes nothing.
    if (changed.props.number(stored::constant_width).value_or(0) == a.number()) co_return;
    changed.props.set_number(stored::constant_width, a.number());
    a.edit().replace_entity(index, std::move(changed));
}

// `vertices` is the number of vertices when the menu was answered. It only limits the prompt. The
// polyline may have fewer vertices after a wait, so `number` is compared with the current size
// both times.
Conversation move_vertex(EntityIndex index, std::size_t vertices) {
    Prompt next =
        ask::whole_number("Enter vertex number starting at 1:", 1, static_cast<double>(vertices))
            .enter_ends();
    Answer a = co_await next;
    // Kept in a variable of its own, because the second answer replaces `a`.
    const std::size_t number = a.count();
    const Pline* pline = polyline_at(a, index);
    if (!pline || number > pline->pts.size()) co_return;
    next = ask::point("Specify new vertex position:").from(pline->pts[number - 1]).enter_ends();
    a = co_await next;
    // The old pointer may be stale after the wait, so it is fetched again before its points are
    // read.
    pline = editable_polyline_at(a, index);
    if (!pline || number > pline->pts.size()) co_return;
    std::vector<P> points = pline->pts.copy();
    points[number - 1] = a.point();
    // The bulges are kept, so an arc next to the moved vertex keeps its angle but gets a new chord
    // and radius.
    a.edit().set_geom(index, Pline{points, pline->bulges, pline->closed});
}

/// Offers to turn a line or an arc into a polyline. Returns false if the user doesn't want that.
Talk<bool> convert(EntityIndex index) {
    Prompt next = ask::option("That is not a polyline. Turn it into one? <Y>", {"Yes", "No"})
                      .with_default("Yes");
    for (;;) {
        Answer a = co_await next;
        if (a.chose("No")) co_return false;
        if (refuse_locked(a, index)) continue;
        const Entity* entity = a.document().entity(index);
        const auto path = entity ? path::from_entity(*entity) : std::nullopt;
        if (const auto polyline = path ? path::to_polyline(*path) : std::nullopt) {
            a.edit().set_geom(index, *polyline);
            // The conversion is a step of its own, separate from the edits made in the menu
            // afterwards.
            a.edit().end_step();
            co_return true;
        }
        // Reached if the object is gone or has no polyline form. The same question is then asked
        // again.
        a.refuse();
    }
}

}  // namespace

Conversation polyline_edit(CommandStart) {
    constexpr PickRule editable{is_editable, "Pick a polyline, line or arc."};
    Prompt ask_object =
        ask::object("Select polyline:").that_is({pick::unlocked, editable}).enter_ends();
    Answer object = co_await ask_object;
    const EntityIndex index = object.object().index;
    bool is_polyline = object.entity().as<Pline>();
    if (!is_polyline) is_polyline = co_await convert(index);

    Prompt next = ask::option("Enter an option",
                              {"Close", "Open", "Join", "Reverse", "Width", "Edit", "eXit"})
                      .enter_ends();
    while (is_polyline) {
        Answer a = co_await next;
        const Pline* pline = polyline_at(a, index);
        // This comes before the test for a locked layer, so that the user can leave the menu even
        // if the layer is locked.
        if (!pline || a.chose("eXit")) co_return;
        if (refuse_locked(a, index)) continue;
        if (a.chose("Close") || a.chose("Open")) {
            set_closed(a.edit(), index, *pline, a.chose("Close"));
        } else if (a.chose("Reverse")) {
            if (const auto turned = reversed_geom(*pline)) a.edit().set_geom(index, *turned);
        } else if (a.chose("Join")) {
            co_await join_more(index);
        } else if (a.chose("Width")) {
            co_await change_width(index);
        } else {
            // The size is read before the wait, while `pline` is still valid.
            co_await move_vertex(index, pline->pts.size());
        }
        a.edit().end_step();
    }
}

}  // namespace quv::commands
