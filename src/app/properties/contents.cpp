/*
 * Describes the properties that belong to one kind of object in a constant table: how a value is
 * read from an entity and, where it can be edited, written back. A read function returns nothing
 * if the entity lacks the property. Helpers such as `of_array` and `of_hatch` build a row from
 * small lambdas, and wrappers such as `within` and `one_of` add limits, choices or hints to it.
 * Writes that change a size also adjust what depends on it, such as the cells of a table.
 * `contents` hands out the table, while `text_style` and `font` are separate rows.
 */
#include <algorithm>
#include <cmath>

#include "app/properties/hatch_looks.h"
#include "app/properties/property.h"
#include "base/numbers.h"
#include "commands/annotate/named_styles.h"
#include "display/hatch/hatch.h"
#include "display/tess/tess.h"
#include "model/blocks/array_values.h"
#include "model/editable_text.h"
#include "model/stored_names.h"
#include "model/styles/hatch_settings.h"
#include "model/styles/style_records.h"

// The properties that only one kind of objects has, such as the number of rows of a table.
namespace quv::properties {
namespace {

using Maybe = std::optional<PropertyValue>;
using Kind = Property::Kind;
using Rect = ArrayDef::Rect;
using Polar = ArrayDef::Polar;
using Path = ArrayDef::Path;

// One degree in radians. Hatches store their pattern angle in radians while the row shows degrees,
// so reading divides by this and writing multiplies by it: 45 is stored as about 0.785.
constexpr double degree = pi / 180;

// --- kinds of rows -------------------------------------------------------------------

constexpr Property within(Property property, double least, double most = 1e12) {
    // `property` is a copy, as in the wrappers below, so calls can be nested around a row in any
    // order. The limits are only recorded here; the write functions don't check them.
    property.least = least;
    property.most = most;
    return property;
}
constexpr Property one_of(Property property, Property::Choices choices) {
    property.choices = choices;
    return property;
}
constexpr Property with_write(Property property, decltype(Property::write) write) {
    property.write = write;
    return property;
}
constexpr Property with_lines(Property property) {
    property.has_lines = true;
    return property;
}
constexpr Property taken_over(Property property, decltype(Property::take_over) take_over) {
    // Unlike `write`, this function gets an `EditContext` and returns a value instead of changing
    // an entity; see `dim_style_for_here`.
    property.take_over = take_over;
    return property;
}
constexpr Property with_hint(Property property, std::string_view hint,
                             std::string_view tooltip = {}) {
    property.hint = hint;
    property.tooltip = tooltip;
    return property;
}

// Turns an entered number into a count that is at least 1, so 0 gives 1. Rows, columns and table
// sizes rely on this to never become empty through an edit.
std::uint64_t count(double value) {
    return std::max<std::uint64_t>(1, saturate<std::uint64_t>(value));
}

template <class Names>
std::vector<PropertyValue> texts(const Names& names) {
    // The names are copied into strings because `itself` and the write functions take a
    // `std::string` out of the value; a view or a character pointer would not do.
    std::vector<PropertyValue> all;
    for (const auto& name : names) all.emplace_back(std::string(name));
    return all;
}
// Serves as the label of choices whose value is already the text to show. The value must hold a
// string, otherwise `std::get` throws.
std::string itself(const PropertyValue& value, const Document&) {
    return std::get<std::string>(value);
}

// --- texts ---------------------------------------------------------------------------

constexpr std::string_view alignments[]{"Left", "Center", "Right"};

/// Aligns a text. The box of a multiline text stays where it is: only the insertion point moves, to
/// the left edge of the box, its middle or its right edge.
void justify(Entity& entity, const PropertyValue& value, const StyleContext& styles) {
    Text* text = shape<Text>(entity);
    if (!text) return;
    // The position in `alignments` doubles as the number of the `TextAlign`, so both must keep the
    // same order. The value must be one of the three names: for another one, `find` would give 3,
    // which is no alignment in this list.
    const auto place = std::ranges::find(alignments, std::get<std::string>(value)) - alignments;
    if (text->multiline()) {
        const double factor =
            styles.annotation_factor(entity).value_or(1 / styles.stored_height_factor(entity));
        // Counts half widths between the old and the new alignment, from -2 to 2, so it has to be
        // computed before `align` is overwritten below. From Left to Right it is 2, which moves
        // the point by the whole width; from Right to Center it is -1. With a width of 10 after
        // scaling, that is 5 back along the direction of the text.
        const auto steps = static_cast<double>(place - static_cast<int>(text->align));
        text->p = text->p + at_angle(text->rot) * (steps * text->mw * factor / 2);
    }
    // For a text of a single line this is the only change: its insertion point stays, so the
    // letters shift around it.
    text->align = static_cast<TextAlign>(place);
}

/// Makes a property for the text of the objects for which `Has` returns true.
template <class Has>
constexpr Property text_property(std::string_view key, std::string_view label, Property::Kind kind,
                                 Has) {
    // `Has` is passed only for its type. The lambdas below create a new one from that type, which
    // works because it captures nothing, and so they need no capture either.
    return {key, label, kind,
            [](const Entity& entity, const StyleContext&) -> Maybe {
                if (!Has()(entity)) return {};
                // The result is dereferenced without a check, so `Has` may return true only for
                // objects that have an editable text.
                return *geom::editable_text(entity.geom);
            },
            [](Entity& entity, const PropertyValue& value, const StyleContext&) {
                geom::set_text(entity.geom, std::get<std::string>(value));
            }};
}

// --- arrays --------------------------------------------------------------------------

/// Makes a property that only arrays of one kind have. `write(ArrayDef&, value)` is only called for
/// such arrays.
template <class Value, class Array, class Read, class Write>
constexpr Property of_array(std::string_view key, std::string_view label, Property::Kind kind, Read,
                            Write) {
    // `Read` and `Write` are used through their types alone, so the lambdas given for them must
    // not capture anything. `Read` gets the array of the wanted kind, but `Write` gets the whole
    // `ArrayDef`, since the functions of `array_values` work on that.
    return edits<Value, Insert>(
        key, label, kind,
        [](const Insert& insert) -> Maybe {
            // An insert without an array has no `arr`, and `get_if` gives null for an array of
            // another kind. Both cases mean that the property is absent.
            const auto* array = insert.arr ? std::get_if<Array>(&insert.arr->k) : nullptr;
            if (!array) return {};
            return Read()(*array);
        },
        [](Insert& insert, const Value& value) {
            // The kind is checked before `edit()` is called, so other inserts stay untouched, and
            // `std::get` in `set_count` can rely on finding a `Rect`.
            if (!insert.arr || !std::holds_alternative<Array>(insert.arr->k)) return;
            Write()(insert.arr.edit(), value);
        });
}

// Kept as a double because `within` takes its limits as doubles.
constexpr double most_items = array_values::most_items;

// Sets the columns or the rows and keeps their product within `most_items`. If the product would
// be too large, the rows give way, whichever of the two was set. If the limit were 1,000, choosing
// 50 columns for 30 rows would leave 20 rows, and asking for 30 rows at 50 columns would give 20
// as well.
template <std::uint64_t Rect::*place>
void set_count(ArrayDef& array, double value) {
    Rect& rect = std::get<Rect>(array.k);
    rect.*place = count(value);
    constexpr std::uint64_t most = array_values::most_items;
    // Dividing the limit avoids the product of columns and rows, which could overflow. The inner
    // `max` prevents a division by zero rows. In the next line `cols` can't be 0, because it has
    // just been found greater than a number that is at least 0.
    if (rect.cols > most / std::max<std::uint64_t>(rect.rows, 1))
        rect.rows = std::max<std::uint64_t>(1, most / rect.cols);
}

// --- hatches -------------------------------------------------------------------------

constexpr bool has_lines(const Hatch& hatch) {
    // Solid fills and gradients have no lines, so the rows for the pattern angle and the
    // background are absent for them.
    return hatch.htype == HatchType::Pattern || hatch.htype == HatchType::User;
}
// A template, so that a test for one type can be given to `of_hatch` as a template argument, in
// the same way as `has_lines`.
template <HatchType type>
bool is(const Hatch& hatch) {
    return hatch.htype == type;
}

/// Makes a property that only hatches of some types have. `place(Hatch&)` returns a reference to
/// its value.
template <auto has, class Value, class Place>
constexpr Property of_hatch(std::string_view key, std::string_view label, Property::Kind kind,
                            Place) {
    // `Place` is called with a const hatch for reading and with a mutable one for writing. That is
    // why the lambdas in the table take `auto&` and return `auto&`: one lambda serves both, and
    // its result must be a reference, or the write would not reach the hatch.
    return edits<Value, Hatch>(
        key, label, kind,
        [](const Hatch& hatch) -> Maybe {
            if (!has(hatch)) return {};
            // An unset colour is wrapped as a value here. It differs from the empty result above:
            // the hatch has the property, but no colour is chosen.
            return PropertyValue(Place()(hatch));
        },
        [](Hatch& hatch, const Value& value) { Place()(hatch) = value; });
}

std::vector<PropertyValue> pattern_names(const Document&) {
    std::vector<PropertyValue> names;
    for (const hatch::Pattern& pattern : hatch::patterns()) {
        // A solid fill is left out because the row "type" offers it as a type of its own.
        if (pattern.name != "SOLID") names.emplace_back(pattern.name);
    }
    return names;
}
std::string describe_pattern(const PropertyValue& name) {
    const hatch::Pattern* pattern = hatch::find_pattern(std::get<std::string>(name));
    // An unknown name, for which there is no pattern, gets an empty description.
    return pattern ? pattern->description : std::string();
}
std::vector<PropertyValue> gradient_names(const Document&) {
    std::vector<PropertyValue> names;
    for (const hatch::Gradient& gradient : hatch::gradients())
        names.emplace_back(std::string(gradient.name));
    return names;
}

// --- styles --------------------------------------------------------------------------

/// Returns the names of all styles that are stored in the drawing's settings. Adds the current
/// style if it is not stored there: a drawing can name a current style without storing it.
template <const StyleKind* kind>
std::vector<PropertyValue> style_names(const Document& document) {
    std::vector<std::string> names = styles::names(document.settings, *kind);
    std::string current = styles::current_name(document.settings, *kind);
    if (std::ranges::find(names, current) == names.end()) names.push_back(std::move(current));
    // Builds a `PropertyValue` from each string, with the current style last if it had to be
    // added.
    return {names.begin(), names.end()};
}

// --- dimensions and tables -------------------------------------------------------------

PropertyValue dim_style_for_here(EditContext& edit, const PropertyValue& name) {
    // The value that comes back is the name of the style that the command returns, which need not
    // be the name that was passed in.
    return commands::dim_style_for_here(edit, std::get<std::string>(name)).name;
}

Maybe measurement(const Entity& entity, const StyleContext& styles) {
    const Dim* dim = entity.dim();
    if (!dim) return {};
    // Works on a copy with `over` cleared, so the text is made without it. The entity itself is
    // const and keeps its own.
    Dim measured = *dim;
    measured.over.reset();
    return tess::dimension_text(measured, styles.dim_style(*dim));
}

// New entries repeat the last size, or take `usual` if there is none to repeat; surplus entries
// are cut from the end. Sizes of 8 and 12 become 8, 12, 12, 12 when four are wanted.
void resize(std::vector<double>& sizes, double wanted, double usual) {
    const double last = sizes.empty() ? usual : sizes.back();
    sizes.resize(count(wanted), last);
}
void set_rows(Table& table, double rows) {
    resize(table.rows, rows, 7.5);
    // Keeps one list of cells for each row. The lists added here are empty, so a row can have
    // fewer cells than the table has columns.
    table.cells.resize(table.rows.size());
}
void set_columns(Table& table, double columns) {
    resize(table.cols, columns, 25);
    // Rows are only shortened, not filled up: with five columns, a row of two cells keeps its two,
    // and with one column it keeps the first. This comes after the resize because it needs the new
    // number of columns.
    for (auto& row : table.cells) row.resize(std::min(row.size(), table.cols.size()));
    table::make_room(table);  // widens the remaining columns if the title needs it
}

// clang-format off
const Property table[] = {
    edits<bool, Pline>("closed", "Closed", Kind::Flag,
        [](const Pline& g) -> Maybe { return g.closed; },
        [](Pline& g, bool closed) { g.closed = closed; }),

    one_of(with_write(reads<Text>("justify", "Justify", Kind::Choice,
        [](const Text& g) -> Maybe { return std::string(alignments[static_cast<int>(g.align)]); }), justify),
        {[](const Document&) { return texts(alignments); }, itself}),
    text_property("contents", "Contents", Kind::Text, [](const Entity& entity) {
        // This row and the next share the key "contents". Their conditions exclude each other, so
        // a text has exactly one of them: a single line here, an editor for several lines there.
        const Text* text = entity.as<Text>();
        return text && !text->multiline();
    }),
    with_lines(text_property("contents", "Contents", Kind::Lines, [](const Entity& entity) {
        const Text* text = entity.as<Text>();
        return text && text->multiline();
    })),
    with_lines(text_property("text", "Text", Kind::Lines, [](const Entity& entity) { return entity.as<Leader>() != nullptr; })),

    reads<Spline>("points", "Control points", Kind::Text,
        [](const Spline& g) -> Maybe { return std::to_string(g.pts.size()); }),

    reads<Insert>("items", "Total items", Kind::Text, [](const Insert& g) -> Maybe {
        // An insert without an array is a plain block and has no number of items. For others the
        // number is computed from the array and can't be edited here.
        if (!g.arr) return {};
        return std::to_string(g.arr->item_count());
    }),
    within(of_array<double, Rect>("columns", "Columns", Kind::Count,
        [](const Rect& rect) { return static_cast<double>(rect.cols); },
        [](ArrayDef& array, double v) { set_count<&Rect::cols>(array, v); }), 1, most_items),
    within(of_array<double, Rect>("rows", "Rows", Kind::Count,
        [](const Rect& rect) { return static_cast<double>(rect.rows); },
        [](ArrayDef& array, double v) { set_count<&Rect::rows>(array, v); }), 1, most_items),
    within(of_array<double, Polar>("polar-items", "Items", Kind::Count,
        [](const Polar& polar) { return static_cast<double>(polar.n); },
        [](ArrayDef& array, double v) { array_values::set_items(array, v); }), 1, most_items),
    within(of_array<double, Polar>("fill", "Fill angle (°)", Kind::Size,
        [](const Polar& polar) { return polar.fill; },
        [](ArrayDef& array, double v) { array_values::set_filled_angle(array, v == 0 ? 360 : v); }), -360),
    of_array<bool, Polar>("turns", "Rotate items", Kind::Flag,
        [](const Polar& polar) { return polar.rot_items; },
        [](ArrayDef& array, bool turns) { array_values::set_turning(array, turns); }),
    one_of(of_array<std::string, Path>("method", "Method", Kind::Options,
        [](const Path& path) { return std::string(path.divide ? "Divide" : "Measure"); },
        [](ArrayDef& array, const std::string& method) { array_values::set_divides(array, method == "Divide"); }),
        {[](const Document&) { return texts(std::array{"Measure", "Divide"}); }, itself}),
    within(of_array<double, Path>("path-items", "Items", Kind::Count,
        [](const Path& path) { return static_cast<double>(path.n); },
        [](ArrayDef& array, double v) { array_values::set_items(array, v); }), 1, most_items),
    chosen(within(of_array<double, Path>("path-spacing", "Spacing", Kind::Size,
        [](const Path& path) -> Maybe { if (path.divide) return {}; return path.sp; },
        [](ArrayDef& array, double v) { array_values::set_path_distance(array, v); }), 1e-9)),
    of_array<bool, Path>("align", "Align items", Kind::Flag,
        [](const Path& path) { return path.align; },
        [](ArrayDef& array, bool align) { array_values::set_aligned(array, align); }),
    reads<Insert>("block", "Block", Kind::Text, [](const Insert& g) -> Maybe { return g.name.str(); }),

    one_of(edits<std::string, Hatch>("type", "Type", Kind::Choice,
        [](const Hatch& g) -> Maybe { return std::string(hatch_type_name(g.htype)); },
        [](Hatch& g, const std::string& name) { choose_type(g, hatch_type_named(name)); }),
        {[](const Document&) { return texts(std::array{"solid", "pattern", "user", "gradient"}); }, itself}),
    chosen(within(of_hatch<is<HatchType::User>, double>("spacing", "Spacing", Kind::Size, [](auto& g) -> auto& { return g.spacing; }), 1e-6)),
    of_hatch<is<HatchType::User>, bool>("double", "Double", Kind::Flag, [](auto& g) -> auto& { return g.double_; }),
    one_of(of_hatch<is<HatchType::Gradient>, std::string>("gradient", "Gradient", Kind::Choice,
        [](auto& g) -> auto& { return g.grad.name; }), {gradient_names, itself}),
    with_hint(of_hatch<is<HatchType::Gradient>, std::optional<Color>>("color-1", "Color 1", Kind::Color,
        [](auto& g) -> auto& { return g.grad.c1; }), "None"),
    with_hint(edits<std::optional<Color>, Hatch>("color-2", "Color 2", Kind::Color,
        [](const Hatch& g) -> Maybe {
            // This row doesn't use `of_hatch` because its write does more than store a value:
            // choosing a second colour also clears `grad.one`.
            if (g.htype != HatchType::Gradient) return {};
            return PropertyValue(g.grad.c2);
        },
        [](Hatch& g, const std::optional<Color>& color) { g.grad.c2 = color; g.grad.one = false; }), "None"),
    of_hatch<is<HatchType::Gradient>, double>("gradient-angle", "Gradient angle", Kind::Size,
        [](auto& g) -> auto& { return g.grad.angle; }),
    of_hatch<is<HatchType::Gradient>, bool>("centered", "Centered", Kind::Flag,
        [](auto& g) -> auto& { return g.grad.centered; }),
    one_of(edits<std::string, Hatch>("pattern", "Pattern", Kind::Choice,
        [](const Hatch& g) -> Maybe {
            if (g.htype != HatchType::Pattern) return {};
            // `pattern` is not a `std::string` itself, so there is no reference to one that
            // `of_hatch` could use. The name is converted here and assigned back in the write.
            return g.pattern.str();
        },
        [](Hatch& g, const std::string& name) { g.pattern = name; }),
        {pattern_names, itself, describe_pattern}),
    within({.key = "scale", .label = "Pattern scale", .kind = Kind::Size,
        .read = [](const Entity& entity, const StyleContext& styles) -> Maybe {
            // The row is spelled out because `pattern_scale` needs the whole entity and the
            // styles, while the lambdas of the other hatch rows get only the hatch. The null check
            // must come first, since the test of the type dereferences the hatch.
            if (!entity.hatch() || !is<HatchType::Pattern>(*entity.hatch())) return {};
            return pattern_scale(entity, styles);
        },
        .write = [](Entity& entity, const PropertyValue& value, const StyleContext&) {
            // Nothing is written if the entity is not a hatch. The value goes into `scale` as
            // entered.
            if (Hatch* own = shape<Hatch>(entity)) own->scale = std::get<double>(value);
        }}, 1e-6),
    edits<double, Hatch>("angle", "Pattern angle (°)", Kind::Size,
        [](const Hatch& g) -> Maybe { if (!has_lines(g)) return {}; return g.angle / degree; },
        [](Hatch& g, double v) { g.angle = v * degree; }),
    with_hint(of_hatch<has_lines, std::optional<Color>>("background", "Background", Kind::Color,
        [](auto& g) -> auto& { return g.bg; }), "None"),
    within(edits<double, Hatch>("hatch-alpha", "Transparency", Kind::Percent,
        [](const Hatch& g) -> Maybe { return g.transp; },
        [](Hatch& g, double v) { g.transp = v; }), 0, 90),
    reads<Hatch>("boundaries", "Boundaries", Kind::Text,
        [](const Hatch& g) -> Maybe { return std::to_string(g.loops.size()); }),
    reads<Hatch>("hatch-area", "Area", Kind::Area,
        [](const Hatch& g) -> Maybe { return hatch::net_area(g.loops); }),

    {.key = "measurement", .label = "Measurement", .kind = Kind::Text, .read = measurement},
    with_lines(with_hint(text_property("override", "Text override", Kind::Text,
        [](const Entity& entity) { return entity.dim() != nullptr; }), "", geom::own_dim_text)),
    taken_over(one_of(edits<std::string, Dim>("style", "Style", Kind::Choice,
        [](const Dim& g) -> Maybe { return g.style ? g.style->str() : std::string(); },
        [](Dim& g, const std::string& name) { g.style = SharedText(name); }),
        {style_names<&dim_style_kind>, itself}), dim_style_for_here),
    reads<Dim>("associative", "Associative", Kind::Text, [](const Dim&) -> Maybe {
        // The answer is the same for all dimensions, and the row has no write function.
        return std::string("No (it does not follow the objects it measures)");
    }),

    within(edits<double, Table>("table-rows", "Rows", Kind::Count,
        [](const Table& g) -> Maybe { return static_cast<double>(g.rows.size()); }, [](Table& g, double v) { set_rows(g, v); }), 1, 400),
    within(edits<double, Table>("table-columns", "Columns", Kind::Count,
        [](const Table& g) -> Maybe { return static_cast<double>(g.cols.size()); }, [](Table& g, double v) { set_columns(g, v); }), 1, 40),
    edits<bool, Table>("title", "Title row", Kind::Flag,
        [](const Table& g) -> Maybe { return g.title; }, [](Table& g, bool title) { g.title = title; table::make_room(g); }),
};
// clang-format on

}  // namespace

// The span refers to a static array, so it stays valid while the program runs, and callers needn't
// copy it.
std::span<const Property> contents() { return table; }

const Property text_style =
    one_of({.key = "text-style",
            .label = "Text style",
            .kind = Kind::Choice,
            .read = [](const Entity& entity, const StyleContext&) -> Maybe {
                // The style is read from the properties of the entity, not from its geometry. An
                // entity without a stored style gives an empty string rather than no value, so
                // this function itself doesn't limit the row to texts; whoever uses the row has to
                // choose the objects for it.
                return std::string(entity.props.text(stored::text_style).value_or(""));
            },
            .write =
                [](Entity& entity, const PropertyValue& value, const StyleContext&) {
                    // Writing goes through `text_style_kind`, the same record that supplies the
                    // list of choices below.
                    text_style_kind.set_name(entity, std::get<std::string>(value));
                }},
           {style_names<&text_style_kind>, itself});

const Property font{.key = "font",
                    .label = "Font",
                    .kind = Kind::Text,
                    .read = [](const Entity& entity, const StyleContext& styles) -> Maybe {
                        // The font is looked up through the styles and is not a value of its own.
                        // The row therefore has no write function: the font changes when the text
                        // style does.
                        return styles.text_font(entity).str();
                    }};

}  // namespace quv::properties
