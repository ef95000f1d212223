#include <gtest/gtest.h>

#include <random>

#include "../display/spot.h"
#include "typing.h"

// Checks that a plan looks the same after exploding its symbols: objects on top must stay on top.
namespace quv {
namespace {

/// A random flat: rooms with floors, carpets, furniture and signs that lie on one another. Each
/// object has its own colour.
class Flat : public Typing {
  public:
    explicit Flat(unsigned seed) : random_(seed) {
        type({"Z", "0,0", "120,60"});
        std::vector<std::string> symbols;
        for (int i = 0; i < 4; ++i) symbols.push_back(furniture(place(), true));
        app.start("ERASE", {all()});
        Picks rooms;
        for (int i = 0; i < 6; ++i)
            rooms.push_back(rectangle({40.0 * (i % 3), 30.0 * (i / 3)}, {40, 30}));
        for (int i = 0; i < 30; ++i) {
            const P at = place();
            switch (below(7)) {
                case 0:
                    fill(rooms[below(6)]);
                    break;
                case 1:
                    fill(rectangle(at, size(8, 25)));
                    break;
                case 2:
                    furniture(at, below(2) == 0);
                    break;
                case 3:
                    wipe(at, {9, 4});
                    text(at + P{1, 1}, 2);
                    break;
                case 4:
                    draw("DIMLINEAR", {at, at + P{15, 0}, at + P{0, 4}});
                    break;
                default:
                    next_color();
                    app.start("INSERT", {symbols[below(4)], at});
            }
        }
    }
    Picks all() {
        return doc().indices_matching([](const Entity&) { return true; });
    }
    std::size_t below(std::size_t count) { return random_() % count; }
    /// Returns random points all over the flat, and points just beside all lines.
    std::vector<P> places() {
        std::vector<P> found;
        for (int i = 0; i < 300; ++i) found.push_back(place());
        const StyleContext& styles = app.space().scene.styles(doc());
        for (const EntityIndex index : all()) {
            for (const tess::Chords& line : tess::outlines(*doc().entity(index), styles, 0.01)) {
                for (std::size_t i = 1; i < line.points.size(); ++i) {
                    const P a = line.points[i - 1], b = line.points[i];
                    // Just beside the line, where areas may end.
                    const P aside = left_of(unit_towards(a, b)) * 4e-4;
                    found.push_back(a + (b - a) * number(0.02, 0.98) + aside);
                    found.push_back(a + (b - a) * number(0.02, 0.98) - aside);
                }
            }
        }
        return found;
    }
    std::vector<Spot> seen(const std::vector<P>& places) {
        Scene scene;
        scene.rebuild(doc(), {0.01});
        std::vector<Spot> spots;
        for (const P at : places) spots.push_back(seen_in_window(scene, doc(), at));
        return spots;
    }

