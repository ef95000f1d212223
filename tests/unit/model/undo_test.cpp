/*
 * Edits drawings through an EditContext and checks that undo and redo lead back to exactly the
 * same states. The context writes what it changes into an UndoRecord, which is closed and pushed
 * on an UndoStack; undo and redo then move it between the two deques of that stack and restore its
 * Before or After half. States are compared as text. Further tests cover the stack itself: how
 * steps of one EditRun are reopened or joined, and how old steps are dropped by number and by
 * size. The last test needs no stack and looks at what a context gives to new entities.
 */
#include <gtest/gtest.h>

#include <functional>
#include <numeric>
#include <random>

#include "base/json.h"
#include "model/edit.h"
#include "model/settings.h"

namespace quv {
namespace {

// Both ends have the same x, so one number is enough to tell which line an entity holds.
Geom line_at(double x) { return Line{{x, 0}, {x, 1}}; }

/// Returns the entities and tables of a drawing as text, so that two states can be compared.
std::string state(const Document& document) {
    std::string text;
    // The index is part of the text, so an entity that came back in another slot would count as a
    // difference.
    document.entities.for_each([&](EntityIndex index, const Entity& entity) {
        text += std::to_string(index) + " " + std::to_string(entity.id) + " " +
                record_text(entity.geom) + "\n";
    });
    for (const Layer& layer : document.layers) text += layer.name + " ";
    text += std::to_string(document.current_layer) + "\n";
    for (const auto& [key, value] : document.settings.entries()) text += key + json_text(value);
    // Blocks and layouts count by name only. That is enough here, because the edits that are
    // compared add or remove whole ones.
    for (const BlockMap::Entry& entry : document.blocks) text += "\n" + entry.name;
    for (const Layout& layout : document.layouts) text += "\n" + layout.name;
    return text;
}

// A document with its undo stack, driven the way a program would drive them: one call of step()
// for one undoable edit.
class Drawing {
  public:
    Document doc;
    UndoStack steps;

    // The record comes by value, so a caller can pass a fresh one with a label, run or sheet, or
    // one that was reopened. It is closed after the change, when the document holds the state that
    // a redo must bring back. An edit that records nothing pushes no step.
    Changes step(const std::function<void(EditContext&)>& change, UndoRecord record = {}) {
        EditContext context(doc, record);
        change(context);
        const Changes changes = context.take_changes();
        record.close(doc);
        if (!record.empty()) steps.push(std::move(record));
        return changes;
    }
    Changes undo() { return travel(steps.undo, steps.redo, Half::Before); }
    Changes redo() { return travel(steps.redo, steps.undo, Half::After); }

