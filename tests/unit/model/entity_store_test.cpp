/*
 * Checks that a store of entities keeps its indices fixed: erasing empties a slot without closing
 * the gap, and writing past the end adds empty slots in between. Each test entity is a line whose
 * x coordinate holds its number, so reading x back shows which entity stands in a slot. The last
 * test fills several pages and edits a copy, which must not change the source.
 */
#include "model/entity_store.h"

#include <gtest/gtest.h>

namespace quv {
namespace {

Entity line_at(double x) {
    Entity entity;
    entity.geom = Line{{x, 0}, {x, 1}};
    return entity;
}
// Works for filled slots only: `at` returns null for an empty slot, and the pointer isn't tested
// here.
double x_of(const EntityStore& store, std::size_t index) {
    return store.at(index)->as<Line>()->a.x;
}

TEST(EntityStore, ErasingLeavesTheOtherSlotsInPlace) {
    EntityStore store;
    for (int i = 0; i < 3; ++i) store.append(line_at(i));
    const std::optional<Entity> erased = store.put(1, std::nullopt);
    ASSERT_TRUE(erased);
    EXPECT_EQ(erased->as<Line>()->a.x, 1);
    EXPECT_EQ(store.at(1), nullptr);
    EXPECT_EQ(store.at(3), nullptr);
    EXPECT_EQ(x_of(store, 2), 2);
    EXPECT_EQ(store.size(), 3U);
    // The slot is already empty, so a second erase returns nothing and the live count falls from 3
    // to 2 just once.
    EXPECT_FALSE(store.put(1, std::nullopt));
    EXPECT_EQ(store.live_count(), 2U);
}

TEST(EntityStore, GrowsWithEmptySlots) {
    EntityStore store;
    store.put(EntityStore::page_size + 5, line_at(7));
    EXPECT_EQ(store.size(), EntityStore::page_size + 6);
    EXPECT_EQ(store.live_count(), 1U);
    std::vector<EntityIndex> visited;
    store.for_each([&](EntityIndex index, const Entity&) { visited.push_back(index); });
    EXPECT_EQ(visited, std::vector<EntityIndex>{EntityStore::page_size + 5});
}

TEST(EntityStore, EditingACopyLeavesTheSourceAlone) {
    // Seven slots short of three full pages, so the last page is only partly filled.
    const std::size_t count = 3 * EntityStore::page_size - 7;
    const EntityStore source =
        EntityStore::build(count, [](std::size_t first, std::span<Entity> slots) {
            // `first` is the store index of slots[0], so entity n gets x = n in whichever run of
            // slots it is built.
            for (std::size_t i = 0; i < slots.size(); ++i) slots[i] = line_at(double(first + i));
        });
    ASSERT_EQ(source.live_count(), count);

    EntityStore copy = source;
    copy.put(4, std::nullopt);
    std::vector<EntityIndex> odd;
    // The list also contains some indices beyond the end of the store.
    for (EntityIndex i = 1; i < count + 10; i += 2) odd.push_back(i);
    copy.edit_all(odd, [](EntityIndex index, Entity& entity) {
        EXPECT_EQ(entity.as<Line>()->a.x, index);
        entity = line_at(-1);
    });

    for (std::size_t i = 0; i < count; ++i) {
        ASSERT_EQ(x_of(source, i), i);
        if (i == 4) continue;
        ASSERT_EQ(x_of(copy, i), i % 2 == 1 ? -1 : double(i));
    }
    EXPECT_EQ(source.live_count(), count);
    EXPECT_EQ(copy.live_count(), count - 1);
}

}  // namespace
}  // namespace quv
