/*
 * Holds the questions about hatch settings in one table, which `hatch_option` searches by keyword.
 * A command shows the prompt from `question`, hands the answer to `take` and goes on with the
 * option that `take` returns. Null ends the chain, the same option repeats a question after a
 * refused answer, and another option asks for something that belongs to the first. The functions
 * change only the HatchSettings they are given; the command itself applies these to a draft or to
 * a hatch in the drawing.
 */
#include "commands/hatch/options.h"

#include <algorithm>
#include <cmath>

#include "base/letters.h"
#include "base/numbers.h"
#include "base/text.h"
#include "display/hatch/hatch.h"

namespace quv::commands {
namespace {

// Works for any list whose elements have a `name`, so patterns and gradients share it.
template <class List>
std::string names_of(const List& all) {
    std::vector<std::string> names;
    for (const auto& one : all) names.emplace_back(one.name);
    return join(names, ", ");
}

/// Returns a prompt for a number. Enter keeps the current value `value`.
Prompt number_like(std::string text, double value) {
    // The text still contains its {} here; `with_default` gets the value that belongs there.
    return ask::number(std::move(text)).with_default(value);
}

// --- kinds of hatches ------------------------------------------------------------

Prompt ask_type(const HatchSettings&, const Document&) {
    return ask::option("Enter hatch type", {"Solid", "Pattern", "User", "Gradient"}).or_enter();
}
const HatchOption* take_type(const Answer& a, HatchSettings& settings) {
    if (a.enter()) return nullptr;
    // The type is looked up by its name in lower case, so the option Solid becomes "solid".
    settings.htype = hatch_type_named(ascii_lower(a.option()));
    // User lines have no named pattern that sets their distance, so the spacing is asked next.
    return a.chose("User") ? hatch_option("Spacing") : nullptr;
}

Prompt ask_pattern(const HatchSettings& settings, const Document&) {
    return ask::word(message("Enter a pattern name or [?] <{}>:", settings.pattern)).or_enter();
}
const HatchOption* take_pattern(const Answer& a, HatchSettings& settings) {
    // Enter and a text of only spaces both keep the present pattern.
    const std::string_view typed = a.enter() ? std::string_view() : trim(a.text());
    if (typed.empty()) return nullptr;
    if (typed == "?") {
        a.say(names_of(hatch::patterns()));
        // Asks the same question again after the list. The option is found by keyword, because the
        // table is defined further down and cannot be named here.
        return hatch_option("Pattern");
    }
    const hatch::Pattern* found = hatch::find_pattern(typed);
    if (!found) {
        a.refuse(message("There is no pattern called {}. Type ? for the list.", upper_case(typed)));
        return hatch_option("Pattern");
    }
    const bool solid = found->name == "SOLID";
    settings.htype = solid ? HatchType::Solid : HatchType::Pattern;
    // SOLID is stored as a type and not as a pattern name. The previous pattern stays in the
    // settings, so it is there again if the user goes back to the type Pattern.
    if (!solid) settings.pattern = found->name;
    return nullptr;
}

// --- patterns ----------------------------------------------------------------------

Prompt ask_scale(const HatchSettings& settings, const Document&) {
    return number_like("Specify a scale for the pattern <{}>:", settings.scale).above(0);
}
const HatchOption* take_scale(const Answer& a, HatchSettings& settings) {
    // Needs no test for Enter, because the prompt has the current scale as its default. The same
    // holds for the two angles and the spacing.
    settings.scale = a.number();
    return nullptr;
}

Prompt ask_angle(const HatchSettings& settings, const Document&) {
    return number_like("Specify an angle for the pattern <{}>:", settings.angle);
}
const HatchOption* take_angle(const Answer& a, HatchSettings& settings) {
    settings.angle = a.number();
    return nullptr;
}

Prompt ask_whether_crossed(const HatchSettings&, const Document&) {
    return ask::option("Cross the lines?", {"Yes", "No"}).or_enter();
}
const HatchOption* take_whether_crossed(const Answer& a, HatchSettings& settings) {
    if (!a.enter()) settings.double_ = a.chose("Yes");
    return nullptr;
}
// Stands outside the table and has no keyword, so the user cannot choose it. It only follows a
// typed spacing.
constexpr HatchOption crossed{"", ask_whether_crossed, take_whether_crossed};

Prompt ask_spacing(const HatchSettings& settings, const Document& document) {
    Prompt next = ask::number("Specify the spacing between lines <{}>:").above(0);
    if (!settings.annotative) return std::move(next).with_default(settings.spacing);
    return std::move(next).with_default(settings.spacing, chosen_lengths(document, true));
}
const HatchOption* take_spacing(const Answer& a, HatchSettings& settings) {
    settings.spacing = a.number();
    // Enter keeps the spacing and also skips the question about crossed lines. A typed spacing,
    // even an equal one, leads to that question.
    return a.enter() ? nullptr : &crossed;
}

// --- gradients ---------------------------------------------------------------------

Prompt ask_gradient(const HatchSettings& settings, const Document&) {
    return ask::word(message("Enter gradient name ({}) <{}>:", names_of(hatch::gradients()),
                             settings.grad.name))
        .or_enter();
}
const HatchOption* take_gradient(const Answer& a, HatchSettings& settings) {
    if (a.enter()) return nullptr;
    // The name is looked up and stored in upper case and without spaces around it, so " linear "
    // becomes "LINEAR".
    const std::string name = ascii_upper(trim(a.text()));
    if (!hatch::find_gradient(name)) {
        a.refuse(message("Gradients are {}.", names_of(hatch::gradients())));
        return hatch_option("Name");
    }
    settings.grad.name = name;
    // Naming a gradient also switches the type, so the user need not choose Gradient first.
    settings.htype = HatchType::Gradient;
    return nullptr;
}

Prompt ask_gradient_angle(const HatchSettings& settings, const Document&) {
    return number_like("Specify gradient angle <{}>:", settings.grad.angle);
}
const HatchOption* take_gradient_angle(const Answer& a, HatchSettings& settings) {
    settings.grad.angle = a.number();
    return nullptr;
}

Prompt ask_color(const HatchSettings&, const Document&) {
    return ask::word("Enter a color (1-255, red, blue..., #rrggbb or ByLayer):").or_enter();
}
/// Reads a typed colour for a gradient. "ByLayer" removes the gradient's own colour. If the text is
/// not a colour, refuses the answer and returns false.
bool take_color(const Answer& a, std::optional<Color>& color) {
    const std::string_view typed = trim(a.text());
    // Both callers handle Enter before this, so an empty text here means that only spaces were
    // typed. It counts as ByLayer.
    const auto read = typed.empty() ? Color::by_layer() : Color::read(typed);
    if (!read) {
        a.refuse("Enter 1-255, a color name, #rrggbb or ByLayer.");
        return false;
    }
    color = read->is_by_layer() ? std::nullopt : read;
    return true;
}
const HatchOption* take_first_color(const Answer& a, HatchSettings& settings) {
    // Enter ends the question before `take_color` runs and so keeps the first colour. Only a text
    // that is not a colour asks again.
    return a.enter() || take_color(a, settings.grad.c1) ? nullptr : hatch_option("Color1");
}
const HatchOption* take_second_color(const Answer& a, HatchSettings& settings) {
    if (a.enter()) return nullptr;
    if (!take_color(a, settings.grad.c2)) return hatch_option("Color2");
    // The gradient now counts as one with two colours, even if the answer was ByLayer and `c2` is
    // empty.
    settings.grad.one = false;
    return nullptr;
}

// The keywords must match the option names in the prompts of the commands exactly, including case,
// because `hatch_option` compares them as plain text. The order of the entries does not matter, as
// no keyword occurs twice.
constexpr HatchOption options[] = {
    {"Type", ask_type, take_type},
    {"Pattern", ask_pattern, take_pattern},
    {"Scale", ask_scale, take_scale},
    {"Angle", ask_angle, take_angle},
    {"Spacing", ask_spacing, take_spacing},
    {"Name", ask_gradient, take_gradient},
    {"Gradient angle", ask_gradient_angle, take_gradient_angle},
    {"Color1", ask_color, take_first_color},
    {"Color2", ask_color, take_second_color},
};

}  // namespace

const HatchOption* hatch_option(std::string_view keyword) {
    const auto found = std::ranges::find(options, keyword, &HatchOption::keyword);
    // The pointer leads into a static table, so callers can keep it across prompts.
    return found == std::end(options) ? nullptr : found;
}

}  // namespace quv::commands
