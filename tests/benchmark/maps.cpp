/*
 * Builds three artificial town maps and prints how long the slowest step of typical actions takes
 * on the large one, with its ratio to the other two. `Map` generates the objects once and hands
 * them over as a document, which `Bench` opens in an App of its own. Most actions first bring the
 * view to a known state through `look_at`, which finishes pending drawing work, and then time the
 * action alone. The actions change the maps, so later ones run on what earlier ones left behind.
 * The memory comparison comes last and uses the large map.
 */
#include <algorithm>
#include <cstdio>
#include <limits>

#include "app/app.h"
#include "app/drawings/steps.h"
#include "app/drawings/tabs.h"
#include "memory.h"
#include "stopwatch.h"

// Measures whether the window stutters over a map of 300,000 objects. Compares this map with two
// others. One has a tenth of the objects. The other one has polylines instead of splines as contour
// lines.
//
//     tests/benchmark/run
namespace quv {
namespace {

constexpr double lot = 25;  // the side of a lot, in metres
constexpr int lots_in_block = 8;
constexpr double street = 8;

using Objects = std::vector<Entity>;

// Numbers the objects from 1 in their own list, since the size already includes the new one. The
// returned reference holds until the next call, which can reallocate the list.
Entity& add(Objects& objects, Geom geom) {
    Entity& entity = objects.emplace_back();
    entity.id = objects.size();
    entity.geom = std::move(geom);
    return entity;
}

enum class Contours { Splines, Polylines };

/// A town of square lots around a lake, with the contour lines of hills over all of it.
class Map {
  public:
    // A lot consists of five objects, hence the division by 5. For 300,000 objects this gives 244
    // rows of 244 lots, or 297,680 objects before the lake takes some away.
    Map(std::size_t objects, Contours contours)
        : row_(static_cast<int>(std::sqrt(static_cast<double>(objects) / 5))) {
        for (int i = 0; i < row_ * row_; ++i) add_lot(place_of(i % row_), place_of(i / row_));
        add(objects_, Pline{ring(lake(), lake_size(), 600), {}, true});
        constexpr std::size_t rings = 40;
        // Each hill has 40 rings, and there is one ring for 250 objects. 300,000 objects give 30
        // hills, rounded down to a square of 5 by 5 with 1,000 rings; 30,000 objects give a single
        // hill. Below 10,000 there are none, and the loop doesn't run.
        const auto hills = static_cast<int>(std::sqrt(static_cast<double>(objects) / 250 / rings));
        const double hill = side() / hills;
        for (std::size_t i = 0; i < hills * hills * rings; ++i) {
            // The quotient selects the hill and the remainder the ring. With 5 hills in a row, i =
            // 285 is hill 7, in column 2 of row 1, and its sixth ring from the top.
            const auto number = static_cast<int>(i / rings);
            const P top{(number % hills + 0.5) * hill, (number / hills + 0.5) * hill};
            std::vector<P> line =
                ring(top, hill / 2 * static_cast<double>(i % rings + 1) / rings, 1800);
            if (contours == Contours::Polylines) {
                add(objects_, Pline{std::move(line), {}, true}).layer = 2;
            } else {
                add(objects_, Spline{.pts = std::move(line)}).layer = 2;
            }
        }
    }
    Document document() const {
        Document drawing;
        Layer contours;
        contours.name = "Contours";
        drawing.layers.push_back(contours);
        Block tree;
        add(tree.entities, Circle{{0, 0}, 1.5});
        add(tree.entities, Line{{-1.5, 0}, {1.5, 0}});
        drawing.blocks.put("tree", Shared<Block>(std::move(tree)));
        for (const Entity& entity : objects_) drawing.push_entity(entity);
        // `add` has given out the ids from 1 to the number of objects.
        drawing.next_id = objects_.size() + 1;
        return drawing;
    }
    double side() const { return place_of(row_); }
    P lake() const { return {side() * 0.7, side() * 0.6}; }

