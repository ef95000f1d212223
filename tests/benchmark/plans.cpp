#include <algorithm>
#include <cstdio>
#include <limits>

#include "app/app.h"
#include "app/drawings/tabs.h"
#include "app/pointer/picking.h"
#include "app/pointer/pointer.h"
#include "stopwatch.h"

// Measures whether a large attached drawing takes longer than the same objects in the drawing
// itself. Also checks that both show the same: compares the total length of their lines and the
// total area of their fills.
//
//     tests/benchmark/run
namespace quv {
namespace {

using Objects = std::vector<Entity>;

// All lengths are in metres. The town is square and has a street after every five lots.
constexpr double lot = 40, street = 30;
constexpr int lots_in_row = 150, lots_between_streets = 5;
constexpr double place_of(int i) { return i * lot + i / lots_between_streets * street; }
constexpr double side = place_of(lots_in_row);

void add(Objects& objects, Geom geom) {
    Entity& entity = objects.emplace_back();
    entity.id = objects.size();
    entity.geom = std::move(geom);
}

/// Puts the last object above all others. Wipeouts and the objects that lie on them need this.
void put_on_top(Objects& objects) { objects.back().dorder = static_cast<int>(objects.size()); }

enum class Covers : bool { None, InTreesAndBelowNumbers };

Block tree(Covers covers) {
    Block block;
    if (covers != Covers::None) add(block.entities, Wipeout{{{-1, -1}, {1, -1}, {1, 1}, {-1, 1}}});
    add(block.entities, Circle{{0, 0}, 2});
    add(block.entities, Donut{{0, 0}, 0, 0.5});
    for (int i = 0; i < 6; ++i) add(block.entities, Line{{0, 0}, at_angle(i * pi / 3) * 2});
    return block;
}

/// Adds a house with rooms and hatched walls, a fence, a number and trees.
void add_lot(Objects& objects, P at, int number, Covers covers) {
    const auto box = [&](P from, P to) {
        return std::vector<P>{at + from, at + P{to.x, from.y}, at + to, at + P{from.x, to.y}};
    };
    Hatch walls;
    walls.pattern = "ANSI31";
    walls.scale = 0.1;
    walls.loops = {box({8, 8}, {24, 20}), box({8.5, 8.5}, {23.5, 19.5})};
    add(objects, Shared<Hatch>(walls));
    for (const auto& loop : walls.loops) add(objects, Pline{loop, {}, true});
    add(objects, Line{at + P{14, 8.5}, at + P{14, 19.5}});
    add(objects, Line{at + P{14, 13}, at + P{23.5, 13}});
    add(objects, Arc{at + P{14, 13}, 1, 0, pi / 2});
    add(objects, Pline{box({1, 1}, {39, 39}), {}, true});
    if (covers != Covers::None) {
        add(objects, Wipeout{box({14.5, 14.5}, {21, 17})});
        put_on_top(objects);
    }
    add(objects, Text{at + P{15, 15}, 1.5, 0, std::to_string(number)});
    if (covers != Covers::None) put_on_top(objects);
    for (const P tree : {P{30, 8}, P{30, 16}, P{30, 24}, P{12, 30}, P{20, 30}}) {
        add(objects, Insert{.name = "tree", .p = at + tree});
        if (covers != Covers::None) put_on_top(objects);
    }
}

Objects town(Covers covers) {
    Objects objects;
    for (int i = 0; i < lots_in_row * lots_in_row; ++i) {
        add_lot(objects, {place_of(i % lots_in_row), place_of(i / lots_in_row)}, i + 1, covers);
    }
    add(objects,
        Pline{{{-street, -street}, {side, -street}, {side, side}, {-street, side}}, {}, true});
    return objects;
}

Document drawing_of(const Objects& objects, Covers covers) {
    Document drawing;
    drawing.blocks.put("tree", Shared<Block>(tree(covers)));
    for (const Entity& entity : objects) drawing.push_entity(entity);
    drawing.next_id = objects.size() + 1;
    return drawing;
}

Document attached(Objects objects, Covers covers) {
    Objects reference;
    add(reference, Insert{.name = "plan"});
    Document drawing = drawing_of(reference, covers);
    Block plan;
    plan.kept.set_text("xrefPath", "plan.quvcad");
    plan.entities = std::move(objects);
    drawing.blocks.put("plan", Shared<Block>(std::move(plan)));
    return drawing;
}

/// Measures how long actions of a user take on a plan, in milliseconds.
class Bench {
  public:
    explicit Bench(const Document& drawing) {
        tabs::open(app_, std::make_unique<Drawing>(drawing));
        space().scene.rebuild(space().doc, {});
        space().view.canvas = {0, 0, 1600, 900};
    }

