/*
 * Selects objects by their type and one property. `open` fills the dialog from the present space;
 * `apply` turns the typed value into a test, runs it over the objects that may be selected, and
 * replaces the selection with the result. The table `all_properties` supplies the functions that
 * read a value: properties with a `number` go to `compare_numbers`, the others to `compare_texts`.
 * A value that can't be used leaves the selection as it was.
 */
#include "app/drawings/quick_select.h"

#include <algorithm>
#include <cmath>
#include <functional>
#include <set>

#include "app/app.h"
#include "app/drawings/selecting.h"
#include "app/pointer/drafting_aids.h"
#include "app/properties/typed_values.h"
#include "base/letters.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/chosen_lengths.h"
#include "model/geometry/geom.h"
#include "model/units.h"

namespace quv {
namespace {

using quick_select::Property;
using Kind = quv::Property::Kind;
using Number = std::optional<double>;
using Name = std::optional<std::string_view>;
using Test = std::function<bool(const Entity&)>;

constexpr std::string_view for_numbers[]{"=", "!=", "<", ">", quick_select::every_value};
constexpr std::string_view for_texts[]{"=", "!=", "Contains", quick_select::every_value};

// A negative `lw` gives no number, so such an object fails each comparison, even "!=". An `lw` of
// 25 gives 0.25.
Number lineweight_of(const Entity& entity) {
    return entity.lw >= 0 ? Number(entity.lw / 100.0) : Number();
}
Number radius_of(const Entity& entity) {
    if (const Circle* circle = entity.as<Circle>()) return circle->r;
    if (const Arc* arc = entity.as<Arc>()) return arc->r;
    return {};
}
// Apart from lines, the length is the second value of `area_perimeter`, so for a closed outline it
// is the perimeter.
Number length_of(const Entity& entity) {
    if (entity.as<Line>()) return geom::line_length(entity);
    const auto measured = geom::area_perimeter(entity.geom);
    return measured ? Number(measured->second) : Number();
}
Number area_of(const Entity& entity) {
    const auto measured = geom::area_perimeter(entity.geom);
    return measured ? Number(measured->first) : Number();
}
Name block_of(const Document&, const Entity& entity, std::string&) {
    const Insert* insert = entity.as<Insert>();
    return insert ? Name(insert->name) : Name();
}

// A new dialog starts with the first entry, and `open` fills in the name of a layer to suit it, so
// Layer has to stay in front. Color puts its text into `room`, which belongs to the caller, so
// that the returned view outlives the function.
constexpr Property all_properties[]{
    {.name = "Layer",
     .text = [](const Document& doc, const Entity& e,
                std::string&) { return Name(doc.layer_of(e).name); },
     .spelling =
         [](const Document& doc, std::string_view typed) {
             return existing_spelling(doc.layers, typed, &Layer::name);
         }},
    {.name = "Color",
     .text = [](const Document&, const Entity& e,
                std::string& room) { return Name(room = e.color.display_name()); }},
    {.name = "Linetype",
     .text = [](const Document&, const Entity& e,
                std::string&) { return Name(linetype::name(e.lt)); }},
    {.name = "Lineweight", .number = lineweight_of},
    {.name = "Linetype scale",
     .number = [](const Entity& e) { return Number(e.linetype_scale()); }},
    {.name = "Block",
     .text = block_of,
     .spelling =
         [](const Document& doc, std::string_view typed) {
             return existing_spelling(doc.blocks, typed, &BlockMap::Entry::name);
         }},
    {.name = "Group", .number = [](const Entity& e) { return Number(e.group); }},
    {.name = "Radius", .number = radius_of, .kind = Kind::Length},
    {.name = "Length", .number = length_of, .kind = Kind::Length},
    {.name = "Area", .number = area_of, .kind = Kind::Area},
    {.name = "Type",
     .text = [](const Document&, const Entity& e, std::string&) { return Name(e.display_name()); }},
};

/// Returns a function that compares the property of an object with the number `wanted`. Two numbers
/// are also equal if the palette shows the same rounded value for both.
Test compare_numbers(const QuickSelect& filter, double wanted, const UnitFormat& units) {
    // The number goes through the display format and back. If two decimals are shown, a radius of
    // 3.3333 becomes 3.33 and so equals a typed 3.33. Should the shown text not parse, `value_or`
    // falls back to the exact number.
    const auto is_wanted = [=, kind = filter.property->kind](double x) {
        constexpr double nothing = 1e-9;
        const auto shown = properties::parse(kind, properties::format(kind, x, units), units);
        return std::abs(x - wanted) <= nothing || std::abs(shown.value_or(x) - wanted) <= nothing;
    };
    const auto test = [&](auto compares) -> Test {
        return [=, of = filter.property->number](const Entity& entity) {
            const Number value = of(entity);
            return value && compares(*value);
        };
    };
    // What the palette shows as equal is not less: with two decimals, 3.328 is shown as 3.33 and
    // so isn't below a typed 3.33.
    if (filter.comparison == "<")
        return test([=](double x) { return x < wanted && !is_wanted(x); });
    if (filter.comparison == ">")
        return test([=](double x) { return x > wanted && !is_wanted(x); });
    // Whatever isn't "=" is treated as "!=" from here on. Objects without the number fail both.
    const bool equal = filter.comparison == "=";
    return test([=](double x) { return is_wanted(x) == equal; });
}

// The returned test refers to `doc` and may keep a view of `wanted`, so both must outlive it.
// `apply` uses it up within one call.
Test compare_texts(const Document& doc, const QuickSelect& filter, std::string_view wanted) {
    const auto test = [&](auto compares) -> Test {
        return [=, &doc, of = filter.property->text](const Entity& entity) {
            // Holds a text that the getter puts together. It must live until `compares` has read
            // the view.
            std::string room;
            const Name value = of(doc, entity, room);
            return value && compares(*value);
        };
    };
    if (filter.comparison == "Contains") {
        return test([part = folded(wanted)](std::string_view x) {
            return folded(x).find(part) != std::string::npos;
        });
    }
    const bool equal = filter.comparison == "=";
    // A name is looked up once and then compared exactly: "walls" becomes "Walls" before the first
    // object is tested. Properties without this function ignore case at each comparison instead.
    if (const auto spelling = filter.property->spelling) {
        return test(
            [=, name = spelling(doc, wanted)](std::string_view x) { return (x == name) == equal; });
    }
    return test([=](std::string_view x) { return equal_ignoring_case(x, wanted) == equal; });
}

/// Returns a function that tests whether an object has the typed value. If the typed value isn't
/// valid, returns an empty function and sets `filter.refusal`.
Test value_test(const Document& doc, QuickSelect& filter) {
    // This comes before the value is read, so the field may be empty here, and objects without the
    // property pass too.
    if (filter.comparison == quick_select::every_value) return [](const Entity&) { return true; };
    const std::string_view typed = trim(filter.value);
    if (filter.property->number) {
        const UnitFormat units = display_units(doc);
        const auto wanted = properties::parse(filter.property->kind, typed, units);
        if (wanted) return compare_numbers(filter, *wanted, units);
        filter.refusal = "Enter a numeric value.";
    } else {
        if (!typed.empty()) return compare_texts(doc, filter, typed);
        filter.refusal = "Enter a filter value.";
    }
    return {};
}

}  // namespace

std::span<const std::string_view> quick_select::Property::comparisons() const {
    return number ? std::span<const std::string_view>(for_numbers) : for_texts;
}
std::span<const quick_select::Property> quick_select::properties() { return all_properties; }

// Choosing the same property again keeps what was typed. "=" is a valid start for numbers and
// texts alike, while "<" or "Contains" might not exist for the new property.
void QuickSelect::choose(const quick_select::Property& other) {
    if (property == &other) return;
    property = &other;
    comparison = "=";
    value.clear();
}

void quick_select::open(App& app) {
    const Document& doc = app.space().doc;
    // The set sorts the names and drops duplicates. They come from visible objects that pass the
    // selection filter, so a type that occurs only on hidden objects isn't offered.
    std::set<std::string_view> types;
    for (const EntityIndex index : selecting::all(app)) {
        types.insert(doc.entity(index)->display_name());
    }
    // If the index of the current layer lies beyond the list, the first layer is used. The search
    // starts out limited to the selection when there is one.
    app.dialogs.open(QuickSelect{
        .types = {types.begin(), types.end()},
        .value = doc.layers[doc.current_layer < doc.layers.size() ? doc.current_layer : 0].name,
        .in_selection = !app.space().selection.empty()});
}

bool quick_select::apply(App& app, QuickSelect& filter) {
    const Document& doc = app.space().doc;
    const Selection& selected = app.space().selection;
    const Test has_value = value_test(doc, filter);
    if (!has_value) return false;

    const auto can_be_selected = [&](const Entity& entity) {
        return doc.is_visible(entity) && !filtered_out(entity, app.aids->filter) &&
               !doc.layer_of(entity).locked;
    };
    const auto fits = [&](const Entity& entity) {
        return (filter.type == every_type || entity.display_name() == filter.type) &&
               has_value(entity);
    };
    // `excludes` reverses only the match, never the test for what can be selected, so hidden and
    // locked objects stay out either way. With type and property both set, it also finds objects
    // of other types and those without the property.
    Picks found = doc.indices_matching([&](const Entity& entity) {
        return can_be_selected(entity) && fits(entity) != filter.excludes;
    });
    if (filter.in_selection) {
        std::erase_if(found, [&](EntityIndex index) { return !selected.contains(index); });
    }
    // Objects selected earlier stay only if they could be selected now.
    if (filter.appends) {
        for (const EntityIndex index : selected.indices()) {
            if (can_be_selected(*doc.entity(index))) found.push_back(index);
        }
        // `unique` removes only neighbours, hence the sort: 2, 7 and the added 7, 5 become 2, 5,
        // 7, 7 and then 2, 5, 7.
        std::ranges::sort(found);
        found.erase(std::unique(found.begin(), found.end()), found.end());
    }
    // The count has to be read before `found` is moved away.
    app.say(message("{} objects selected.", found.size()));
    app.space().selection.set(std::move(found));
    return true;
}

}  // namespace quv
