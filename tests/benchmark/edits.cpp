#include <cstdio>

#include "model/edit.h"
#include "model/geometry/geom.h"
#include "stopwatch.h"

// Measures how long it takes to copy a drawing, to move all of its objects, and to undo and redo
// this move. The times should grow no faster than the number of objects.
//
//     cmake --build build/release --target benchmark_edits && build/release/bin/benchmark_edits
namespace quv {
namespace {

Document drawing_of(std::size_t count) {
    Document drawing;
    drawing.entities = EntityStore::build(count, [](std::size_t first, std::span<Entity> slots) {
        for (std::size_t i = 0; i < slots.size(); ++i) {
            const P at{static_cast<double>(first + i), 0};
            slots[i].id = first + i + 1;
            slots[i].geom = Line{at, at + P{1, 1}};
        }
    });
    return drawing;
}

void measure(std::size_t count) {
    Document drawing = drawing_of(count);
    const std::vector<EntityIndex> all =
        drawing.indices_matching([](const Entity&) { return true; });
    UndoRecord record;
    Document copy;
    const double copied = milliseconds([&] { copy = drawing; });
    const double moved = milliseconds([&] {
        EditContext edit(drawing, record);
        edit.change_entities(all, [](Entity& entity) {
            geom::transform_entity(entity, Affine::move({5, 5}));
        });
        record.close(drawing);
    });
    const double undone = milliseconds([&] { restore(drawing, record, Half::Before); });
    const double redone = milliseconds([&] { restore(drawing, record, Half::After); });
    std::printf("%9zu objects   copy %6.2f ms   move %6.1f ms   undo %6.1f ms   redo %6.1f ms\n",
                count, copied, moved, undone, redone);
}

}  // namespace
}  // namespace quv

int main() {
    for (const std::size_t count : {250'000, 500'000, 1'000'000, 2'000'000}) quv::measure(count);
}