  private:
    double lake_size() const { return side() / 8; }
    // The division is between integers, so a street is added after each full block: place 7 is at
    // 175, and place 8 at 200 + 8 = 208.
    static double place_of(int i) { return i * lot + i / lots_in_block * street; }
    static std::vector<P> ring(P center, double radius, int points) {
        std::vector<P> line;
        for (int i = 0; i < points; ++i) {
            const double turn = 2 * pi * i / points;
            // Seven bulges change the radius by up to a fortieth. The first point is not repeated,
            // so polylines made from this have to be marked as closed.
            line.push_back(center + at_angle(turn) * radius * (1 + std::sin(turn * 7) / 40));
        }
        return line;
    }
    void add_lot(double x, double y) {
        const P at{x, y};
        // Tests just the lower left corner of the lot. The shore reaches 1.025 times the lake
        // size, so a margin of 0.175 times this size remains. That is about 44 metres on the small
        // map, more than the 35 metres of a lot's diagonal.
        if (distance(at, lake()) < lake_size() * 1.2) return;
        const auto box = [&](P from, P to) {
            return std::vector<P>{at + from, at + P{to.x, from.y}, at + to, at + P{from.x, to.y}};
        };
        Hatch house;
        house.pattern = "ANSI31";
        house.scale = 0.2;
        house.loops = {box({6, 6}, {16, 15})};
        add(objects_, Pline{box({0, 0}, {lot, lot}), {}, true});
        add(objects_, Pline{house.loops[0], {}, true});
        add(objects_, Shared<Hatch>(house));
        add(objects_, Text{at + P{8, 10}, 1.2, 0, std::to_string(objects_.size())});
        add(objects_, Insert{.name = "tree", .p = at + P{20, 20}});
    }

    int row_;
    Objects objects_;
};

/// Measures how long actions of a user take on a map: always the longest frame, in milliseconds.
class Bench {
  public:
    Bench(std::size_t objects, Contours contours) {
        const Map map(objects, contours);
        side_ = map.side();
        lake_ = map.lake();
        tabs::open(app_, std::make_unique<Drawing>(map.document()));
        space().scene.rebuild(space().doc, {});
        space().view.canvas = {0, 0, 1600, 900};
    }

    /// Draws a line over contour lines. The view is zoomed equally on all maps.
    double draw_line() {
        look_at(corner, 1);
        return milliseconds([&] { app_.start("LINE", {corner, corner + P{10, 10}, Enter{}}); });
    }
    double extend() {
        look_at(corner, 10);
        const P from = corner + P{-2, -2}, to = from + P{1, 0.3};
        // Each run needs a new line to extend. It is drawn before the clock starts, and is then
        // found in the last slot.
        app_.start("LINE", {from, to, Enter{}});
        const auto line = static_cast<EntityIndex>(space().doc.entities.size() - 1);
        return milliseconds([&] { app_.start("EXTEND", {PickedObject{line, to}, Enter{}}); });
    }
    double hatch_lot() {
        look_at(corner, 1);
        return hatch(corner + P{3, 3});
    }
    // Hatches a lot while the whole map is in view.
    double hatch_lot_from_afar() {
        look_at_all();
        return hatch(corner + P{3, 3});
    }
    double hatch_lake_from_afar() {
        look_at_all();
        return hatch(lake_);
    }
    double hatch_beside_the_map() {
        look_at_all();
        return hatch({-5, -5});
    }
    double glow_while_zooming() {
        look_at(corner, 1);
        return glow();
    }
    double glow_with_all_in_view() {
        look_at_all();
        return glow();
    }
    double recolor_layer() {
        look_at(corner, 1);
        const double edit = milliseconds([&] {
            app_.edit_drawing("Layer", [](EditContext& edit) {
                Color& color = edit.layers_mut()[0].color;
                // Switches between two colors, so that each repetition really changes the layer.
                color = color == Color::aci(1) ? Color::aci(2) : Color::aci(1);
            });
        });
        // The edit and the redrawing after it count as separate frames, and the slower one is
        // returned.
        return std::max(edit, look_at(corner, 1));
    }
    /// Returns how many megabytes the program uses after everything was selected and deselected
    /// `selections` times.
    double memory_after(int selections) {
        look_at_all();
        const double tolerance = pixel_share / space().view.scale;
        for (int i = 0; i < selections; ++i) {
            app_.start("SELECTALL");
            const Picks all = space().selection.indices();
            space().scene.tessellate_highlight(space().doc, all, tolerance, corner);
            space().selection.clear();
        }
        return megabytes_in_use();
    }

  private:
    static constexpr platform::Seconds frame{0.012};
    // This is (126, 126), within the lot that begins at (125, 125). The first block has no street
    // before this lot. Adding (3, 3) gives a point between the edge of the lot and the house,
    // which begins 6 metres in.
    static constexpr P corner{5 * lot + 1, 5 * lot + 1};  // a point inside a lot, near its corner

