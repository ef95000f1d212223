#include <algorithm>
#include <chrono>
#include <cstdio>

#include "app/app.h"
#include "app/drawings/tabs.h"
#include "app/pointer/pointer.h"

// Measures how long the program searches for the object under the pointer: among a million short
// lines, and among thousands of long objects whose bounding boxes all contain the pointer.
//
//     tests/benchmark/run
namespace quv {
namespace {

constexpr double side = 20'000;  // side of each drawing; the pointer moves in the middle

using Objects = std::vector<Entity>;

void add(Objects& objects, Geom geom) {
    Entity& entity = objects.emplace_back();
    entity.id = objects.size();
    entity.geom = std::move(geom);
}

Objects short_lines(std::size_t count) {
    Objects objects;
    const auto row = static_cast<std::size_t>(std::sqrt(count));
    const double step = side / static_cast<double>(row);
    for (std::size_t i = 0; i < count; ++i) {
        const P at{static_cast<double>(i % row) * step, static_cast<double>(i / row) * step};
        add(objects, Line{at, at + P{step, step} * 0.8});
    }
    return objects;
}

/// Returns parallel lines that cross the whole drawing, like those of an exploded hatch.
Objects slanting_lines(std::size_t count) {
    Objects objects;
    for (std::size_t i = 0; i < count; ++i) {
        const double x = side * (2 * static_cast<double>(i) / static_cast<double>(count) - 1);
        add(objects, Line{{std::max(x, 0.0), std::max(-x, 0.0)},
                          {std::min(x + side, side), std::min(side - x, side)}});
    }
    return objects;
}

/// Returns the contour lines of a hill. Each line surrounds all higher ones.
Objects contour_lines(std::size_t count) {
    constexpr std::size_t points = 400;
    Objects objects;
    for (std::size_t i = 0; i < count; ++i) {
        const double radius = side / 2 * static_cast<double>(i + 1) / static_cast<double>(count);
        std::vector<P> line(points);
        for (std::size_t k = 0; k < points; ++k) {
            const double turn = 2 * pi * static_cast<double>(k) / points;
            line[k] =
                P{side / 2, side / 2} + at_angle(turn) * radius * (1 + std::sin(turn * 9) / 50);
        }
        add(objects, Pline{std::move(line), {}, true});
    }
    return objects;
}

Document drawing_of(const Objects& objects) {
    Document drawing;
    for (const Entity& entity : objects) drawing.push_entity(entity);
    drawing.next_id = objects.size() + 1;
    return drawing;
}

Document in_a_block(Objects objects) {
    Block block;
    block.entities = std::move(objects);
    Document drawing;
    drawing.blocks.put("plan", Shared<Block>(std::move(block)));
    Objects reference;
    add(reference, Insert{.name = "plan"});
    drawing.push_entity(reference[0]);
    return drawing;
}

struct Times {
    double median = 0, longest = 0;
    std::size_t found = 0;  // number of places, out of a hundred, with an object
};

Times move_over(App& app) {
    using namespace std::chrono;
    std::vector<double> times;
    Times result;
    for (int i = 0; i < 100; ++i) {
        app.cursor->pointer =
            ScreenPoint{static_cast<float>(200 + 5.37 * i), static_cast<float>(380 + 1.91 * i)};
        const auto start = steady_clock::now();
        pointer::follow(app);
        times.push_back(duration<double, std::milli>(steady_clock::now() - start).count());
        result.found += app.cursor->hovered || app.cursor->point.snapped_to_object();
    }
    times.erase(times.begin());  // the first search fills caches for the later ones
    std::ranges::sort(times);
    result.median = times[times.size() / 2];
    result.longest = times.back();
    return result;
}

void measure(const char* name, const Document& drawing) {
    App app;
    tabs::open(app, std::make_unique<Drawing>(drawing));
    Space& space = app.space();
    space.scene.rebuild(space.doc, {});
    space.view.canvas = {0, 0, 1000, 1000};
    space.view.look_at({side / 2, side / 2}, 1);
    const Times pick = move_over(app);
    app.start("LINE", {P{-50, 20}});
    const Times snap = move_over(app);
    std::printf("%-28s %8.3f %8.3f %5zu %12.3f %8.3f %5zu\n", name, pick.median, pick.longest,
                pick.found, snap.median, snap.longest, snap.found);
}

}  // namespace
}  // namespace quv

int main() {
    using namespace quv;
    std::printf("%-28s %23s %26s\n", "milliseconds", "pick: usual longest found", "snap");
    measure("a million lines", drawing_of(short_lines(1'000'000)));
    measure("6,000 slanting lines", drawing_of(slanting_lines(6'000)));
    measure("a million slanting lines", drawing_of(slanting_lines(1'000'000)));
    measure("1,600 contour lines", drawing_of(contour_lines(1'600)));
    measure("20,000 contour lines", drawing_of(contour_lines(20'000)));
    measure("5,000 of them in a block", in_a_block(contour_lines(5'000)));
}
