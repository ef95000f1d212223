#include "commands/old_prompts.h"

#include "base/text.h"
#include "commands/conversations.h"
#include "commands/modify/join_paths.h"
#include "commands/modify/pick_checks.h"
#include "commands/modify/reverse.h"

namespace quv::commands {
namespace {

bool is_editable(const Document&, const Entity& entity) {
    return entity.as<Pline>() || (!entity.is_construction_line() && entity.as<Line>()) ||
           entity.as<Arc>();
}

void join_objects(const OldAnswer& a, EntityIndex polyline, const Picks& objects) {
    // A closed polyline has no end that anything could join.
    const bool open = !a.document().entity(polyline)->as<Pline>()->closed;
    const Joined joined =
        open ? join_onto(a.edit(), polyline, a.document().unlocked_only(objects)) : Joined{};
    const std::size_t added = joined.sources == 0 ? 0 : joined.sources - 1;
    a.say(message("{} segment{} added to the polyline.", added, plural(added)));
}

void set_closed(EditContext& edit, EntityIndex index, const Pline& pline, bool closed) {
    if (pline.pts.size() > 1) edit.set_geom(index, Pline{pline.pts, pline.bulges, closed});
}

/// The polyline while it still is one: it may be erased beside a running command.
const Pline* polyline_at(const OldAnswer& a, EntityIndex index) {
    const Entity* entity = a.document().entity(index);
    return entity ? entity->as<Pline>() : nullptr;
}

Conversation edit_polyline(EntityIndex index);

Conversation join_more(EntityIndex index) {
    Prompt next = old_ask::objects("Select objects to join:");
    for (;;) {
        OldAnswer a = co_await next;
        if (!polyline_at(a, index)) co_return;
        if (a.selection()) {
            join_objects(a, index, *a.selection());
            a.continue_with(edit_polyline(index));
            co_return;
        }
        a.refuse();
    }
}

Conversation change_width(EntityIndex index) {
    Prompt next = old_ask::number("Specify constant width:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter() || !polyline_at(a, index)) co_return;
        if (a.number() && *a.number() >= 0) {
            Entity changed = *a.document().entity(index);
            changed.props.set_number("constantWidth", *a.number());
            a.edit().replace_entity(index, std::move(changed));
            a.continue_with(edit_polyline(index));
            co_return;
        }
        a.refuse();
    }
}

Conversation move_vertex(EntityIndex index) {
    Prompt ask_number = old_ask::number("Enter vertex number starting at 1:");
    std::optional<std::size_t> vertex;
    while (!vertex) {
        OldAnswer a = co_await ask_number;
        const Pline* pline = polyline_at(a, index);
        if (a.enter() || !pline) co_return;
        const double number = a.number() ? *a.number() : 0;
        if (number >= 1 && number == std::floor(number) &&
            number <= static_cast<double>(pline->pts.size())) {
            vertex = static_cast<std::size_t>(number) - 1;
        } else {
            a.refuse();
        }
    }
    Prompt ask_place = old_ask::point("Specify new vertex position:");
    for (;;) {
        OldAnswer a = co_await ask_place;
        const Pline* pline = polyline_at(a, index);
        if (a.enter() || !pline || *vertex >= pline->pts.size()) co_return;
        if (const auto to = a.take_point()) {
            std::vector<P> points = pline->pts.copy();
            points[*vertex] = *to;
            a.edit().set_geom(index, Pline{points, pline->bulges, pline->closed});
            a.continue_with(edit_polyline(index));
            co_return;
        }
    }
}

Conversation edit_polyline(EntityIndex index) {
    struct Question {
        std::string_view option;
        Conversation (*ask)(EntityIndex);
    };
    constexpr Question questions[] = {
        {"Join", join_more}, {"Width", change_width}, {"Edit", move_vertex}};
    Prompt next = old_ask::keyword("Enter an option",
                                   {"Close", "Open", "Join", "Reverse", "Width", "Edit", "eXit"});
    for (;;) {
        OldAnswer a = co_await next;
        const Pline* pline = polyline_at(a, index);
        if (a.enter() || a.chose("eXit") || !pline) co_return;
        for (const Question& question : questions) {
            if (!a.chose(question.option)) continue;
            a.continue_with(question.ask(index));
            co_return;
        }
        if (a.chose("Close") || a.chose("Open")) {
            set_closed(a.edit(), index, *pline, a.chose("Close"));
        } else if (a.chose("Reverse")) {
            if (const auto turned = reversed_geom(*pline)) a.edit().set_geom(index, *turned);
        } else {
            a.refuse();
        }
    }
}

/// A line or an arc may become a polyline first.
Conversation convert(EntityIndex index) {
    Prompt next = old_ask::keyword("That is not a polyline. Turn it into one? <Y>", {"Yes", "No"});
    for (;;) {
        OldAnswer a = co_await next;
        if (a.chose("No")) co_return;
        const Entity* entity = a.document().entity(index);
        const auto path = entity ? path::from_entity(*entity) : std::nullopt;
        const auto polyline = path ? path::to_polyline(*path) : std::nullopt;
        if (polyline && (a.enter() || a.chose("Yes"))) {
            a.edit().set_geom(index, *polyline);
            a.continue_with(edit_polyline(index));
            co_return;
        }
        a.refuse();
    }
}

}  // namespace

Conversation polyline_edit(CommandStart) {
    constexpr PickRule editable{is_editable, "Pick a polyline, line or arc."};
    Prompt next = old_ask::object("Select polyline:");
    for (;;) {
        OldAnswer a = co_await next;
        if (a.enter()) co_return;
        if (!a.object()) {
            a.refuse();
            continue;
        }
        const EntityIndex index = a.object()->index;
        const auto object = picked_object(a.document(), index, {pick::unlocked, editable});
        if (object) {
            a.continue_with((*object)->as<Pline>() ? edit_polyline(index) : convert(index));
            co_return;
        }
        a.refuse(object.reason());
    }
}

}  // namespace quv::commands
