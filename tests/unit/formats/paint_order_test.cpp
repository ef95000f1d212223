/*
 * Compares what the scene shows at a place with what the plot prints there. A Pile supplies random
 * objects and places, put_block turns objects into blocks, and both sides are reduced to a Spot,
 * so that window and paper can be compared directly. The paint order tests count the places that
 * differ. The tests for transparency and layers use fixed objects and expected values instead. The
 * scene is kept apart from the document, so it must be rebuilt or told of the changes before it is
 * asked for a spot.
 */
#include <gtest/gtest.h>

#include <random>

#include "../display/spot.h"
#include "base/text.h"
#include "display/scene/block_contents.h"
#include "formats/output/gather.h"
#include "model/blocks/blocks.h"

// Checks that objects cover one another on paper in the same way as in the window.
namespace quv {
namespace {

// Replays the items of the page for a single place, in the order in which the page lists them.
// Nothing is sorted here, so a page with a wrong order gives a different spot. Kinds of items
// without a branch below are skipped.
Spot seen_on_paper(const PlotGroup& page, P at) {
    Spot spot(at);
    for (const PlotItem& item : page.items) {
        if (const auto* fill = std::get_if<PlotFill>(&item)) {
            // The corners are a plain list of triangles: 6 corners make the triangles 0-1-2 and
            // 3-4-5. The count must be a multiple of 3, or the last step would read past the range
            // of this fill.
            for (std::size_t i = 0; i < fill->corners.count; i += 3) {
                const P* p = &page.points[fill->corners.first + i];
                spot.area(p[0], p[1], p[2], fill->color);
            }
        } else if (const auto* stroke = std::get_if<PlotStroke>(&item)) {
            // Starts at 1 because each step looks back to p[-1]. So 3 points give the segments 0-1
            // and 1-2, and a stroke with fewer than 2 points gives none.
            for (std::size_t i = 1; i < stroke->points.count; ++i) {
                const P* p = &page.points[stroke->points.first + i];
                spot.line(p[-1], p[0], stroke->color);
            }
        } else if (const auto* text = std::get_if<PlotText>(&item)) {
            spot.text({.p = text->p,
                       .font = text->font,
                       .text = text->text,
                       .height = text->height,
                       .rotation = text->rotation,
                       .color = text->color,
                       .align = text->align});
        } else if (const auto* gradient = std::get_if<PlotGradient>(&item)) {
            const PointRange corners = gradient->loops.front();  // the four corners of a square
            const P* p = &page.points[corners.first];
            // Splits the outline into a fan around its first corner: four corners give the
            // triangles 0-1-2 and 0-2-3. The first colour stands for the whole gradient, which is
            // enough for tests that compare only its transparency.
            for (std::size_t i = 2; i < corners.count; ++i)
                spot.area(p[0], p[i - 1], p[i], gradient->colors.colors.front());
        }
    }
    return spot;
}

PlotGroup plotted(const Document& document) {
    // The styles get the address of the cache. So the cache is declared first and is destroyed
    // after them.
    TessCache cache;
    StyleContext styles = StyleContext::from_document(document, &cache);
    styles.plotting = true;
    PlotGroup page;
    // Random objects lie between about -13 and 115, so they fit in easily. The long polyline of a
    // plan starts at (5000, 5000) and is outside of this box, unless nested references shrink it.
    const BBox everything{{-1e3, -1e3}, {1e3, 1e3}};
    // ASSERT_TRUE would not compile here, as it can only be used in functions that return void.
    EXPECT_TRUE(output::collect_plot_items(page, {document, styles, {}, everything}, {}));
    return page;
}

// With transparency, a spot also depends on what lies below the topmost object, so the tests
// notice a wrong order there too.
constexpr DisplayToggles toggles{.transparency = true};

/// Makes random objects that partly cover one another, each in a colour of its own.
class Pile {
  public:
    // The seed is fixed, so a failing run can be repeated. `draw_orders` must be at least 1,
    // because any_order() divides by it.
    Pile(unsigned seed, int draw_orders) : random_(seed), draw_orders_(draw_orders) {}

