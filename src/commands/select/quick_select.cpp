/*
 * A table links each property to its question and to a function that tests one object. The command
 * asks for a property, then for a value, converts the typed value once into a `Wanted`, and passes
 * the test to `select_matching`. The conversions that fail leave empty optionals, which the tests
 * treat as no match.
 */
#include <algorithm>
#include <cmath>

#include "base/letters.h"
#include "base/numbers.h"
#include "base/text.h"
#include "commands/conversations.h"
#include "commands/picks.h"
#include "model/chosen_lengths.h"

// -QSELECT: selects all visible objects with a certain value of one property, such as all objects
// on the layer "Walls".
namespace quv::commands {
namespace {

/// The value that the user has typed, converted to each form in which it is compared with a
/// property.
struct Wanted {
    // Must be declared before `number`, `length` and `whole`. Members are initialised in the order
    // of declaration, and these three are parsed from `lower`.
    std::string lower;
    std::string layer, block;  // the typed name, spelled as in the drawing
    std::optional<double> number, length;
    std::optional<std::uint32_t> whole;

    Wanted(std::string_view typed, const Document& document)
        : lower(ascii_lower(trim(typed))),
          layer(existing_spelling(document.layers, trim(typed), &Layer::name)),
          block(existing_spelling(document.blocks, trim(typed), &BlockMap::Entry::name)),
          number(parse_number(lower)),
          length(chosen_lengths(document).read(lower)),
          whole(parse_whole<std::uint32_t>(lower)) {}
    bool is(std::string_view name) const { return ascii_lower(name) == lower; }
};

bool has_type(const Document&, const Entity& entity, const Wanted& wanted) {
    // The start of a type name is enough: "poly" finds a polyline, but "line" doesn't.
    return ascii_lower(entity.display_name()).starts_with(wanted.lower);
}
bool has_layer(const Document& document, const Entity& entity, const Wanted& wanted) {
    // An exact comparison is enough here, because `Wanted` has already taken over the spelling of
    // the drawing.
    return document.layer_of(entity).name == wanted.layer;
}
bool has_block(const Document&, const Entity& entity, const Wanted& wanted) {
    const Insert* insert = entity.as<Insert>();
    return insert && insert->name.view() == wanted.block;
}
bool has_group(const Document&, const Entity& entity, const Wanted& wanted) {
    // An empty optional equals no number, so a text that is not a whole number matches no group.
    return wanted.whole == entity.group;
}
bool has_radius(const Document&, const Entity& entity, const Wanted& wanted) {
    const Circle* circle = entity.as<Circle>();
    const Arc* arc = entity.as<Arc>();
    if (!wanted.length || (!circle && !arc)) return false;
    // The tolerance absorbs rounding, such as from converting the typed length.
    return std::abs(*wanted.length - (circle ? circle->r : arc->r)) < 1e-9;
}
bool has_linetype(const Document&, const Entity& entity, const Wanted& wanted) {
    return wanted.is(linetype::name(entity.lt));
}
bool has_lineweight(const Document&, const Entity& entity, const Wanted& wanted) {
    if (wanted.is(lineweight::display(entity.lw))) return true;
    // The stored weight is in hundredths of a millimetre: 0.25 typed gives 25. Negative weights
    // are left to the comparison by name above, so a typed negative number can't match them.
    return entity.lw >= 0 && wanted.number && std::abs(*wanted.number * 100 - entity.lw) < 1e-6;
}

bool has_color(const Document&, const Entity& entity, const Wanted& wanted) {
    constexpr std::string_view names[] = {"red",  "yellow",  "green", "cyan",
                                          "blue", "magenta", "white"};
    const Color color = entity.color;
    switch (color.kind()) {
        case Color::Kind::ByLayer:
            return wanted.lower == "bylayer";
        case Color::Kind::ByBlock:
            return wanted.lower == "byblock";
        case Color::Kind::Aci: {
            const std::size_t index = color.index();
            // The names belong to the indices 1 to 7, so index 1 is `names[0]`, "red". The check
            // also keeps index 0 from reading before the array. Other indices match only by
            // number.
            const bool named = index >= 1 && index <= std::size(names);
            return wanted.whole == index || (named && wanted.lower == names[index - 1]);
        }
        case Color::Kind::Rgb:
            break;
    }
    // The "#" is optional. For "#ff8000", `digits` is 1 and six characters remain, which are read
    // as red 255, green 128 and blue 0. An empty text or one of only "#" gives `npos`.
    const std::size_t digits = wanted.lower.find_first_not_of('#');
    if (digits == std::string::npos || wanted.lower.size() - digits != 6) return false;
    return parse_whole<std::uint32_t>(wanted.lower.substr(digits), 16) ==
           (std::uint32_t(color.red()) << 16 | std::uint32_t(color.green()) << 8 | color.blue());
}

// A new row in the table is enough to offer another property, because the options and the lookup
// both come from the table. All tests share one signature, so some ignore the document.
struct Property {
    std::string_view option;
    std::string_view question;
    bool (*matches)(const Document&, const Entity&, const Wanted&);
};
constexpr Property properties[] = {
    {"Type",
     "Enter object type (Line, Circle, Arc, Polyline, Text, Dimension, Block reference, "
     "Hatch...):",
     has_type},
    {"Layer", "Enter layer name:", has_layer},
    {"Color", "Enter color (ByLayer, a number 1-255, red, blue... or #rrggbb):", has_color},
    {"Linetype", "Enter linetype name:", has_linetype},
    {"Lineweight", "Enter lineweight in mm or ByLayer, ByBlock or Default:", has_lineweight},
    {"Block", "Enter block name:", has_block},
    {"Group", "Enter group number:", has_group},
    {"Radius", "Enter circle or arc radius:", has_radius},
};

}  // namespace

Conversation select_by_property() {
    ask::Options names;
    for (const Property& property : properties) names.push_back(property.option);
    Prompt ask_property = ask::option("Select by", names).enter_ends();
    const std::string_view chosen = (co_await ask_property).option();
    // The result can be dereferenced without a check, because the prompt offers exactly the
    // options of this table.
    const Property& property = *std::ranges::find(properties, chosen, &Property::option);

    Prompt ask_value = ask::text(std::string(property.question)).enter_ends();
    Answer a = co_await ask_value;
    // Built once, before the objects are tested, so the text is not parsed again for each object.
    const Wanted wanted(a.text(), a.document());
    select_matching(
        a, [&](const Entity& entity) { return property.matches(a.document(), entity, wanted); });
}

}  // namespace quv::commands