  private:
    // Moves the newest record to the other deque first and restores from its new place, since the
    // old place is gone after pop_back(). `from` must not be empty.
    Changes travel(std::deque<UndoRecord>& from, std::deque<UndoRecord>& to, Half half) {
        to.push_back(std::move(from.back()));
        from.pop_back();
        return restore(doc, to.back(), half);
    }
};

TEST(Undo, EveryKindOfEditComesBackAndGoesAgain) {
    Drawing d;
    // The lines take the slots 0 to 3, which the edits below refer to by number.
    d.step([](EditContext& e) {
        for (int i = 0; i < 4; ++i) e.add_new_entity(line_at(i));
    });
    std::vector<std::string> states{state(d.doc)};
    // The order matters, as later edits build on earlier ones. Slot 1 is erased and later filled
    // again by replace_entity. Slot 8 lies behind the five slots in use by then, so the store must
    // grow and leave a gap. "Walls" becomes layer 2, which is then made current, and "grid" and
    // "Door" must exist before they can be removed.
    const std::vector<std::function<void(EditContext&)>> edits{
        [](EditContext& e) {
            e.add_new_entity(Circle{{1, 2}, 3});
        },
        [](EditContext& e) { e.erase_entity(1); },
        [](EditContext& e) { e.set_geom(2, line_at(9)); },
        [](EditContext& e) { e.replace_entity(1, e.new_entity(line_at(5))); },
        [](EditContext& e) { e.replace_entity(8, e.new_entity(line_at(8))); },
        [](EditContext& e) { e.layers_mut().emplace_back().name = "Walls"; },
        [](EditContext& e) { e.set_current_layer(2); },
        [](EditContext& e) { setting::set(e, "grid", 5.0); },
        [](EditContext& e) { e.erase_setting("grid"); },
        [](EditContext& e) { e.put_block("Door", Block{}); },
        [](EditContext& e) { e.put_block("Door", std::nullopt); },
        [](EditContext& e) { e.layouts_mut().emplace_back().name = "Sheet"; },
    };
    for (const auto& edit : edits) {
        d.step(edit);
        states.push_back(state(d.doc));
        // An edit that left the text unchanged would make the comparisons below meaningless for
        // it.
        EXPECT_NE(states.back(), states[states.size() - 2]);
    }
    // states[0] is the drawing before the edits and states[i + 1] the one after edit i. So taking
    // back edit i must give states[i].
    for (std::size_t i = edits.size(); i-- > 0;) {
        d.undo();
        ASSERT_EQ(state(d.doc), states[i]) << "undoing " << i;
    }
    for (std::size_t i = 1; i <= edits.size(); ++i) {
        d.redo();
        ASSERT_EQ(state(d.doc), states[i]) << "redoing " << i;
    }
}

TEST(Undo, ManySlotsInAnyMixtureOfEdits) {
    // Some of these edits change so many entities of a page that the undo step stores the whole
    // page. Others change only a few entities.
    Drawing d;
    // Two full pages and 100 slots of a third, so that full and partly filled pages both occur.
    const std::size_t count = 2 * EntityStore::page_size + 100;
    d.step([&](EditContext& e) {
        for (std::size_t i = 0; i < count; ++i) e.add_new_entity(line_at(double(i)));
    });
    // The fixed seed makes a failure repeatable.
    std::mt19937 random(7);
    // Returns n different indices in random order, by shuffling all of them and keeping the first
    // n. n must not exceed `count`, or resize() would append zeros and so repeat index 0.
    const auto some = [&](std::size_t n) {
        std::vector<EntityIndex> indices(count);
        std::iota(indices.begin(), indices.end(), 0);
        std::shuffle(indices.begin(), indices.end(), random);
        indices.resize(n);
        return indices;
    };
    // The new geometry depends on the old one, so a change applied twice or left out shows in the
    // text. The cast needs no check, because this test creates nothing but lines.
    const auto shift = [](Entity& entity) {
        const Line line = *entity.as<Line>();
        entity.geom = Line{line.a + P{1, 0}, line.b};
    };
    std::vector<std::string> states{state(d.doc)};
    // For n = 1, n / 2 and n / 3 are 0: one slot is passed to `shift` and one line is added. For n
    // = count, half of the slots are erased and then all are passed to change_entities, including
    // those that are empty by now.
    for (const std::size_t n : {1UL, count, 500UL, count, 5000UL, 3UL, count - 1}) {
        d.step([&](EditContext& e) {
            for (const EntityIndex i : some(n / 2)) e.erase_entity(i);
            e.change_entities(some(n), shift);
            for (const EntityIndex i : some(n / 3)) e.replace_entity(i, e.new_entity(line_at(-1)));
            e.add_new_entity(line_at(0.5));
        });
        states.push_back(state(d.doc));
    }
    // The second round uses records that have already been restored in both directions, so it
    // shows that restoring doesn't spoil them.
    for (int round = 0; round < 2; ++round) {
        for (std::size_t i = states.size() - 1; i-- > 0;) {
            d.undo();
            // Compares inside ASSERT_TRUE, because ASSERT_EQ would print two texts of thousands of
            // lines on a failure.
            ASSERT_TRUE(state(d.doc) == states[i]) << "undoing " << i;
        }
        for (std::size_t i = 1; i < states.size(); ++i) {
            d.redo();
            ASSERT_TRUE(state(d.doc) == states[i]) << "redoing " << i;
        }
    }
}

TEST(Undo, UndoneAndErasedObjectsTakeNoRoom) {
    constexpr std::size_t page = EntityStore::page_size, many = 3 * page;
    // Counts the pages that are not the common empty page, so pages whose entities are all gone
    // don't count.
    const auto fresh_pages = [](const Document& doc) {
        std::size_t count = 0;
        for (std::size_t i = 0; i < doc.entities.page_count(); ++i) {
            count += !doc.entities.page(i).same(EntityStore::empty_page());
        }
        return count;
    };
    const auto add_many = [](EditContext& e) {
        for (std::size_t i = 0; i < many; ++i) e.add_new_entity(line_at(static_cast<double>(i)));
    };
    Drawing d;
    // This line stays in slot 0 through everything below, which is why one slot remains after an
    // undo.
    d.step([](EditContext& e) { e.add_new_entity(line_at(-1)); });
    const std::string before = state(d.doc);
    d.step(add_many);
    const std::string after = state(d.doc);
    for (int i = 0; i < 3; ++i) {
        d.undo();
        EXPECT_EQ(d.doc.entities.size(), 1U);
        EXPECT_EQ(state(d.doc), before);
        d.redo();
        EXPECT_EQ(state(d.doc), after);
    }
    d.undo();
    // The undone step had used the slots 1 to `many`. The new step must fill these again instead
    // of appending, so the size is `many + 1` and not `2 * many + 1`.
    d.step(add_many);
    EXPECT_EQ(d.doc.entities.size(), many + 1) << "the slots are used again";

    // 3 * page + 1 slots need a fourth page for the last one.
    EXPECT_EQ(fresh_pages(d.doc), 4U);
    // Empties the second and third page completely. The first page and the last one, which holds
    // only slot `many`, remain, so two pages are left that take room.
    d.step([](EditContext& e) {
        for (std::size_t i = page; i < many; ++i) e.erase_entity(i);
    });
    EXPECT_EQ(d.doc.entities.size(), many + 1) << "the last object keeps its number";
    EXPECT_EQ(fresh_pages(d.doc), 2U);
}

TEST(Undo, ChangesNameWhatWasTouched) {
    Drawing d;
    Changes changes = d.step([](EditContext& e) {
        const EntityIndex i = e.add_new_entity(line_at(1));
        e.set_geom(i, line_at(2));
        e.set_geom(70, line_at(2));  // no entity has this index, so nothing happens
        e.erase_entity(70);
    });
    // Slot 0 was touched by two calls, the adding and the set_geom. Once settled, the list names
    // it a single time.
    changes.settle();
    EXPECT_EQ(changes.slots, std::vector<EntityIndex>{0});
    EXPECT_FALSE(changes.settings || changes.layers || changes.blocks || changes.layouts);
    // A step without edits reports nothing and must not reach the stack either, or the user would
    // have to undo something invisible.
    EXPECT_TRUE(d.step([](EditContext&) {}).none());
    EXPECT_EQ(d.steps.undo.size(), 1U);

    d.step([](EditContext& e) { setting::set(e, "grid", 5.0); });
    // The changes of an undo name what the restoring touched: first only the settings, then only
    // slot 0.
    const Changes undone = d.undo();
    EXPECT_TRUE(undone.settings);
    EXPECT_TRUE(undone.slots.empty());
    EXPECT_EQ(d.undo().slots, std::vector<EntityIndex>{0});
    EXPECT_EQ(d.doc.entities.live_count(), 0U);
}

TEST(Undo, AReopenedStepTakesInWhatFollows) {
    Drawing d;
    d.step([](EditContext& e) {
        e.add_new_entity(line_at(1));
        e.add_new_entity(line_at(2));
    });
    const std::string before = state(d.doc);
    // A default EditRun is a run of its own. That is why reopen() below refuses another EditRun().
    const EditRun run;
    d.step([](EditContext& e) { e.set_geom(0, line_at(3)); }, {.run = run});
    EXPECT_FALSE(d.steps.reopen(EditRun(), {}));
    // The run is the right one, but the step was made without a sheet, so it can't be continued on
    // layout 1.
    EXPECT_FALSE(d.steps.reopen(run, LayoutNumber{1}));
    // The reopened record already holds slot 0 as it was at x = 1. The second change moves it from
    // 3 to 4, and the single undo must still lead back to 1, not to 3.
    d.step(
        [](EditContext& e) {
            e.set_geom(0, line_at(4));
            e.set_geom(1, line_at(5));
        },
        *d.steps.reopen(run, {}));
    const std::string after = state(d.doc);

    d.undo();
    EXPECT_EQ(state(d.doc), before);
    d.redo();
    EXPECT_EQ(state(d.doc), after);
}

TEST(UndoStack, JoinsTheStepsOfARun) {
    Drawing d;
    d.step([](EditContext& e) {
        for (int i = 0; i < 6000; ++i) e.add_new_entity(line_at(i));
    });
    const std::string before = state(d.doc);
    const EditRun run;
    std::mt19937 random(7);
    // Slots up to 6499 go beyond the 6000 lines and those added later, so some edits meet missing
    // or erased entities.
    const auto any_slot = [&] { return static_cast<EntityIndex>(random() % 6500); };
    for (int i = 0; i < 300; ++i) {
        d.step(
            [&](EditContext& e) {
                e.add_new_entity(line_at(i));
                e.set_geom(any_slot(), line_at(-i));
                e.erase_entity(any_slot());
                // Every fiftieth step changes the looks of up to 3000 neighbouring entities and
                // the others of none. So the join has to merge large steps with small ones.
                std::vector<EntityIndex> many(i % 50 == 0 ? 3000 : 0);
                std::iota(many.begin(), many.end(), any_slot() / 2);
                e.change_looks(many, [&](Entity& entity) { entity.dorder = i; });
                // Only a few steps touch the setting (0, 100, 200) or the layers (1, 101, 201).
                // The joined step must still take their first state from before the run and their
                // last from after it.
                if (i % 100 == 0) setting::set(e, "grid", i + 1.0);
                if (i % 100 == 1) e.layers_mut().emplace_back().name = std::to_string(i);
            },
            {.label = "Run", .run = run});
    }
    const std::string after = state(d.doc);
    d.steps.join(run);
    // The step that added the 6000 lines has no run and stays separate. The 300 others have become
    // one.
    EXPECT_EQ(d.steps.undo.size(), 2u);
    for (int i = 0; i < 2; ++i) {
        d.undo();
        EXPECT_EQ(state(d.doc), before);
        d.redo();
        EXPECT_EQ(state(d.doc), after);
    }
}

/// Steps on different layouts must keep their order. Suppose that a block reference was erased, and
/// then its block was purged. If UNDO took back the first step before the second one, the reference
/// would have no block.
TEST(UndoStack, JoinsStepsInTheirOrder) {
    Drawing d;
    const EditRun run;
    // `model` is left empty, which is how a step without a layout is marked.
    const std::optional<LayoutNumber> model, sheet = 1;
    for (const auto& place : {sheet, model, model, sheet, sheet, model}) {
        d.step([](EditContext& e) { e.add_new_entity(line_at(0)); }, {.sheet = place, .run = run});
    }
    // Only neighbours with the same place may merge: of sheet, model, model, sheet, sheet, model,
    // the two pairs join and four steps remain.
    d.steps.join(run);
    std::vector<std::optional<LayoutNumber>> places;
    for (const UndoRecord& step : d.steps.undo) places.push_back(step.sheet);
    EXPECT_EQ(places, (std::vector{sheet, model, sheet, model}));
}

TEST(UndoStack, KeepsTheNewestSteps) {
    Drawing d;
    for (std::size_t i = 0; i < UndoStack::limit + 5; ++i) {
        d.step([](EditContext& e) { e.add_new_entity(line_at(1)); });
    }
    EXPECT_EQ(d.steps.undo.size(), UndoStack::limit);
    // Once something else is edited after an undo, the undone step no longer fits the drawing, so
    // the push must drop it.
    d.undo();
    d.step([](EditContext& e) { e.erase_entity(0); });
    EXPECT_TRUE(d.steps.redo.empty());
}

TEST(UndoStack, LetsGoOfTheOldestStepsOfAllDrawings) {
    constexpr std::size_t many = 2 * EntityStore::page_size;
    // Counts up with each call, so that a step moves the lines to a new x.
    auto move_all = [to = 0](EditContext& e) mutable {
        ++to;
        for (std::size_t i = 0; i < many; ++i) e.set_geom(i, line_at(to));
    };
    Drawing large, small;
    large.step([](EditContext& e) {
        for (std::size_t i = 0; i < many; ++i) e.add_new_entity(line_at(0));
    });
    small.step([](EditContext& e) { e.add_new_entity(line_at(0)); });
    // std::ref keeps one counter for all six steps. A std::function made from the lambda itself
    // would copy it, and each step would move the lines to x = 1.
    for (int i = 0; i < 6; ++i) large.step(std::ref(move_all));
    const std::size_t one = large.steps.undo.back().bytes_before;
    // The step must count at least the entities it has to remember, but less than twice as much.
    EXPECT_GE(one, many * sizeof(Entity));
    EXPECT_LT(one, 2 * many * sizeof(Entity));

    UndoStack* const stacks[] = {&large.steps, &small.steps};
    // Room for three and a half large steps: three of the moves stay and the fourth no longer
    // fits.
    keep_within(stacks, 3 * one + one / 2);
    EXPECT_EQ(large.steps.undo.size(), 3U);
    keep_within(stacks, 0);
    EXPECT_EQ(large.steps.undo.size(), 1U);
    EXPECT_EQ(small.steps.undo.size(), 1U) << "each keeps its newest";
}

TEST(Undo, LeavesTheLayerThatWasChosenSince) {
    Drawing d;
    d.step([](EditContext& e) { e.layers_mut().emplace_back().name = "Walls"; });
    d.step([](EditContext& e) { e.layers_mut()[2].locked = true; });
    // Set directly and not through an EditContext, so no undo step knows about this choice.
    d.doc.current_layer = 2;
    d.undo();
    EXPECT_EQ(d.doc.current_layer, 2U);
    // Without "Walls" only the layers 0 and 1 exist. Index 2 would point behind them, so the
    // current layer falls back to 0.
    d.undo();
    EXPECT_EQ(d.doc.current_layer, 0U) << "that layer is gone";
}

TEST(EditContext, NewEntitiesTakeTheCurrentProperties) {
    Document doc;
    doc.layer_index_or_add("Walls");
    doc.current_layer = 2;
    doc.set_current_props({.color = Color::aci(3), .lt = std::uint8_t{4}, .lw = std::int16_t{25}});
    doc.settings.set_text("textStyle", "Notes");
    // Leaves two numbers: the line takes the largest but one and the text takes the largest.
    doc.next_id = ~std::uint64_t{0} - 1;
    UndoRecord record;
    EditContext context(doc, record);
    const Entity line = *doc.entity(context.add_new_entity(line_at(1)));
    EXPECT_EQ(line.layer, 2U);
    EXPECT_EQ(line.color, Color::aci(3));
    EXPECT_EQ(line.lt, 4);
    EXPECT_EQ(line.lw, 25);
    // The text style is a matter for texts, so the line gets no property from it.
    EXPECT_FALSE(line.props.present());
    const Entity text = *doc.entity(context.add_new_entity(Text{.s = "x"}));
    EXPECT_EQ(text.props.text("textStyle"), "Notes");
    EXPECT_EQ(text.id, ~std::uint64_t{0});
    // The next id stays at the largest possible number. It must not start again at 0.
    EXPECT_EQ(doc.entity(context.add_part(text, line_at(2)))->id, ~std::uint64_t{0});
}

}  // namespace
}  // namespace quv