    Entity any_object() {
        // Braces evaluate their values from left to right. In a function call with parentheses the
        // order of the random numbers would be open, and the same seed could give other objects.
        const P at{number(0, 90), number(0, 90)}, size{number(2, 25), number(2, 25)};
        const std::vector<P> corners{at, at + P{size.x, 0}, at + size, at + P{0, size.y}};
        Entity entity;
        // Of 8 equally likely numbers, 0 and 1 give a solid rectangle, 6 and 7 a line, and the
        // others one kind each. A quarter of the rectangles and of the lines are half transparent.
        switch (below(8)) {
            case 0:
            case 1: {
                Hatch hatch{.loops = {corners}};
                hatch.htype = HatchType::Solid;
                hatch.transp = below(4) == 0 ? 50 : 0;
                entity.geom = Shared<Hatch>(std::move(hatch));
                break;
            }
            case 2: {  // a disc with enough corners for every zoom
                Hatch hatch{.loops = {{}}};
                hatch.htype = HatchType::Solid;
                for (int i = 0; i < 300; ++i)
                    hatch.loops[0].push_back(at + at_angle(i * pi / 150) * (size.x / 2));
                // The 300 corners are 1.2 degrees apart, and the last one stops one step before
                // the first, so no corner is doubled. The centre is `at`, and the radius is
                // between 1 and 12.5.
                entity.geom = Shared<Hatch>(std::move(hatch));
                break;
            }
            case 3:
                entity.geom = Wipeout{Points(corners)};
                break;
            case 4:
                entity.geom = Text{at, size.x / 6, 0, "MMMM"};
                break;
            case 5:
                entity.geom = Shared<Dim>(Dim{.a = at, .b = at + P{size.x, 0}, .loc = at + size});
                break;
            default:
                // The height of the line is between -10 and 13, so lines fall as well as rise.
                entity.geom = Line{at, at + P{size.x, size.y - 12}};
                if (below(4) == 0) entity.props.set_number("objectTransparency", 50);
        }
        ++colors_;
        // Red counts up and green carries over: object 1 gets (2, 1, 9), object 250 gets (1, 2,
        // 9). Colours repeat only after 62,500 objects, so two objects cannot be mistaken for each
        // other in a comparison.
        entity.color = Color::rgb(1 + colors_ % 250, 1 + colors_ / 250 % 250, 9);
        entity.dorder = any_order();
        return entity;
    }
    std::vector<Entity> objects(std::size_t count) {
        std::vector<Entity> objects;
        while (objects.size() < count) objects.push_back(any_object());
        return objects;
    }
    Entity reference(std::string_view block) {
        // The block is only named here. It must be in the document before the reference is drawn.
        // Both scales are equal, so the content is shrunk but not distorted.
        Insert insert{.name = block, .p = {number(-30, 60), number(-30, 60)}};
        insert.sx = insert.sy = number(0.3, 1);
        Entity entity{.geom = insert};
        entity.dorder = any_order();
        return entity;
    }
    /// Returns a random point. First chooses one of the objects. If it is a line, the point lies on
    /// this line.
    P any_place(const std::vector<Entity>& objects) {
        // A line is so thin that a random place would hardly ever hit it. The factor stays between
        // 0.05 and 0.95, which keeps the place away from the ends.
        const Line* line = objects[below(objects.size())].as<Line>();
        if (line) return line->a + (line->b - line->a) * number(0.05, 0.95);
        return {number(0, 100), number(0, 100)};
    }
    P any_place(const Document& document) {
        // A slot that an edit has emptied gives no entity. An empty one takes its place, which is
        // not a line, so the result is a place anywhere in the drawing.
        const Entity* entity = document.entity(below(document.entities.size()));
        return any_place({entity ? *entity : Entity()});
    }
    // Returns a number from 0 to `count` - 1. `count` must not be 0, as the remainder would be
    // undefined.
    std::size_t below(std::size_t count) { return random_() % count; }

