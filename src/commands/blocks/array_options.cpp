#include "commands/blocks/array_options.h"

#include <algorithm>

#include "base/text.h"
#include "commands/picks.h"
#include "commands/take_apart.h"
#include "display/scene/scene.h"
#include "model/blocks/array_values.h"

namespace quv::commands {
namespace {

// --- the values of an array -------------------------------------------------------------

using Keys = std::array<std::string_view, 2>;

struct Value {
    std::string_view key;
    const char* question;
    bool (*set)(ArrayDef&, double);
    /// The two answers between which the user chooses. The first one means 1, the second one 0. If
    /// both texts are empty, the user types a number instead.
    Keys answers = {};
    Keys then = {};  // for each answer, the `key` of the value to ask for next
};

constexpr Keys yes_or_no{"Yes", "No"};

constexpr Value values[] = {
    {"cols", "Enter number of columns:", array_values::set_columns},
    {"rows", "Enter number of rows:", array_values::set_rows},
    {"dx", "Specify the distance between columns:", array_values::set_column_distance},
    {"dy", "Specify the distance between rows:", array_values::set_row_distance},
    {"n", "Enter number of items:", array_values::set_items},
    {"between", "Specify angle between items:", array_values::set_angle_between},
    {"fill", "Specify the angle to fill (+=ccw, -=cw):", array_values::set_filled_angle},
    {"rot", "Rotate arrayed items?", array_values::set_turning, yes_or_no},
    {"sp", "Specify the distance between items along path:", array_values::set_path_distance},
    {"align", "Align arrayed items to the path?", array_values::set_aligned, yes_or_no},
    {"method", "Enter path method", array_values::set_divides, {"Divide", "Measure"}, {"n", "sp"}},
};

const Value* value_named(std::string_view key) {
    const auto found = std::ranges::find(values, key, &Value::key);
    return found == std::end(values) ? nullptr : found;
}

/// Asks for a value of an array and sets this value. Enter keeps the current value. Returns the
/// value that the command has to ask for next, or null if there is none.
Talk<const Value*> ask_value(EntityIndex index, const Value* value) {
    const bool chosen = !value->answers[0].empty();
    Prompt next = chosen ? ask::option(value->question, {value->answers[0], value->answers[1]})
                         : ask::number(value->question);
    next.on_enter = Prompt::OnEnter::IsTaken;
    for (;;) {
        Answer a = co_await next;
        const Insert* present = array_at(a.document(), index);
        if (a.enter() || !present) co_return nullptr;
        if (refuse_locked(a, index)) continue;
        Insert changed = *present;
        const bool first = a.chose(value->answers[0]);
        const double entered = chosen ? static_cast<double>(first) : a.number();
        if (!value->set(changed.arr.edit(), entered)) {
            a.refuse();
            continue;
        }
        a.edit().set_geom(index, std::move(changed));
        co_return chosen ? value_named(value->then[first ? 0 : 1]) : nullptr;
    }
}

// --- the base point ---------------------------------------------------------------------

/// Converts a point of the drawing to the coordinates of the block that `reference` shows.
P inside(const Insert& reference, P point) {
    const P way = point - reference.p, x = at_angle(reference.rot);
    return {dot(way, x) / reference.sx, dot(way, left_of(x)) / reference.sy};
}

/// Returns an array with another base point of its items. Changes only the reference and not the
/// block, because copies of the array show the same block.
Insert with_base(Insert reference, P point) {
    const P base = inside(reference, point);
    ArrayDef& array = reference.arr.edit();
    if (auto* polar = std::get_if<ArrayDef::Polar>(&array.k)) {
        polar->b = base;
        return reference;
    }
    array.o = array.o - base;
    // In an array along a path, the reference doesn't move. The items move so that their new base
    // points lie on the path.
    if (std::holds_alternative<ArrayDef::Rect>(array.k)) reference.p = point;
    return reference;
}

Conversation ask_base(EntityIndex index) {
    Prompt next = ask::point("Specify base point:").or_enter();
    for (;;) {
        Answer a = co_await next;
        const Insert* present = array_at(a.document(), index);
        if (a.enter() || !present) co_return;
        if (refuse_locked(a, index)) continue;
        if (present->sx != 0 && present->sy != 0) {
            a.edit().set_geom(index, with_base(*present, a.point()));
            co_return;
        }
        a.refuse();
    }
}

// --- the options ------------------------------------------------------------------------

enum Kinds : unsigned { Rect = 1, Polar = 2, Path = 4, Every = 7 };  // a bit for each kind of array

struct ArrayOption {
    std::string_view keyword;
    unsigned kinds;
    Keys asks = {};
};
constexpr ArrayOption options[] = {
    {"ASsociative", Every},
    {"Base point", Every},
    {"COUnt", Rect, {"cols", "rows"}},
    {"Spacing", Rect, {"dx", "dy"}},
    {"COLumns", Rect, {"cols", "dx"}},
    {"Rows", Rect, {"rows", "dy"}},
    {"Method", Path, {"method"}},
    {"Items", Polar | Path, {"n"}},
    {"Angle between", Polar, {"between"}},
    {"Fill angle", Polar, {"fill"}},
    {"ROTate items", Polar, {"rot"}},
    {"Align items", Path, {"align"}},
    {"eXit", Every},
};

ask::Options options_of(std::size_t kind, ArrayIs is) {
    ask::Options keywords;
    for (const ArrayOption& option : options) {
        const bool about_making = &option == &options[0];
        if ((option.kinds >> kind & 1) && (is == ArrayIs::New || !about_making))
            keywords.push_back(option.keyword);
    }
    return keywords;
}

Conversation ask_values(EntityIndex index, const ArrayOption* option) {
    for (const std::string_view key : option->asks) {
        for (const Value* value = value_named(key); value;)
            value = co_await ask_value(index, value);
    }
}

void finish(const Answer& a, EntityIndex index, bool associative) {
    const Insert reference = *array_at(a.document(), index);
    const bool stays = associative || a.document().is_locked(index);
    const std::size_t pieces =
        stays ? 0 : put_in_place(a.here(), pieces_of(a.document(), {index})).pieces;
    if (pieces > 0) {
        a.edit().put_block(reference.name, std::nullopt);
        return a.say(message("{} objects created.", pieces));
    }
    a.say(
        message("Associative array with {} items. Select it to change it in Properties, or use "
                "ARRAYEDIT.",
                reference.arr->item_count()));
}

}  // namespace

const Insert* array_at(const Document& document, EntityIndex index) {
    const Entity* entity = document.entity(index);
    const Insert* insert = entity ? entity->as<Insert>() : nullptr;
    return insert && insert->arr ? insert : nullptr;
}

Conversation change_array(EntityIndex index, std::size_t kind, ArrayIs is) {
    bool associative = true;
    for (;;) {
        Prompt next =
            ask::option("Select an option or press Enter to finish", options_of(kind, is));
        next.on_enter = Prompt::OnEnter::IsTaken;
        Answer a = co_await next;
        if (!array_at(a.document(), index)) co_return;
        if (a.enter() || a.chose("eXit")) {
            finish(a, index, associative);
            co_return;
        }
        if (a.chose("Base point")) {
            co_await ask_base(index);
        } else if (a.chose("ASsociative")) {
            Prompt whether = ask::option("Create associative array?", {"Yes", "No"}).or_enter();
            Answer b = co_await whether;
            if (!b.enter()) associative = b.chose("Yes");
        } else {
            co_await ask_values(index,
                                std::ranges::find(options, a.option(), &ArrayOption::keyword));
        }
    }
}

}  // namespace quv::commands
