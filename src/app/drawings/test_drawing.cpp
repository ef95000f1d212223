/*
 * Fills a drawing with a square grid of simple shapes to measure how fast many objects are made
 * and shown. `add_objects` gets the grid size from `grid_side`, and tasks fill a vector through
 * `test_entity`, which depends on nothing but its arguments. The vector then enters the drawing in
 * a single edit, after which the view zooms to it and both times are told.
 */
#include "app/drawings/test_drawing.h"

#include <algorithm>
#include <cmath>
#include <string>

#include "app/app.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"

namespace quv::stress {
namespace {

constexpr double cell_size = 12;
constexpr std::uint64_t objects_in_cell = 6;

/// Returns the shape of test object number i. `corner` is the lower left corner of its cell.
Geom object_in_cell(std::uint64_t i, P corner) {
    const auto at = [&](double x, double y) { return corner + P{x, y}; };
    switch (i % objects_in_cell) {
        case 0:
            return Line{at(0, 0), at(10, 0)};
        case 1:
            return Line{at(0, 0), at(0, 10)};
        case 2:
            return Circle{at(5, 5), 3};
        case 3:
            return Arc{at(5, 5), 4, 0.25 * pi, 1.25 * pi};
        case 4:
            return Pline{{at(1, 1), at(9, 1), at(9, 9), at(1, 9)}, {0, 0.5, 0, 0}, true};
        default:
            return Text{at(2, 4.5), 1.5, 0, std::to_string(i / objects_in_cell)};
    }
}

}  // namespace

std::uint64_t grid_side(std::uint64_t count) {
    // 100 objects need 16.67 cells, whose root is 4.08, so the side is 5. A count of 0 gives 1,
    // because `test_entity` divides by the side.
    const double cells = static_cast<double>(count) / objects_in_cell;
    return std::max<std::uint64_t>(1, static_cast<std::uint64_t>(std::ceil(std::sqrt(cells))));
}

Entity test_entity(std::uint64_t i, std::uint64_t grid_side, std::uint32_t layer) {
    // With a side of 5, object 20 is in cell 3, has its corner at (36, 0) and is a circle, as 20 %
    // 6 is 2.
    const std::uint64_t cell = i / objects_in_cell;
    const P corner =
        P{static_cast<double>(cell % grid_side), static_cast<double>(cell / grid_side)} * cell_size;
    Entity entity;
    entity.id = i + 1;
    entity.layer = layer;
    entity.geom = object_in_cell(i, corner);
    return entity;
}

void add_objects(App& app, std::uint64_t count) {
    const auto in_seconds = [](platform::Seconds time) {
        return format_fixed_decimals(time.count(), 2);
    };
    const platform::Instant start = platform::now();
    platform::Instant generated = start;
    const bool added = app.edit("STRESS", [&](EditContext& edit) {
        edit.expect_entities(count);
        const std::uint64_t side = grid_side(count);
        const std::uint32_t layer = edit.document().current_layer;
        std::vector<Entity> made(count);
        // Each call writes only its own element of `made`, which already has its full size, so the
        // tasks need no lock.
        tasks::for_each_index(
            count, [&](std::size_t i) { made[i] = test_entity(i, side, layer); }, 4096);
        generated = platform::now();
        edit.add_entities(std::move(made));
    });
    if (!added) return;
    app.space().selection.clear();
    Space& on = app.space();
    on.view.zoom_box(on.scene.extents());
    app.say(
        message("Stress test: added {} objects ({} total) in {} s, prepared for the GPU in {} s "
                "({} chunks).",
                fmt_thousands(count), fmt_thousands(on.doc.entities.live_count()),
                in_seconds(generated - start), in_seconds(platform::now() - generated),
                on.scene.chunks().size()));
}

}  // namespace quv::stress