  private:
    std::int32_t any_order() {
        // Puts about a third of the draw orders below zero: 12 gives -4 to 7, 3 gives -1 to 1, and
        // 1 gives 0 for every object. The cast to a signed number must come before the
        // subtraction.
        return static_cast<std::int32_t>(below(static_cast<std::size_t>(draw_orders_))) -
               draw_orders_ / 3;
    }
    double number(double low, double high) {
        return std::uniform_real_distribution<double>(low, high)(random_);
    }
    std::mt19937 random_;
    int draw_orders_;
    int colors_ = 0;
};

/// Stores a block. If `is_plan`, adds a polyline with 20,000 points. The scene draws references to
/// such large blocks in parts.
void put_block(Document& document, std::string_view name, std::vector<Entity> objects,
               bool is_plan) {
    if (is_plan) {
        std::vector<P> coast;
        // The polyline must stay away from the places that are compared. Even in two nested
        // references with the smallest scale and offset it starts at (5000 * 0.3 - 30) * 0.3 - 30
        // = 411, while the places end at about 115.
        for (int i = 0; i < 20'000; ++i) coast.push_back({5000.0 + i, 5000.0 + i % 7});
        objects.push_back({.geom = Pline{Points(coast)}});
    }
    Block block;
    blocks::set_objects(block, std::move(objects));
    document.blocks.put(name, Shared<Block>(std::move(block)));
}

TEST(PaintOrder, IsTheSameInTheWindowAndOnPaper) {
    // With 1 draw order all objects tie, and only the rules for ties decide. With 400, ties are
    // rare.
    for (const int draw_orders : {1, 3, 12, 400}) {
        Pile pile(7, draw_orders);
        Document document;
        put_block(document, "Symbol", pile.objects(12), false);
        put_block(document, "Plan", pile.objects(30), true);
        // "Group" contains references to the two other blocks, so the test also covers blocks
        // inside of blocks. It cannot contain itself, as any_object() of the pile makes no
        // references.
        std::vector<Entity> group = pile.objects(8);
        group.push_back(pile.reference("Symbol"));
        group.push_back(pile.reference("Plan"));
        put_block(document, "Group", std::move(group), false);
        const auto any_object = [&] {
            constexpr const char* names[]{"Symbol", "Plan", "Group"};
            return pile.below(12) == 0 ? pile.reference(names[pile.below(3)]) : pile.any_object();
        };
        for (int i = 0; i < 150; ++i) document.push_entity(any_object());
        Scene scene;
        // This is the only rebuild. All later states reach the scene through apply(), while the
        // page is collected anew after each edit. So a mistake in updating the scene shows up as a
        // difference.
        scene.rebuild(document, {0.01}, toggles);
        std::size_t wrong = 0, places = 0;
        for (int edit = 0; edit < 25; ++edit) {
            Changes changes;
            // Edits 11 and 23 make up to 400 changes at once, the others 1 to 3. So both small and
            // very large updates are covered. The same slot can occur more than once in one edit.
            for (std::size_t i = pile.below(edit % 12 == 11 ? 400 : 3) + 1; i > 0; --i) {
                const auto slot = static_cast<EntityIndex>(pile.below(document.entities.size()));
                if (pile.below(4) == 0) {
                    changes.slots.push_back(document.push_entity(any_object()));
                } else {
                    // Without a value, put_slot() empties the slot. This happens in a quarter of
                    // these cases. A later edit can choose an empty slot and fill it again.
                    std::optional<Entity> other;
                    if (pile.below(4) > 0) other = any_object();
                    document.put_slot(slot, std::move(other));
                    changes.slots.push_back(slot);
                }
            }
            scene.apply(document, changes, toggles);
            const PlotGroup page = plotted(document);
            for (int i = 0; i < 60; ++i, ++places) {
                const P at = pile.any_place(document);
                // The comparison is done before the addition, so each place that differs adds 1.
                // Counting gives one message for 1500 places instead of one for each.
                wrong += seen_in_window(scene, document, at, toggles) != seen_on_paper(page, at);
            }
        }
        EXPECT_EQ(wrong, 0u) << "of " << places << " with " << draw_orders << " draw orders";
    }
}

TEST(PaintOrder, OfABlockIsThatOfItsObjects) {
    for (const int draw_orders : {1, 3, 12, 400}) {
        for (const bool is_plan : {false, true}) {
            Pile pile(11, draw_orders);
            const std::vector<Entity> objects = pile.objects(150);
            Document loose, with_block;
            for (const Entity& entity : objects) loose.push_entity(entity);
            put_block(with_block, "Block", objects, is_plan);
            // The reference keeps the default position and scale, so a place in the block has the
            // same coordinates as in the loose drawing.
            with_block.push_entity({.geom = Insert{.name = "Block"}});
            Scene scene;
            scene.rebuild(with_block, {0.01}, toggles);
            // The loose objects on paper are the standard for both comparisons. The polyline of a
            // plan is missing in them, which does no harm because it is far from every place.
            const PlotGroup wanted = plotted(loose), page = plotted(with_block);
            std::size_t wrong = 0, wrong_on_paper = 0;
            for (int i = 0; i < 1000; ++i) {
                const P at = pile.any_place(objects);
                const Spot spot = seen_on_paper(wanted, at);
                wrong += seen_in_window(scene, with_block, at, toggles) != spot;
                wrong_on_paper += seen_on_paper(page, at) != spot;
            }
            EXPECT_EQ(wrong, 0u) << draw_orders << " draw orders, " << is_plan;
            EXPECT_EQ(wrong_on_paper, 0u) << draw_orders << " draw orders, " << is_plan;
        }
    }
}

/// Replaces each reference by the objects that it shows. Repeats this `times` times, for references
/// inside of blocks.
std::vector<Entity> exploded(std::vector<Entity> objects, int times, const Document& document) {
    for (; times > 0; --times) {
        std::vector<Entity> pieces;
        for (const Entity& entity : objects) {
            // The explosion must succeed, so the block of each reference has to exist in
            // `document`. Other objects pass through unchanged, so a higher `times` than the depth
            // of the blocks is harmless. The order of the objects is kept.
            const auto more =
                entity.as<Insert>() ? *tess::explode_entity(entity, document) : std::vector{entity};
            pieces.insert(pieces.end(), more.begin(), more.end());
        }
        objects = std::move(pieces);
    }
    return objects;
}

/// If an object has a transparency of its own, only this one counts. Otherwise it has the
/// transparency of its layer or, if it takes its colour from a block reference, that of the
/// reference. Transparencies never add up.
TEST(Transparency, CountsOnceWhereverAnObjectShows) {
    // No real transparency is negative, so -1 can mark the looks that depend on the reference.
    constexpr double of_reference = -1;
    constexpr std::uint32_t plain = 0, half = 2, fifth = 3;  // 0, 50 and 20 percent transparent
    const Color by_layer = Color::by_layer(), by_block = Color::by_block();
    const auto object = [](Geom geom, std::uint32_t layer, Color color, std::optional<double> own) {
        Entity entity{.geom = std::move(geom)};
        entity.layer = layer;
        entity.color = color;
        if (own) entity.props.set_number("objectTransparency", *own);
        return entity;
    };
    // A value of 0 counts as a transparency of its own, so the second look stays opaque in any
    // reference. The seventh takes its colour from the reference and therefore ignores the 20
    // percent of its layer.
    const struct {
        std::uint32_t layer;
        Color color;
        std::optional<double> own;
        double shown;
    } looks[]{
        {plain, by_layer, {}, of_reference},
        {plain, by_layer, 0, 0},
        {plain, by_layer, 50, 50},
        {plain, by_block, 80, 80},
        {plain, Color::rgb(255, 0, 0), {}, 0},
        {half, by_layer, {}, 50},
        {fifth, by_block, {}, of_reference},
        {fifth, by_layer, {}, 20},
        {fifth, by_layer, 50, 50},
    };
    Hatch fill{.loops = {{{0, 0}, {8, 0}, {8, 8}, {0, 8}}}}, gradient = fill;
    fill.htype = HatchType::Solid;
    gradient.htype = HatchType::Gradient;
    std::vector<Entity> objects;
    std::vector<std::pair<P, double>> places;
    for (const auto& [layer, color, own, shown] : looks) {
        for (const Geom& geom : {Geom(Line{{0, 4}, {8, 4}}), Geom(Text{{0, 0}, 8, 0, "M"}),
                                 Geom(Shared<Hatch>(fill)), Geom(Shared<Hatch>(gradient))}) {
            // The position follows from the number of places so far, so it must be computed before
            // the new place is added. Objects are 10 apart but the squares are only 8 wide, and
            // (3, 4) lies on all four shapes.
            const P at{10.0 * static_cast<double>(places.size()), 0};
            objects.push_back(object(geom, layer, color, own));
            geom::transform_entity(objects.back(), Affine::move(at));
            places.emplace_back(at + P{3, 4}, shown);
        }
    }
    const auto refer = [&](std::string_view block, std::uint32_t layer, std::optional<double> own) {
        return object(Insert{.name = block}, layer, by_layer, own);
    };
    // "Asking" contains a reference without a transparency, which hands on that of the outer one.
    // "Telling" contains one with 80, which wins over the 50 of the outer layer.
    const std::pair<Entity, double> references[]{{refer("Block", half, {}), 50},
                                                 {refer("Block", half, 0), 0},
                                                 {refer("Asking", half, {}), 50},
                                                 {refer("Asking", half, 20), 20},
                                                 {refer("Telling", half, {}), 80}};
    for (const bool is_plan : {false, true}) {
        Document drawing;
        for (const double transparency : {50, 20}) {
            // The order matters: these layers get the indexes 2 and 3, which `half` and `fifth`
            // stand for. A new document already has two layers.
            drawing.layers.push_back({.name = std::to_string(transparency)});
            drawing.layers.back().kept.set_number("transparency", transparency);
        }
        put_block(drawing, "Block", objects, is_plan);
        put_block(drawing, "Asking", {refer("Block", plain, {})}, false);
        put_block(drawing, "Telling", {refer("Block", plain, 80)}, false);
        for (const auto& [reference, transparency] : references) {
            for (const int times : {0, 1, 2}) {
                Document document = drawing;
                // The pieces are complete before the loop starts, so adding them to the same
                // document does not disturb the explosion. Exploding must write the inherited
                // transparency into the pieces, or the result would change with `times`.
                for (const Entity& entity : exploded({reference}, times, document))
                    document.push_entity(entity);
                Scene scene;
                scene.rebuild(document, {0.01}, toggles);
                const PlotGroup page = plotted(document);
                for (const auto& [at, shown] : places) {
                    // Turns a transparency in percent into the alpha value in the top 8 bits: 50
                    // gives 127.5, 20 gives 204 and 80 gives 51. The tolerance of 1 allows for
                    // rounding.
                    const double wanted =
                        255 * (1 - (shown == of_reference ? transparency : shown) / 100);
                    EXPECT_NEAR(seen_in_window(scene, document, at, toggles).color() >> 24, wanted,
                                1)
                        << at.x << ", exploded " << times << " times";
                    EXPECT_NEAR(seen_on_paper(page, at).color() >> 24, wanted, 1)
                        << at.x << ", exploded " << times << " times";
                }
            }
        }
    }
}

/// If an object in a block is on layer "0", it is hidden with the layer of the block reference. On
/// all other layers, it is hidden with its own layer.
TEST(Layers, HideTheSameOfABlockEverywhere) {
    enum class State : std::uint8_t { Off, Frozen, FrozenInView, NotPlotted };
    constexpr std::uint32_t zero = 0, of_line = 2, of_inner = 3, of_reference = 4;
    const auto on = [](std::uint32_t layer, Geom geom) {
        Entity entity{.geom = std::move(geom)};
        entity.layer = layer;
        return entity;
    };
    Insert array{.name = "Outer"};
    array.arr = Shared<ArrayDef>(ArrayDef{ArrayDef::Rect{2, 1, 20, 0}});
    const auto check = [&](const Document& drawing, std::uint32_t changed, State state,
                           bool shows) {
        Document document = drawing;
        Layer& layer = document.layers[changed];
        layer.on = state != State::Off;
        layer.frozen = state == State::Frozen;
        layer.plot = state != State::NotPlotted;
        if (state == State::FrozenInView) document.hidden_layers.add(changed);
        Scene scene;
        scene.rebuild(document, {0.01});
        const Entity& reference = *document.entity(0);
        const StyleContext& styles = scene.styles(document);
        const P at{3, 0};
        // A layer that is not plotted disappears from paper only. All the other states hide it on
        // the screen too.
        const bool on_screen = shows || state == State::NotPlotted;
        EXPECT_EQ(seen_in_window(scene, document, at).color() != 0, on_screen);
        EXPECT_EQ(seen_on_paper(plotted(document), at).color() != 0, shows);
        // The extents still count objects on a layer that is frozen only in this view, although
        // the screen does not show them.
        EXPECT_EQ(tess::extents(reference, styles).contains(at),
                  on_screen || state == State::FrozenInView);
        // The search below skips hidden references.
        if (changed == of_reference) return;
        EXPECT_EQ(BlockContents().shows_in(styles, reference, BBox::around(at, at), 0.01),
                  on_screen);
        // The line starts at the origin. Looking for this start ignores the long polyline of a
        // plan, which is on layer "0" and can still have an outline when the line is hidden.
        EXPECT_EQ(std::ranges::any_of(tess::outlines(reference, styles, 0.01),
                                      [](const auto& line) { return line.points[0] == P{}; }),
                  on_screen);
    };
    for (const std::uint32_t line : {zero, of_line}) {
        for (const std::uint32_t inner : {zero, of_inner}) {
            for (const auto& [outer, is_plan] : {std::pair(Insert{.name = "Outer"}, false),
                                                 {Insert{.name = "Outer"}, true},
                                                 {array, false}}) {
                Document drawing;
                // These get the indexes 2, 3 and 4 in this order, to match the constants above.
                for (const char* name : {"Line", "Inner", "Reference"})
                    drawing.layers.push_back({.name = name});
                put_block(drawing, "Inner", {on(line, Line{{0, 0}, {10, 0}})}, is_plan);
                put_block(drawing, "Outer", {on(inner, Insert{.name = "Inner"})}, false);
                drawing.push_entity(on(of_reference, outer));
                for (const std::uint32_t changed : {zero, of_line, of_inner, of_reference}) {
                    // Changing layer "0" hides nothing, because objects on it follow the layer of
                    // the reference, which is 4. With the line on "0" and the inner reference on
                    // 3, changing 3 hides the line and changing 2 does not.
                    const bool hides = changed == of_reference ||
                                       (changed != zero && (changed == line || changed == inner));
                    for (const State state :
                         {State::Off, State::Frozen, State::FrozenInView, State::NotPlotted}) {
                        SCOPED_TRACE(message("line on {}, inner reference on {}, layer {} is {}",
                                             line, inner, changed, static_cast<int>(state)));
                        check(drawing, changed, state, !hides);
                    }
                }
            }
        }
    }
}

}  // namespace
}  // namespace quv