    Space& space() { return app_.space(); }
    template <class Work>
    static double longest_frame(const Work& work) {
        double longest = 0;
        for (bool more = true; more;)
            longest = std::max(longest, milliseconds([&] { more = work(); }));
        return longest;
    }
    // Returns the longest frame, but is also needed where the result is ignored: it repeats until
    // nothing is pending, so this work doesn't spill into the action that is timed next.
    double look_at(P center, double scale) {
        space().view.look_at(center, scale);
        const Scene::SeenArea area{space().view.visible(), pixel_share / scale};
        return longest_frame([&] {
            return space().scene.tessellate_pending(space().doc, {&area, 1}, frame);
        });
    }
    // Fits the map to the canvas height of 900 pixels. The large map has a side of 6,340 metres,
    // so a pixel covers about 7 metres.
    double look_at_all() { return look_at({side_ / 2, side_ / 2}, 900 / side_); }
    /// Highlights all objects that are in view. Returns the time of the longest frame.
    double glow() {
        const Picks all = space().doc.indices_matching([](const Entity&) { return true; });
        const BBox window = space().view.visible();
        std::shared_ptr<Scene::HighlightWork> work;
        // Choosing the objects in view counts as part of the first step. `work` keeps the progress
        // between the frames that follow.
        const double begin = milliseconds([&] {
            Picks there;
            for (const EntityIndex index : all) {
                if (space().scene.bounds(index).meets(window)) there.push_back(index);
            }
            work = space().scene.begin_highlight(there, pixel_share / space().view.scale,
                                                 window.center(), window);
        });
        return std::max(
            begin, longest_frame([&] { return !space().scene.go_on(space().doc, *work, frame); }));
    }
    double hatch(P at) {
        app_.start("HATCH");
        // Times just the answer to the point. Starting the command and cancelling it, which ends
        // it before the next action, stay outside.
        const double time = milliseconds([&] { app_.feed(at); });
        app_.cancel();
        return time;
    }

    App app_;
    double side_ = 0;
    P lake_;
};

}  // namespace
}  // namespace quv

int main() {
    using namespace quv;
    Bench map(300'000, Contours::Splines), small(30'000, Contours::Splines),
        of_polylines(300'000, Contours::Polylines);
    std::printf("%-38s %8s %14s %14s\n", "milliseconds, the longest frame", "", "a tenth",
                "of polylines");
    const auto compare = [&](const char* what, double (Bench::*measure)()) {
        // Holds the times in the order of the loop below: the large map, the small one, the one
        // with polylines. The ratios divide the first by the other two, so 6 ms against 3 ms
        // prints as 2.00.
        double best[3];
        for (double& time : best) time = std::numeric_limits<double>::infinity();
        // Measures the maps in turns. So a moment in which other programs slow down the machine
        // doesn't affect only one of them.
        for (int again = 0; again < 5; ++again) {
            double* time = best;
            for (Bench* bench : {&map, &small, &of_polylines}) {
                *time = std::min(*time, (bench->*measure)());
                ++time;
            }
        }
        std::printf("%-38s %8.2f       × %5.2f        × %5.2f\n", what, best[0], best[0] / best[1],
                    best[0] / best[2]);
    };
    compare("a line over contours", &Bench::draw_line);
    compare("extend it to the next one", &Bench::extend);
    compare("hatch a lot", &Bench::hatch_lot);
    compare("  with the whole map in view", &Bench::hatch_lot_from_afar);
    compare("hatch a lake, likewise", &Bench::hatch_lake_from_afar);
    compare("  where nothing is closed", &Bench::hatch_beside_the_map);
    compare("another color for a layer", &Bench::recolor_layer);
    compare("everything glows at another zoom", &Bench::glow_while_zooming);
    // Highlighting is spread over several frames. The small map needs less than one frame, so this
    // ratio is above 1.
    compare("  with the whole map in view", &Bench::glow_with_all_in_view);
    // The order matters: the single selection comes first and provides the base. Both figures
    // cover the whole program, including the other two maps.
    const double once = map.memory_after(1), often = map.memory_after(60);
    std::printf(
        "\nOnce everything was selected and let go 60 times, the program has %.2f times the\n"
        "memory that it has after one time.\n",
        often / once);
}
