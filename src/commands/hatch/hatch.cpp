/*
 * Lets the user collect areas in an AreaDraft and writes the result to the drawing only on Enter.
 * Each prompt passes through `AreaDraft::over`, so the preview stays visible during side questions
 * too. In `hatch_areas` these side questions are nested conversations, which change the same draft
 * and then return to the loop. The draft lives in the outer conversation, so it outlasts the
 * prompts and nested conversations that refer to it.
 */
#include <algorithm>

#include "base/text.h"
#include "commands/conversations.h"
#include "commands/hatch/areas.h"
#include "commands/hatch/draft.h"
#include "commands/hatch/options.h"

// HATCH and GRADIENT fill the areas that the user picks. BOUNDARY draws polylines around such
// areas.
namespace quv::commands {
namespace {

// Adds the area around the clicked point to the draft, or refuses the click with the reason. The
// draft's own block cache serves all clicks of one command.
void pick_area(const Answer& a, AreaDraft& draft, hatch::AreaUse use, bool with_islands = true) {
    auto found = area_around(a, draft.blocks, a.point(), use);
    if (!found) return a.refuse(found.reason());
    // Relies on the outer boundary being the first loop. The other loops are islands, and without
    // them no island message follows below.
    if (!with_islands) found->loops.resize(1);
    // Must be read before the area is moved into the draft. Three loops are one outer boundary and
    // two islands.
    const std::size_t count = found->loops.size() - 1;
    if (!draft.add_picked(a, std::move(*found))) return a.refuse("That area is already included.");
    if (count > 0) a.say(message("Boundary found with {} island{}.", count, plural(count)));
}

// --- the questions behind the options of HATCH -----------------------------------------

Conversation match_hatch(AreaDraft& draft) {
    Prompt next =
        draft.over(ask::object("Select hatch object to match:").that_is({pick::hatch}).or_enter());
    Answer a = co_await next;
    if (a.enter()) co_return;
    // `looks_of` also brings the origin of the matched hatch, so the origin of the draft is saved
    // here and put back afterwards.
    const auto origin = draft.settings.origin;
    draft.settings = looks_of(a, a.object().index);
    draft.settings.origin = origin;
    a.say("Hatch properties matched.");
}

Conversation select_outlines(AreaDraft& draft) {
    Prompt next = draft.over(ask::objects("Select closed objects:").that_is({pick::closed}));
    Answer a = co_await next;
    if (a.enter()) co_return;
    auto outlines = closed_outlines(a);
    if (outlines.empty()) {
        a.say(Failure{"None of those are closed. Pick circles, closed polylines or ellipses."});
    } else {
        draft.add_selected(a, std::move(outlines));
    }
}

Conversation remove_area(AreaDraft& draft) {
    Prompt next = draft.over(ask_place_inside("Pick inside a boundary to remove it:"));
    Answer a = co_await next;
    if (a.enter()) co_return;
    if (!draft.drop_at(a, a.point())) co_return a.say(Failure{"No picked boundary there."});
    a.say("Boundary removed.");
}

Conversation move_origin(AreaDraft& draft) {
    Prompt next = draft.over(ask::point("Specify new hatch origin:").or_enter());
    Answer a = co_await next;
    if (!a.enter()) draft.settings.origin = a.point();
}

Conversation change_looks(Answer& chosen, AreaDraft& draft) {
    // The answers go straight into the settings of the draft, so the preview shows them at the
    // next prompt and the drawing is not touched. An option without a question gives null, and the
    // loop does not run.
    for (const HatchOption* option = hatch_option(chosen.option()); option;) {
        Prompt next = draft.over(option->question(draft.settings, chosen.document()));
        Answer a = co_await next;
        option = option->take(a, draft.settings);
    }
}

// --- picking until Enter ------------------------------------------------------------------

Prompt ask_area(AreaDraft& draft) {
    const bool gradient = draft.settings.htype == HatchType::Gradient;
    Prompt next = ask_place_inside({});
    next.options = gradient ? ask::Options{"Select", "Remove", "Undo",           "Name",
                                           "Color1", "Color2", "Gradient angle", "Type"}
                            : ask::Options{"Select", "Remove", "Undo",   "Pattern", "Scale",
                                           "Angle",  "Type",   "Origin", "Match"};
    // Names the options for all types of hatch, so that the user can also type one that the
    // shorter list above leaves out.
    next.unlisted = {"Pattern", "Scale",  "Angle",  "Spacing",        "Origin",
                     "Match",   "Color1", "Color2", "Gradient angle", "Name"};
    // The text is built when the prompt needs it, because the user can change the settings while
    // the prompt waits. The callback refers to the draft, which must outlive the prompt.
    next.text_now = [&draft] {
        const HatchSettings& settings = draft.settings;
        const std::string looks = settings.htype == HatchType::Solid     ? "solid"
                                  : settings.htype == HatchType::Pattern ? settings.pattern
                                  : settings.htype == HatchType::User
                                      ? "user lines"
                                      : "gradient " + settings.grad.name;
        return message("Hatch: {}. Pick internal point{} or", looks,
                       draft.empty() ? "" : " (Enter to finish)");
    };
    return draft.over(std::move(next));
}

}  // namespace

Conversation hatch_areas(CommandStart start) {
    AreaDraft draft(
        AreaDraft::Makes::Hatch,
        HatchSettings::from_drawing_settings(start.document.settings, [](std::string_view name) {
            return hatch::find_pattern(name) != nullptr;
        }));
    HatchType& type = draft.settings.htype;
    // The name of the command decides between gradient and other hatches. If the drawing settings
    // say Gradient, HATCH starts with Pattern instead; Solid and User stay as they are.
    if (start.name == "GRADIENT") {
        type = HatchType::Gradient;
    } else if (type == HatchType::Gradient) {
        type = HatchType::Pattern;
    }
    for (;;) {
        Prompt next = ask_area(draft);
        Answer a = co_await next;
        if (a.enter()) {
            // `make` returns one hatch, or nothing if no area was picked. In the second case the
            // command ends without a message and does not save the settings.
            for (Entity& made : draft.make(a)) {
                draft.settings.save_to_drawing(a.edit());
                a.edit().add_entity(std::move(made));
                a.say("Hatch created.");
            }
            co_return;
        }
        if (a.is_point()) {
            pick_area(a, draft, hatch::AreaUse::Hatch);
        } else if (a.chose("Undo")) {
            draft.drop_last(a);
        } else if (a.chose("Select")) {
            co_await select_outlines(draft);
        } else if (a.chose("Remove")) {
            co_await remove_area(draft);
        } else if (a.chose("Origin")) {
            co_await move_origin(draft);
        } else if (a.chose("Match")) {
            co_await match_hatch(draft);
        } else {
            // The remaining options each have an entry in the table behind `hatch_option`. Origin
            // and Match have none, so they must be handled above.
            co_await change_looks(a, draft);
        }
    }
}

Conversation outline_areas(bool with_islands) {
    // The settings can stay at their defaults, because `objects` does not read them when it makes
    // polylines.
    AreaDraft draft(AreaDraft::Makes::Outlines, {});
    for (;;) {
        Prompt next = draft.over(ask_place_inside("Pick internal point or press Enter to finish:"));
        next.unlisted = {"Undo"};
        Answer a = co_await next;
        if (a.is_point()) {
            pick_area(a, draft, hatch::AreaUse::Outline, with_islands);
            continue;
        }
        if (a.chose("Undo")) {
            draft.drop_last(a);
            continue;
        }
        // Only Enter gets here, as points and Undo have continued the loop. With no picked area
        // the list is empty and the command ends silently.
        std::vector<Entity> made = draft.make(a);
        if (made.empty()) co_return;
        a.say(message("BOUNDARY created {} polyline{}.", made.size(), plural(made.size())));
        for (Entity& outline : made) a.edit().add_entity(std::move(outline));
        co_return;
    }
}

}  // namespace quv::commands