    struct Frames {
        double longest = 0, together = 0;
    };
    /// Zooms from the whole town to one house. Each step doubles the scale.
    Frames zoom() {
        Frames frames;
        for (double scale = 900 / side; scale < 30; scale *= 2) look_at(town_hall, scale, frames);
        return frames;
    }
    /// Pans along a street, past all its houses.
    Frames pan() {
        Frames before, frames;
        look_at({0, town_hall.y}, 30, before);
        for (int i = 1; i <= lots_in_row; ++i) look_at({place_of(i), town_hall.y}, 30, frames);
        return frames;
    }
    double pick() {
        Frames before;
        look_at(town_hall, 8, before);
        double longest = 0;
        for (int i = 0; i < 50; ++i) {
            app_.cursor->pointer = {static_cast<float>(300 + 19 * i), 400};
            const double time = milliseconds([&] { pointer::follow(app_); });
            // The first search is left out, because it fills caches for the later ones.
            if (i > 0) longest = std::max(longest, time);
        }
        return longest;
    }
    /// Clicks with HATCH into a room of each of five houses. Returns the longest time.
    double hatch(double scale, P away = {10, 10}) {
        Frames before;
        look_at(town_hall, scale, before);
        app_.start("HATCH");
        double longest = 0;
        for (int i = 0; i < 5; ++i) {
            const P room = town_hall + P(i * lot, 0) + away;
            const double time = milliseconds([&] { app_.feed(room); });
            if (i > 0) longest = std::max(longest, time);
        }
        app_.cancel();
        return longest;
    }
    /// Clicks with HATCH into the streets. They are one area, which surrounds all lots.
    double hatch_streets() {
        Frames before;
        look_at(town_hall, 8, before);
        app_.start("HATCH");
        app_.feed(town_hall + P(10, 10));  // fills caches for the click that is measured
        const double time = milliseconds([&] { app_.feed(town_hall - P(street / 2, street / 2)); });
        app_.cancel();
        return time;
    }
    /// Selects the objects between a corner and the middle of the town. Each call uses another zoom
    /// than the last one, so it can't reuse cached results.
    double select_across() {
        Frames before;
        look_at(town_hall, scale_ = scale_ == 0.2 ? 0.3 : 0.2, before);
        const BBox half{{-street, -street}, town_hall + P(10.3, 10.7)};
        return milliseconds(
            [&] { picking::in_window(space(), {}, half, picking::Window::Crossing); });
    }
    /// Clicks on a wall with DIM. Each call uses another zoom than the last one, so it can't reuse
    /// cached results.
    double dimension() {
        Frames before;
        look_at(town_hall, scale_ = scale_ == 8 ? 9 : 8, before);
        app_.start("DIM");
        const double time = milliseconds([&] { app_.feed(town_hall + P(14, 10)); });
        app_.cancel();
        return time;
    }
    double explode_block() {
        make_block();
        EntityIndex reference = static_cast<EntityIndex>(space().doc.entities.size());
        while (!space().doc.entity(--reference)) {
        }
        return milliseconds([&] { app_.start("EXPLODE", {Picks{reference}}); });
    }
    double make_block() {
        const P beside{-100, -100};
        Picks line;
        app_.edit("LINE", [&](EditContext& edit) {
            line = {edit.add_new_entity(Line{beside, beside + P{9, 9}})};
        });
        const std::string name = "Made " + std::to_string(++made_);
        return milliseconds([&] { app_.start("BLOCK", {name, beside, line, Enter{}}); });
    }
    /// Returns the length of all lines and the area of all fills that are in view at the town hall.
    std::pair<double, double> ink() {
        Frames before;
        look_at(town_hall, 8, before);
        const BBox seen = space().view.visible();
        double lines = 0, fills = 0;
        for (const SceneChunk& chunk : space().scene.chunks()) {
            std::vector<P> points;
            const auto at = [&](std::size_t i, const auto& vertices) {
                return chunk.origin + P{vertices[i].x, vertices[i].y};
            };
            for (std::size_t i = 0; i + 1 < chunk.plain_lines->size(); i += 2) {
                const P a = at(i, *chunk.plain_lines), b = at(i + 1, *chunk.plain_lines);
                if (seen.contains(midpoint(a, b))) lines += distance(a, b);
            }
            for (std::size_t i = 0; i + 2 < chunk.fills->size(); i += 3) {
                const P a = at(i, *chunk.fills), b = at(i + 1, *chunk.fills),
                        c = at(i + 2, *chunk.fills);
                if (seen.contains(a)) fills += std::abs(cross(b - a, c - a)) / 2;
            }
        }
        return {lines, fills};
    }