  private:
    double number(double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    P place() { return {number(0, 110), number(0, 55)}; }
    P size(double low, double high) { return {number(low, high), number(low, high)}; }
    void next_color() {
        ++colors_;
        app.edit("", [&](EditContext& edit) {
            edit.remember_current_props({.color = Color::rgb(colors_ % 250, colors_ / 250, 9)});
        });
    }
    EntityIndex draw(std::string_view command, std::vector<CommandInput> answers) {
        next_color();
        app.start(command, std::move(answers));
        return static_cast<EntityIndex>(doc().entities.size() - 1);
    }
    EntityIndex rectangle(P at, P size) { return draw("RECTANG", {at, at + size}); }
    void fill(EntityIndex outline) {
        draw("HATCH", {Option{"Type"}, Option{"Solid"}, Option{"Select"}, Picks{outline}, Enter{}});
    }
    void wipe(P at, P size) {
        draw("WIPEOUT", {at, at + P{size.x, 0}, at + size, at + P{0, size.y}, Enter{}});
    }
    void text(P at, double height) { draw("TEXT", {at, height, 0.0, "MM", Enter{}}); }
    /// Draws a piece of furniture. If `as_block`, turns it into a block and returns the name of the
    /// block.
    std::string furniture(P at, bool as_block) {
        const std::size_t first = doc().entities.size();
        const P whole = size(4, 14);
        if (below(2) == 0) wipe(at, whole);
        fill(rectangle(at, whole));
        draw("LINE", {at, at + whole, Enter{}});
        if (below(2) == 0) fill(rectangle(at + whole * 0.3, whole * 0.4));  // a cushion
        if (below(3) == 0) text(at + whole * 0.2, whole.y / 5);
        std::string name = "Symbol " + std::to_string(first);
        Picks objects = all();
        std::erase_if(objects, [&](EntityIndex index) { return index < first; });
        if (as_block) app.start("BLOCK", {name, at, objects});
        return name;
    }

    std::mt19937 random_;
    int colors_ = 0;
};

TEST(ColouredPlans, LookTheSameWhenTheyAreTakenApart) {
    for (unsigned seed = 0; seed < 20; ++seed) {
        for (const bool everything : {true, false}) {
            Flat flat(seed);
            const std::vector<P> places = flat.places();
            const std::vector<Spot> before = flat.seen(places);
            Picks objects = flat.all();
            if (!everything)
                std::erase_if(objects, [&](EntityIndex) { return flat.below(2) == 0; });
            flat.app.start("EXPLODE", {objects});
            ASSERT_TRUE(flat.last_line().ends_with("exploded.")) << flat.last_line();
            EXPECT_TRUE(flat.seen(places) == before) << "plan " << seed << ", " << everything;
        }
    }
}

/// Explodes a block of three plates that lies on a floor. Each plate hides a line on the plate
/// below it, so the pieces need three different draw orders. But the floor has -1 and the block has
/// 0, so no draw order is free between them.
TEST(ColouredPlans, KeepPiecesOnTheirFloor) {
    Typing t;
    const auto plate = [](double reach, std::uint8_t color, std::int32_t order) {
        const BBox box = BBox{{50, 50}, {50, 50}}.grown(reach);
        const auto corners = box.corners();
        Hatch hatch{.loops = {{corners.begin(), corners.end()}}};
        hatch.htype = HatchType::Solid;
        Entity entity{.geom = Shared<Hatch>(hatch)};
        entity.color = Color::rgb(color, 0, 0);
        entity.dorder = order;
        return entity;
    };
    Block stack;
    for (const std::int32_t order : {0, 1, 2}) {
        stack.entities.push_back(plate(40 - 10 * order, 100 + order, order));
        stack.entities.push_back({.geom = Line{{10, 50}, {90, 50}}});
        stack.entities.back().dorder = order;
    }
    t.app.edit("", [&](EditContext& edit) {
        edit.put_block("Stack", stack);
        edit.add_entity(plate(50, 99, -1));
        edit.add_new_entity(Insert{"Stack"});
    });
    const auto colors = [&] {
        std::vector<ColorWord> seen;
        for (const double x : {5, 15, 25, 40})
            seen.push_back(seen_in_window(t.app.space().scene, t.doc(), {x, 40}).color());
        return seen;
    };
    const std::vector<ColorWord> before = colors();
    t.app.start("EXPLODE", {Picks{1}});
    EXPECT_EQ(t.doc().entities.live_count(), 7u);
    EXPECT_EQ(colors(), before);
}

/// Makes a block out of two objects, and explodes it, among 1,500 squares that overlap one another.
/// The squares must keep their order. Comparing each square with all others would take too long.
TEST(ColouredPlans, KeepTheirOrderWhereThousandsOfAreasLieAcrossOneAnother) {
    constexpr std::size_t across = 1500;
    Typing t;
    const auto square = [](P at, double size) {
        return Solid{{at, at + P{size, 0}, at + P{0, size}, at + P{size, size}}};
    };
    t.app.edit("", [&](EditContext& edit) {
        edit.add_new_entity(square({0, 0}, 10));
        for (std::size_t i = 0; i < across; ++i)
            edit.add_new_entity(square({5 + 0.01 * static_cast<double>(i), 5}, 90));
        edit.add_new_entity(square({200, 0}, 30));
        edit.add_new_entity(square({210, 10}, 10));
    });
    // The first and the last square become a block, the symbol. The symbol must then lie above the
    // plate on the right, and below all other squares.
    std::vector<std::uint64_t> others{t.doc().entity(across + 1)->id};
    for (EntityIndex i = 1; i <= across; ++i) others.push_back(t.doc().entity(i)->id);
    // Returns the ids of all objects in their order, except those of the symbol. The symbol
    // consists of `parts` objects, which lie directly above the plate.
    const auto others_now = [&](std::size_t parts) {
        std::vector<std::uint64_t> ids;
        t.doc().entities.for_each([&](EntityIndex, const Entity& e) { ids.push_back(e.id); });
        ids.erase(ids.begin() + 1, ids.begin() + 1 + static_cast<std::ptrdiff_t>(parts));
        return ids;
    };
    t.app.start("BLOCK", {"Symbol", P{}, Picks{0, across + 2}});
    EXPECT_EQ(others_now(1), others);
    const auto is_symbol = [](const Entity& entity) { return entity.as<Insert>() != nullptr; };
    t.app.start("EXPLODE", {t.doc().indices_matching(is_symbol)});
    EXPECT_EQ(others_now(2), others);
}

}  // namespace
}  // namespace quv