  private:
    static constexpr P town_hall{place_of(75), place_of(75)};

    Space& space() { return app_.space(); }
    void look_at(P center, double scale, Frames& frames) {
        space().view.center = center;
        space().view.scale = scale;
        const Scene::SeenArea area{space().view.visible(), pixel_share / scale};
        for (bool more = true; more;) {
            const double frame = milliseconds([&] {
                more = space().scene.tessellate_pending(space().doc, {&area, 1},
                                                        platform::Seconds(0.012));
            });
            frames.longest = std::max(frames.longest, frame);
            frames.together += frame;
        }
    }

    App app_;
    double scale_ = 0;
    int made_ = 0;
};

}  // namespace
}  // namespace quv

int main() {
    using namespace quv;
    for (const Covers covers : {Covers::None, Covers::InTreesAndBelowNumbers}) {
        const Objects objects = town(covers);
        Bench benches[]{Bench(drawing_of(objects, covers)), Bench(attached(objects, covers))};
        std::printf(
            "%-34s %10s %10s\n",
            covers == Covers::None ? "milliseconds" : "\nwith wipeouts in trees, below numbers",
            "loose", "attached");
        const auto compare = [&](const char* what, const auto& measure) {
            double best[2];
            for (double& time : best) time = std::numeric_limits<double>::infinity();
            // Measures both drawings in turns. So a moment in which other programs slow down the
            // machine doesn't affect only one of them.
            for (int again = 0; again < 3; ++again) {
                for (int i = 0; i < 2; ++i)
                    best[i] = std::min(best[i], double(measure(benches[i])));
            }
            std::printf("%-34s %10.3f     × %4.2f\n", what, best[0], best[1] / best[0]);
        };
        compare("zoom in until all is sharp", [](Bench& b) { return b.zoom().together; });
        compare("  its longest frame", [](Bench& b) { return b.zoom().longest; });
        compare("pan until all is sharp", [](Bench& b) { return b.pan().together; });
        compare("  its longest frame", [](Bench& b) { return b.pan().longest; });
        compare("pick", [](Bench& b) { return b.pick(); });
        compare("select half of the town", [](Bench& b) { return b.select_across(); });
        compare("click with DIM", [](Bench& b) { return b.dimension(); });
        compare("make a block beside it", [](Bench& b) { return b.make_block(); });
        compare("explode it", [](Bench& b) { return b.explode_block(); });
        compare("length of the lines in view", [](Bench& b) { return b.ink().first; });
        compare("area of the fills in view", [](Bench& b) { return b.ink().second; });
        if (covers != Covers::None) break;
        compare("hatch a room", [](Bench& b) { return b.hatch(30); });
        compare("hatch a room seen from afar", [](Bench& b) { return b.hatch(1); });
        compare("hatch with the whole town in view", [](Bench& b) { return b.hatch(900 / side); });
        compare("hatch the streets", [](Bench& b) { return b.hatch_streets(); });
    }
}
