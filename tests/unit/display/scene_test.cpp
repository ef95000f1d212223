/*
 * Checks that a scene which follows edits step by step shows the same as a scene built from
 * scratch, and that it draws no more again than it must. Most tests change a document, tell the
 * scene which slots or kinds of data have changed, and then compare corners, extents and query
 * results. Others compare the versions of chunks before and after, or look up the colour at a
 * point. Fine detail only appears after tessellate_pending was called with an area and a
 * tolerance, so tests that count lines or measure curves call it first.
 */
#include "display/scene/scene.h"

#include <gtest/gtest.h>

#include <random>

#include "display/scene/viewport_scenes.h"
#include "display/tess/parts.h"
#include "drawn.h"
#include "model/blocks/blocks.h"
#include "model/geometry/geom.h"
#include "platform/memory.h"
#include "spot.h"

namespace quv {
namespace {

// Collects the slots that add and put have touched until apply hands them to the scene in one
// batch. A test that changes the document directly leaves no note here. It must call rebuild
// afterwards or pass its own Changes to the scene.
class Editor {
  public:
    Document document;
    Scene scene;

    EntityIndex add(Entity entity) {
        const EntityIndex slot = document.push_entity(std::move(entity));
        changes_.slots.push_back(slot);
        return slot;
    }
    // An empty optional erases the object in the slot. The slot itself remains and can be filled
    // again later.
    void put(EntityIndex slot, std::optional<Entity> entity) {
        document.put_slot(slot, std::move(entity));
        changes_.slots.push_back(slot);
    }
    // The exchange leaves an empty list behind, so the next batch doesn't report old slots again.
    // Calling this without any noted slots is still useful: some tests change a setting and expect
    // the scene to notice it by itself.
    void apply() { scene.apply(document, std::exchange(changes_, {})); }

  private:
    Changes changes_;
};

/// Construction lines have this colour, so that tests can leave them out. Each chunk cuts a
/// construction line at other points, so the pieces can't be compared.
constexpr Color endless = Color::rgb(1, 2, 3);

/// A corner of a line or a triangle: its position in tenths of a unit, and its colour.
using Corner = std::tuple<long, long, ColorWord>;
/// Returns the corners of everything that a scene shows, except construction lines. The corners are
/// sorted, so the result doesn't depend on how the scene is divided into chunks.
std::vector<Corner> shown(const Scene& scene) {
    std::vector<Corner> corners;
    const auto add = [&](const SceneChunk& chunk, const VertexBuffer<PlainVertex>& list) {
        for (const PlainVertex& v : list) {
            // Only the lower 24 bits of the colour are compared, because the top byte isn't part
            // of what resolve_rgb returns.
            if ((v.color & 0xFFFFFF) == endless.resolve_rgb({})) continue;
            // Vertices are relative to the origin of their chunk, and two scenes may choose
            // different origins. Adding the origin makes them comparable, and rounding to tenths
            // removes the small float errors: 12.34 becomes 123 in both scenes.
            corners.emplace_back(std::lround((v.x + chunk.origin.x) * 10),
                                 std::lround((v.y + chunk.origin.y) * 10), v.color);
        }
    };
    for (const SceneChunk& chunk : scene.chunks()) {
        add(chunk, *chunk.plain_lines);
        add(chunk, *chunk.fills);
    }
    std::sort(corners.begin(), corners.end());
    return corners;
}

// Returns the slots that a query reports for a window. It also fails the test if a slot is
// reported twice, which a plain set would conceal.
std::set<EntityIndex> found(const Scene& scene, const BBox& window) {
    std::set<EntityIndex> slots;
    scene.query(window, [&](EntityIndex slot) {
        EXPECT_TRUE(slots.insert(slot).second) << slot << " found twice";
        return true;
    });
    return slots;
}

// Compares the edited scene with a new one built from the same document, then checks the rules
// that each chunk of the edited scene must keep. Call it after the scene has received the changes,
// or the two will differ for that reason alone.
void expect_equal(const Editor& editor) {
    Scene anew;
    // The new scene takes over the tolerance of the edited one. With another tolerance, curves
    // would get other corners.
    anew.rebuild(editor.document, {editor.scene.tolerance()});
    EXPECT_TRUE(shown(editor.scene) == shown(anew));
    EXPECT_EQ(editor.scene.extents(), anew.extents());
    EXPECT_EQ(editor.scene.construction_lines(), anew.construction_lines());
    // The small window checks that the search picks the right objects. The huge one checks that no
    // slot was lost and that no erased one is left.
    for (const BBox& window : {BBox{{10, 10}, {30, 30}}, BBox{{-1e9, -1e9}, {1e9, 1e9}}}) {
        EXPECT_EQ(found(editor.scene, window), found(anew, window));
    }
    for (const SceneChunk& chunk : editor.scene.chunks()) {
        // The members of a chunk must remain in ascending order and within the size limit, no
        // matter in which order the edits came.
        EXPECT_TRUE(std::ranges::is_sorted(*chunk.members));
        EXPECT_LE(chunk.members->size(), SceneChunk::most_members);
    }
}

TEST(Scene, AfterAnyEditsEqualsOneBuiltAnew) {
    // The seed is fixed, so each run makes the same edits and a failure can be repeated.
    std::mt19937 random(3);
    const auto any_entity = [&] {
        // The positions lie on a grid from 0 to 99.5 in steps of 0.5. With thousands of objects on
        // it many overlap, which makes their draw order matter.
        const P p{random() % 200 * 0.5, random() % 200 * 0.5};
        Entity entity = entity_of(Line{p, p + P{1, 1}});
        // The values 6 and 7 have no case, so about a quarter of the entities remain ordinary
        // lines on the first layer.
        switch (random() % 8) {
            case 0:
                entity.geom = Solid{{p, p + P{1, 0}, p + P{0, 1}}};
                break;
            case 1:
                entity.geom = reference("B", p);
                break;
            case 2:
                // Both values of the flag get the colour that shown() leaves out. The extents, the
                // list of construction lines and the queries still compare these entities.
                entity.props.set_flag("constructionRay", random() % 2);
                entity.color = endless;
                break;
            case 3:
                entity.dorder = static_cast<int>(random() % 3) - 1;
                break;
            case 4:
                entity.layer = random() % 2;
                break;
            case 5:
                entity.hidden = Entity::Hidden;
                break;
        }
        return entity;
    };
    Editor editor;
    const auto put_block = [&](double size) {
        Block block;
        block.entities = {entity_of(Line{{0, 0}, {size, size}})};
        editor.document.blocks.put("B", Shared<Block>(block));
    };
    put_block(1);
    // "Outer" holds a reference to "B", so a new version of "B" must also reach objects that
    // contain it two levels down.
    editor.document.blocks.put("Outer", Shared<Block>(Block{{entity_of(reference("B"))}}));
    // These objects bypass the editor's list of changes, because the rebuild below reads the whole
    // document anyway.
    for (int i = 0; i < 9000; ++i) editor.document.push_entity(any_entity());
    editor.document.push_entity(entity_of(reference("Outer", {50, 50})));
    editor.scene.rebuild(editor.document, {0.01});
    expect_equal(editor);

    // The scene applies a few changes one by one, and many changes together.
    for (const int count : {1, 20, 6000}) {
        for (int i = 0; i < count; ++i) {
            // A quarter of the edits add an object, three sixteenths erase one, and the rest
            // replace one. The slot may already be empty, and in a large batch the same slot can
            // turn up several times. The scene must cope with both.
            const EntityIndex slot = random() % editor.document.entities.size();
            if (random() % 4 == 0) {
                editor.add(any_entity());
            } else if (random() % 4 == 0) {
                editor.put(slot, std::nullopt);
            } else {
                editor.put(slot, any_entity());
            }
        }
        editor.apply();
        expect_equal(editor);
    }

    put_block(3);
    Changes blocks;
    // Changing a block touches no slot of the drawing, so the scene has to learn about it through
    // this flag.
    blocks.blocks = true;
    editor.scene.apply(editor.document, blocks);
    expect_equal(editor);

    editor.document.layers[1].on = false;
    Changes layers;
    layers.layers = layers.only_looks = true;
    editor.scene.apply(editor.document, layers);
    expect_equal(editor);
    // Nothing has changed since the last call, so synchronizing everything must lead to the same
    // picture.
    editor.scene.resync_all(editor.document);
    expect_equal(editor);
}

TEST(Scene, MeasuresBlocksThatUndoHasBroughtBackAnewForOtherStyles) {
    Editor editor;
    Entity dimension;
    dimension.geom = Shared<Dim>(Dim{.b = {100, 0}, .loc = {50, 20}});
    editor.document.blocks.put("Plate", Shared<Block>(Block{{dimension}}));
    editor.document.push_entity(entity_of(reference("Plate")));
    editor.scene.rebuild(editor.document, {0.01});

    Changes blocks;
    blocks.blocks = true;
    // Putting this copy back later imitates UNDO. "Plate" is then the same as at the start,
    // although the scene has been told about two changes of blocks in between.
    const BlockMap before = editor.document.blocks;
    editor.document.blocks.put("Unused", Shared<Block>(Block()));
    editor.scene.apply(editor.document, blocks);
    editor.document.blocks = before;
    editor.scene.apply(editor.document, blocks);

    // The dimension line lies at y = 20, so at its normal size the text ends below this window.
    const BBox above_the_text{{45, 30}, {55, 40}};
    EXPECT_EQ(found(editor.scene, above_the_text).size(), 0u);
    editor.document.settings.set_number("dimScale", 20);
    // No slot is noted here. The scene must notice the new dimScale by itself and measure the
    // block again. If it relied on the old bounds of "Plate", the query would miss the enlarged
    // text.
    editor.apply();
    EXPECT_EQ(found(editor.scene, above_the_text).size(), 1u);
}

TEST(Scene, TouchesOnlyChunksThatHoldWhatChanged) {
    Editor editor;
    for (int i = 0; i < 10'000; ++i) {
        Entity entity = entity_of(Line{{double(i), 0}, {i + 0.5, 0}});
        // Only object 5000 is on layer 1, so switching that layer may affect only the one chunk
        // that holds it.
        entity.layer = i == 5000;
        editor.document.push_entity(entity);
    }
    editor.scene.rebuild(editor.document, {});
    ASSERT_EQ(editor.scene.chunks().size(), 3u);
    // Returns how many chunks got another version while the edit ran. It compares chunks by their
    // index, so the edit must not reduce their number.
    const auto changed_by = [&](const std::function<void()>& edit) {
        std::vector<std::uint64_t> before;
        for (const SceneChunk& chunk : editor.scene.chunks()) before.push_back(chunk.version);
        edit();
        std::size_t changed = 0;
        for (std::size_t i = 0; i < before.size(); ++i) {
            changed += editor.scene.chunks()[i].version != before[i];
        }
        return changed;
    };
    Changes layers;
    layers.layers = layers.only_looks = true;
    EXPECT_EQ(changed_by([&] {
                  editor.document.layers[1].on = false;
                  editor.scene.apply(editor.document, layers);
              }),
              1u);
    // The layer was already off, so reporting the change again must not cause any drawing.
    EXPECT_EQ(changed_by([&] { editor.scene.apply(editor.document, layers); }), 0u);
    EXPECT_EQ(changed_by([&] {
                  editor.put(7, std::nullopt);
                  editor.apply();
              }),
              1u);
    Changes settings;
    settings.settings = true;
    EXPECT_EQ(changed_by([&] {
                  editor.document.settings.set_number("dimTxt", 9);
                  editor.scene.apply(editor.document, settings);
              }),
              0u)
        << "there are no dimensions";
}

/// After a layer has changed, the extents of a large drawing must be correct at once. But its
/// objects are only drawn again when they come into view.
TEST(Scene, GivesManyObjectsOtherLooksAsTheyAreSeen) {
    Editor editor;
    constexpr int in_row = 400;
    // This makes 400 * 400 = 160,000 lines in a square grid.
    for (int i = 0; i < in_row * in_row; ++i) {
        const P at(i % in_row, i / in_row);
        Entity entity = entity_of(Line{at, at + P{0.5, 0.5}});
        // The ten columns on the left are entirely on layer 1, so hiding it moves the left edge of
        // the extents from 0 to 10. Every seventh object elsewhere is on it too, which spreads the
        // change over the whole drawing.
        entity.layer = at.x < 10 || i % 7 == 0 ? 1 : 0;
        editor.document.push_entity(std::move(entity));
    }
    editor.scene.rebuild(editor.document, {0.1});
    Changes layers;
    layers.layers = layers.only_looks = true;
    // Sets one member of layer 1, given as a pointer to member, and compares the extents before
    // anything is drawn again. Only after that does it draw what is pending and compare the full
    // picture.
    const auto change = [&](auto member, auto value) {
        editor.document.layers[1].*member = value;
        editor.scene.apply(editor.document, layers);
        Scene anew;
        anew.rebuild(editor.document, {0.1});
        EXPECT_EQ(editor.scene.extents(), anew.extents());
        const Scene::SeenArea all{anew.extents(), 0.1};
        // Each call may take up to a second. The result is true as long as work remains, so the
        // loop ends when the scene is up to date.
        while (editor.scene.tessellate_pending(editor.document, {&all, 1}, platform::Seconds(1))) {
        }
        expect_equal(editor);
    };
    change(&Layer::on, false);
    change(&Layer::on, true);
    // This colour must differ from the one for construction lines, (1, 2, 3), or shown() would
    // leave these objects out of the comparison.
    change(&Layer::color, Color::rgb(1, 2, 4));
}

/// Each text lies on a wipeout, and a solid lies below both. All of them have different draw
/// orders. Still, the scene needs only a few chunks, because most of the objects don't touch each
/// other.
TEST(Scene, SharesChunksAmongDrawOrdersThatDoNotTouch) {
    Editor editor;
    const auto add = [&](int i) {
        // Each group has a cell of 10 by 10 units, with 50 cells in a row. The solid is 9 units
        // wide, so neighbours don't touch.
        const P at{i % 50 * 10.0, i / 50 * 10.0};
        Entity mask = entity_of(Wipeout{{at, at + P{4, 0}, at + P{4, 4}, at + P{0, 4}}});
        Entity number = entity_of(Text{at + P{1, 1}, 2, 0, "7"});
        Entity floor = entity_of(Solid{{at, at + P{9, 0}, at + P{0, 9}, at + P{9, 9}}});
        // Group 2, for example, gets the orders 5 for the mask, 6 for the text and -3 for the
        // floor. No two objects share an order.
        mask.dorder = 2 * i + 1;
        number.dorder = 2 * i + 2;
        floor.dorder = -i - 1;
        for (const Entity& entity : {mask, number, floor}) editor.add(entity);
    };
    for (int i = 0; i < 1000; ++i) add(i);
    editor.scene.rebuild(editor.document, {0.01});
    // There are 3000 different draw orders here, but one chunk each for the floors, the masks and
    // the texts is enough.
    EXPECT_EQ(editor.scene.chunks().size(), 3u);
    // New groups must join the existing chunks even if they arrive one at a time.
    for (int i = 1000; i < 1100; ++i) {
        add(i);
        editor.apply();
    }
    EXPECT_EQ(editor.scene.chunks().size(), 3u);

    // A line that touches all objects must be drawn after them, which needs another chunk.
    Entity frame = entity_of(Line{{-5, -5}, {500, 500}});
    // The highest order so far is 2 * 1099 + 2 = 2200, so the frame comes last.
    frame.dorder = 5000;
    editor.add(frame);
    editor.apply();
    EXPECT_EQ(editor.scene.chunks().size(), 4u);
}

TEST(Scene, ShowsOneDrawingInSeveralLooksAndSharesWhatIsAlike) {
    // The drawing has three kinds of objects, each in chunks of its own: lines, lines on layer 1,
    // and annotative dimensions.
    Editor editor;
    // The number i is also the slot of the entity. Slots from 10,000 to 13,999 are lines on layer
    // 1, and those from 20,000 on are dimensions.
    const auto add = [&](int i) {
        Entity entity = entity_of(Line{{double(i), 0}, {i + 0.5, 0}});
        entity.layer = i >= 10'000 && i < 14'000;
        if (i >= 20'000) {
            Dim dim;
            dim.a = {double(i), 0};
            dim.b = {i + 0.5, 0};
            dim.loc = {double(i), 1};
            entity.geom = Shared<Dim>(dim);
            entity.set_anno_scales({{1}});
        }
        return entity;
    };
    for (int i = 0; i < 20'100; ++i) editor.document.push_entity(add(i));
    editor.scene.rebuild(editor.document, {0.01});

    ViewportScenes viewports;
    // Returns a copy of the document whose own settings give the look of the viewport. A scene
    // built from this copy shows what the viewport should show.
    const auto in_look = [&](const SceneLook& look) {
        Document other = editor.document;
        other.hidden_layers = look.hidden_layers;
        other.viewport_anno_scale = look.anno_scale;
        return other;
    };
    const auto draw_all = [&](Scene& scene) {
        const Scene::SeenArea all{{{-1e6, -1e6}, {1e6, 1e6}}, 0.01};
        // Both scenes are passed in one call, since the viewport's scene may use chunks that
        // belong to the model's scene.
        const Scene::Seen seen[]{{&editor.scene, {all}}, {&scene, {all}}};
        EXPECT_FALSE(Scene::tessellate_pending(editor.document, seen, platform::Seconds(60)));
    };
    /// Returns how many chunks of a viewport's scene are its own, not shared with the model's
    /// scene.
    const auto own_chunks = [&](const SceneLook& look) {
        Scene& scene = *viewports.of(editor.scene, {look}).front();
        draw_all(scene);
        Scene anew;
        anew.rebuild(in_look(look), {0.01});
        EXPECT_TRUE(shown(scene) == shown(anew));
        std::size_t own = 0;
        for (std::size_t i = 0; i < scene.chunks().size(); ++i) {
            // Comparing addresses shows whether both scenes use the very same chunk. This needs
            // the chunks of both scenes to be in the same order.
            own += &scene.chunks()[i] != &editor.scene.chunks()[i];
        }
        return own;
    };
    SceneLook plain{{}, 1}, frozen = plain, small{{}, 0.5};
    frozen.hidden_layers.add(1);
    // A viewport that looks just like the model gets no scene of its own, but the model's.
    EXPECT_EQ(viewports.of(editor.scene, {plain}).front(), &editor.scene);
    const auto expect_looks = [&] {
        // Hiding layer 1 may only affect the chunks with its 4000 lines, and another annotation
        // scale only those with the 100 dimensions. At least one chunk must differ, or the look
        // would have had no effect.
        const std::size_t with_layer = own_chunks(frozen), with_dimensions = own_chunks(small);
        EXPECT_TRUE(with_layer >= 1 && with_layer <= 2) << with_layer;
        EXPECT_TRUE(with_dimensions >= 1 && with_dimensions <= 2) << with_dimensions;
    };
    expect_looks();

    for (const EntityIndex slot : {5, 12'000, 20'050}) {  // one object of each kind
        editor.put(slot, std::nullopt);
        editor.apply();
        expect_looks();
    }
    Entity newcomer = add(7);
    newcomer.layer = 1;
    editor.put(7, newcomer);  // its chunk now also has a layer that the viewport hides
    editor.apply();
    EXPECT_GE(own_chunks(frozen), 2U);

    // Entering a viewport and leaving it must not draw any chunk again.
    const auto versions = [&] {
        std::vector<std::uint64_t> all;
        for (const SceneChunk& chunk : editor.scene.chunks()) all.push_back(chunk.version);
        return all;
    };
    const auto before = versions();
    // This draws the viewport's own chunks first, so that entering the viewport below finds them
    // ready.
    own_chunks(frozen);
    // A chunk that is drawn after this point would get a version above this number. So if the
    // highest version is lower, entering the viewport has drawn nothing.
    const std::uint64_t last = next_render_serial();
    Document inside = in_look(frozen);
    viewports.change_look(editor.scene, inside, {});
    EXPECT_LT(std::ranges::max(versions()), last);
    Scene anew;
    anew.rebuild(inside, {0.01});
    EXPECT_TRUE(shown(editor.scene) == shown(anew));
    viewports.change_look(editor.scene, editor.document, {});
    EXPECT_EQ(versions(), before);

    // Another annotation scale also changes the bounding boxes by which objects are found.
    editor.document.viewport_anno_scale = 0.1;
    // The changes are empty on purpose: the scene must compare the annotation scale itself.
    editor.scene.apply(editor.document, {});
    expect_equal(editor);

    // The setting "annoAll" only affects annotative objects. So only the chunks of these are drawn
    // again.
    const auto at_all_scales = versions();
    editor.document.settings.set_flag("annoAll", false);
    editor.scene.apply(editor.document, {});
    expect_equal(editor);
    const auto now = versions();
    std::size_t redrawn = 0;
    for (std::size_t i = 0; i < now.size(); ++i) redrawn += now[i] != at_all_scales[i];
    EXPECT_TRUE(redrawn >= 1 && redrawn <= 2) << redrawn;
}

TEST(Scene, FollowsTheZoomWithPositionsThatStayExact) {
    Editor editor;
    // At this distance a float can only hold steps of 0.5, while the circles have a radius of
    // 0.004. They can only look right if their positions are stored relative to an origin nearby.
    const P far{5e6, 7e6};
    for (int i = 0; i < 100; ++i) {
        editor.document.push_entity(entity_of(Circle{far + P{i * 0.01, 0}, 0.004}));
    }
    // The line also stretches the extents to 1e9 units, so the view of the circles is a tiny part
    // of the drawing.
    editor.document.push_entity(entity_of(Line{{0, 0}, {1e9, 1e9}}));  // a single object far away
    editor.scene.rebuild(editor.document, {});

    const BBox view = BBox::around(far, far + P{0.1, 0.1});
    const auto look = [&](std::initializer_list<double> tolerances) {
        std::vector<Scene::SeenArea> areas;
        for (const double tolerance : tolerances) areas.push_back({view, tolerance});
        return editor.scene.tessellate_pending(editor.document, areas, platform::Seconds(60));
    };
    EXPECT_FALSE(look({1e-5}));
    const SceneChunks chunks = editor.scene.chunks();
    const SceneChunk& chunk = chunks[0];
    double worst = 0;
    std::size_t seen = 0;
    for (const PlainVertex& v : *chunk.plain_lines) {
        const P p = chunk.origin + P{v.x, v.y};
        if (!view.contains(p)) continue;
        // The centres are 0.01 apart and the radius is 0.004, so a point on a circle is less than
        // half a step from its own centre. Rounding therefore finds the right circle.
        const double i = std::round((p.x - far.x) / 0.01);
        worst = std::max(worst, std::abs(distance(p, far + P{i * 0.01, 0}) - 0.004));
        ++seen;
    }
    // The view holds about ten upper halves of circles. More than 200 line ends mean some ten
    // segments for each half.
    EXPECT_GT(seen, 200u) << "circles are still coarse";
    EXPECT_LT(worst, 1e-6);

    const std::uint64_t version = chunk.version;
    look({1e-5});
    EXPECT_EQ(chunk.version, version) << "nothing was stale";
    // If several views show the same chunk, the finest tolerance counts. The coarser view must not
    // cause the chunk to be drawn again.
    look({1e-3, 1e-5});
    EXPECT_EQ(chunk.version, version) << "it is fine enough for both views";
}

// Counts the ends of plain lines inside the window, not the lines. A line that lies wholly inside
// counts twice, and one that was cut into pieces counts twice for each piece.
std::size_t lines_in(const Scene& scene, const BBox& window) {
    std::size_t count = 0;
    for (const SceneChunk& chunk : scene.chunks()) {
        for (const PlainVertex& v : *chunk.plain_lines) {
            count += window.contains(chunk.origin + P{v.x, v.y});
        }
    }
    return count;
}

/// Two viewports with different scales show the same hatch. The viewport with the large scale shows
/// the lines of the hatch, and the one with the small scale shows an even fill.
TEST(Scene, ShowsPatternsInEachViewportAtItsScale) {
    Editor editor;
    Hatch hatch;
    hatch.htype = HatchType::User;
    hatch.spacing = 1;
    hatch.loops = {{{0, 0}, {100, 0}, {100, 100}, {0, 100}}};
    editor.document.push_entity(entity_of(Shared(hatch)));
    editor.scene.rebuild(editor.document, {});

    ViewportScenes viewports;
    const SceneLook detail{.anno_scale = 1, .through_viewport = true},
        plan{.anno_scale = 0.01, .through_viewport = true};
    const std::vector<Scene*> scenes = viewports.of(editor.scene, {detail, plan});
    const BBox all{{0, 0}, {100, 100}};
    // Both scenes show the same area, but the second has a tolerance of 1, which is as large as
    // the distance between the hatch lines. At that size they can't be told apart.
    const Scene::Seen seen[]{{scenes[0], {{all, 0.01}}}, {scenes[1], {{all, 1}}}};
    EXPECT_FALSE(Scene::tessellate_pending(editor.document, seen, platform::Seconds(60)));
    EXPECT_GT(lines_in(*scenes[0], all), 90u);
    EXPECT_EQ(lines_in(*scenes[1], all), 0u);
}

TEST(Scene, DrawsPatternsWhereSomebodyLooks) {
    Editor editor;
    Hatch field, fill;
    field.loops = {{{0, 0}, {1e6, 0}, {1e6, 1e6}, {0, 1e6}}};
    field.pattern = "AR-SAND";
    fill.htype = HatchType::Solid;
    fill.loops.emplace_back();
    // The second hatch is a polygon with 100 corners on a circle with a radius of 1e6.
    for (int i = 0; i < 100; ++i) fill.loops[0].push_back(at_angle(i * pi / 50) * 1e6);
    editor.add(entity_of(Shared<Hatch>(field)));
    editor.add(entity_of(Shared<Hatch>(fill)));
    editor.scene.rebuild(editor.document, {});
    const BBox everywhere{{0, 0}, {1e6, 1e6}};
    EXPECT_EQ(lines_in(editor.scene, everywhere), 0U) << "too dense";
    // Finds the version of the chunk with the solid fill, which is recognized by not depending on
    // the zoom. A result of 0 would mean that there is no such chunk, so this is checked as well.
    const auto fill_version = [&] {
        std::uint64_t version = 0;
        for (const SceneChunk& chunk : editor.scene.chunks()) {
            if (!chunk.depends_on_zoom) version = chunk.version;
        }
        EXPECT_GT(version, 0U);
        return version;
    };
    const std::uint64_t version = fill_version();

    // The pattern has 70 dots and 5 strokes in each square of three inches. This must hold for
    // every part of the hatch that comes into view.
    const double width = 3000;
    // The second view overlaps the first, shifted by an eighth of its width. The others lie far
    // away, where nothing has been drawn yet.
    for (const P corner : {P{0, 0}, P{width / 8, 0}, P{3 * width, 5 * width}, P{9e5, 9e5}}) {
        const BBox view{corner, corner + P{width, width}};
        // The tolerance is that of a view shown about 2000 pixels wide.
        const Scene::SeenArea area{view, width / 2000 * pixel_share};
        editor.scene.tessellate_pending(editor.document, {&area, 1}, platform::Seconds(60));
        // Each square is 76.2 units wide and holds 70 + 5 = 75 strokes. A view 3000 units wide
        // covers about 1550 squares, which makes some 116,000 strokes, each with two ends.
        const double dots = 75 * (width / 76.2) * (width / 76.2);
        EXPECT_NEAR(static_cast<double>(lines_in(editor.scene, view)), 2 * dots, 0.03 * dots);
        // The whole field is more than 100,000 times as large as a view. This limit makes sure
        // that the pattern is drawn only around the view, and that views seen earlier don't pile
        // up.
        EXPECT_LT(lines_in(editor.scene, everywhere), 10 * dots);
    }
    EXPECT_EQ(fill_version(), version) << "a fill is the same at any zoom";
}

/// A hatch line must not stick out of the hatch. Dots must keep their full length at the edge, or
/// they would look faint.
TEST(Scene, KnowsWhereLinesOfHatchesEnd) {
    Hatch lines, dots;
    lines.htype = HatchType::User;
    lines.spacing = 10;
    dots.pattern = "DOTS";
    dots.scale = 5;
    lines.loops = dots.loops = {{{0, 0}, {100, 0}, {100, 100}, {0, 100}}};
    Entity wide = entity_of(Shared<Hatch>(lines));
    wide.lw = 100;
    struct {
        Entity entity;
        LineEnd end;
    } cases[]{{entity_of(Shared<Hatch>(lines)), LineEnd::Edge},
              {wide, LineEnd::Edge},
              {entity_of(reference("FLOOR")), LineEnd::Edge},
              {entity_of(Shared<Hatch>(dots)), LineEnd::Free},
              {entity_of(reference("SAND")), LineEnd::Free},
              {entity_of(Pline{{{0, 0}, {100, 0}, {100, 100}}, {}, true}), LineEnd::Joint}};
    for (const auto& [entity, end] : cases) {
        Drawing drawing;
        drawing.put_block("FLOOR", {entity_of(Shared<Hatch>(lines))});
        drawing.put_block("SAND", {entity_of(Shared<Hatch>(dots))});
        const EntityIndex index = drawing.document.push_entity(entity);
        Scene scene;
        scene.rebuild(drawing.document, {});
        // The highlight is produced separately from the chunks, so its line ends are checked as
        // well.
        const Highlight glow = scene.tessellate_highlight(drawing.document, {&index, 1}, 0.1, {});
        EXPECT_FALSE(glow.lines.empty());
        for (const PlainVertex& vertex : glow.lines) EXPECT_EQ(vertex.end(), end);
        std::size_t shown = 0;
        for (const SceneChunk& chunk : scene.chunks()) {
            for (const PlainVertex& vertex : *chunk.plain_lines) {
                EXPECT_EQ(vertex.end(), end);
                ++shown;
            }
            for (const StyledLine& line : *chunk.styled_lines) {
                // The style word holds the kinds of both ends: one in bits 24 and 25, the other
                // from bit 26 on. The shift is applied before the mask.
                EXPECT_EQ(LineEnd(line.style >> 24 & 3), end);
                EXPECT_EQ(LineEnd(line.style >> 26), end);
                ++shown;
            }
        }
        // Without this count the test would also pass if the scene showed no lines.
        EXPECT_GT(shown, 0u);
    }
}

TEST(Scene, SaysOnceThatItLeftSomethingOut) {
    Editor editor;
    ArrayDef items;
    // An array of 100 by 100 items draws 10,000 lines, which the scene can show in full. The outer
    // array repeats a block that holds such an array, which would make 100 million lines.
    items.k = ArrayDef::Rect{100, 100, 2, 2};
    Insert inner = reference("Line"), outer = reference("Array");
    inner.arr = outer.arr = Shared<ArrayDef>(items);
    editor.document.blocks.put("Line", Shared<Block>(Block{{entity_of(Line{{0, 0}, {1, 0}})}}));
    editor.document.blocks.put("Array", Shared<Block>(Block{{entity_of(inner)}}));
    editor.document.push_entity(entity_of(inner));
    editor.scene.rebuild(editor.document, {0.01});
    EXPECT_FALSE(editor.scene.take_message());
    editor.add(entity_of(outer));
    editor.apply();
    // Taking the message removes it, so the second call returns nothing and the user isn't told
    // twice.
    EXPECT_TRUE(editor.scene.take_message());
    EXPECT_FALSE(editor.scene.take_message());
}

TEST(Scene, AnswersOnlyWithWhatMayBePicked) {
    Editor editor;
    Entity hidden = entity_of(Line{{0, 0}, {1, 1}});
    hidden.hidden = Entity::Hidden;
    editor.add(hidden);
    editor.add(entity_of(Circle{{0, 0}, 1}));
    editor.add(entity_of(Arc{{0, 0}, 1, 0, 1}));
    // This ray starts far from the window and runs away from it, yet its slot 3 is expected below.
    // The query returns construction lines wherever the window is.
    Entity ray = entity_of(Line{{500, 500}, {501, 501}});
    ray.props.set_flag("constructionRay", true);
    editor.add(ray);
    editor.add(entity_of(Text{{0, 0}, 1, 0, "x"}));
    editor.scene.rebuild(editor.document, {});

    std::set<EntityIndex> slots;
    // A set bit excludes a kind of object. Arcs have a bit of their own, so the arc in slot 2
    // remains although circles are excluded.
    const KindFilter no_circles = 1u << kind_info(GeomKind::Circle).filter_bit;
    const BBox window{{-1, -1}, {1, 1}};
    const auto note = [&](EntityIndex slot) {
        slots.insert(slot);
        return true;
    };
    editor.scene.query_visible(editor.document, no_circles, window, note);
    // Slot 0 is missing because it is hidden, and slot 1 because it is a circle.
    EXPECT_EQ(slots, (std::set<EntityIndex>{2, 3, 4}));
    EXPECT_LT(editor.scene.extents().max.x, 2) << "construction lines do not count";
}

TEST(Scene, KeepsTheOrderInWhichNewObjectsShowOnCovers) {
    Editor editor;
    const Wipeout cover{{{0, 0}, {9, 0}, {9, 9}}};
    editor.document.blocks.put("B", Shared<Block>(Block{{entity_of(cover)}}));
    editor.document.blocks.put("Outer", Shared<Block>(Block{{entity_of(reference("B"))}}));
    editor.add(entity_of(Line{{0, 0}, {1, 1}}));
    editor.scene.rebuild(editor.document, {0.01});
    // Without any wipeout, new objects can keep the draw order 0.
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 0);

    Entity low = entity_of(cover), high = entity_of(reference("Outer"));
    low.dorder = 3;
    high.dorder = 8;
    editor.add(low);
    const EntityIndex highest = editor.add(high);
    editor.apply();
    // The result is one more than the order of the highest wipeout, 8 + 1. That wipeout is nested
    // two blocks deep, so the order of the outermost reference is what counts.
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 9);
    editor.put(highest, std::nullopt);
    editor.apply();
    // With the highest one erased, the wipeout with order 3 determines the result again. It isn't
    // enough to remember the highest order ever seen.
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 4);
    Scene anew;
    anew.rebuild(editor.document, {0.01});
    EXPECT_EQ(anew.order_above_wipeouts(), 4);
}

TEST(Scene, ForgetsACoverThatGoesWhileTheAnnotationScaleChanges) {
    Editor editor;
    Entity note = entity_of(Text{{0, 0}, 2.5, 0, "i"});
    // The annotative text makes the drawing depend on the annotation scale, so the scene has to
    // measure objects again when the scale changes.
    note.set_anno_scales({{1}});
    const Entity cover = entity_of(Wipeout{{{0, 0}, {9, 0}, {9, 9}}});
    editor.document.blocks.put("B", Shared<Block>(Block{{note, cover}}));
    editor.add(entity_of(reference("B")));
    editor.scene.rebuild(editor.document, {0.01});
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 1);

    editor.document.blocks.put("B", Shared<Block>(Block{{note}}));
    editor.document.settings.set_number("annoScale", 0.1);
    // The new block and the new scale arrive in the same call. The wipeout must be forgotten even
    // though the scene also has to handle the scale.
    editor.scene.apply(editor.document, {.blocks = true});
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 0);

    const EntityIndex last = editor.add(cover);
    editor.add(note);
    editor.apply();
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 1);
    editor.put(last, std::nullopt);
    // The same again for a wipeout that lies directly in the drawing: it is erased in the same
    // step in which the scale changes.
    editor.document.settings.set_number("annoScale", 0.2);
    editor.apply();
    EXPECT_EQ(editor.scene.order_above_wipeouts(), 0);
}

/// Adds the block "Plan" with 20,000 lines. This block also contains a reference to the block
/// "Wing", which has 20,000 lines, too.
void put_plan(Document& document, std::vector<Entity> more = {}) {
    std::vector<Entity> lines;
    for (int i = 0; i < 20'000; ++i) {
        // The lines form 100 rows of 200, so they reach up to about y = 99.
        const P p{i % 200 * 1.0, i / 200 * 1.0};
        lines.push_back(entity_of(Line{p, p + P{0.5, 0.25}}));
    }
    document.blocks.put("Wing", Shared<Block>(Block{lines}));
    // "Wing" is placed at y = 200, clear of the plan's own lines. One reference to "Plan" thus
    // shows 40,000 lines, and additional objects come after all of them.
    lines.push_back(entity_of(reference("Wing", {0, 200})));
    lines.insert(lines.end(), more.begin(), more.end());
    document.blocks.put("Plan", Shared<Block>(Block{lines, {1, 1}}));
}

TEST(Scene, DrawsLargeReferencesInPartsAsIfTheirObjectsWereLoose) {
    const Entity area = entity_of(Solid{{{0, 0}, {9, 0}, {0, 9}}});
    Editor plan, loose;
    put_plan(plan.document, {area});
    const Entity shown_plan = entity_of(reference("Plan", {500, 500}, 2));
    const EntityIndex slot = plan.document.push_entity(shown_plan);
    std::vector<Entity> pieces{shown_plan};
    // Explodes references until only simple objects are left. The order in which they come off the
    // stack doesn't matter for the comparison, because shown() sorts the corners.
    while (!pieces.empty()) {
        const Entity piece = std::move(pieces.back());
        pieces.pop_back();
        if (!piece.as<Insert>()) {
            loose.document.push_entity(piece);
        } else {
            const auto parts = tess::explode_entity(piece, plan.document);
            pieces.insert(pieces.end(), parts->begin(), parts->end());
        }
    }
    plan.scene.rebuild(plan.document, {0.01});
    loose.scene.rebuild(loose.document, {0.01});
    EXPECT_TRUE(shown(plan.scene) == shown(loose.scene));
    // This many chunks show that the reference was really divided and not drawn as a whole.
    EXPECT_GT(plan.scene.chunks().size(), 10u);

    // Zooming into one corner of the plan must only draw the parts in this corner again.
    std::vector<std::uint64_t> versions;
    for (const SceneChunk& chunk : plan.scene.chunks()) versions.push_back(chunk.version);
    const Scene::SeenArea seen{{{500, 500}, {510, 510}}, 1e-4};
    plan.scene.tessellate_pending(plan.document, {&seen, 1}, platform::Seconds(60));
    std::size_t changed = 0;
    for (std::size_t i = 0; i < versions.size(); ++i) {
        changed += plan.scene.chunks()[i].version != versions[i];
    }
    EXPECT_LE(changed, 4u);

    const BBox there{{-800, -1}, {-500, 400}};
    // Puts something else into the slot of the plan and returns the number of line ends. All of
    // them must lie in the window, so nothing of the earlier content may remain elsewhere.
    const auto ends_after = [&](std::optional<Entity> entity) {
        plan.put(slot, std::move(entity));
        plan.apply();
        EXPECT_EQ(lines_in(plan.scene, there), lines_in(plan.scene, {{-1e9, -1e9}, {1e9, 1e9}}));
        return lines_in(plan.scene, there);
    };
    const Entity moved = entity_of(reference("Plan", {-799, 1}));
    EXPECT_EQ(ends_after(moved), 2u * 40'000);
    // The slot changes from a large reference to a single line and back again. The parts must
    // disappear and then return in full, with two ends for each of the 40,000 lines.
    EXPECT_EQ(ends_after(entity_of(Line{there.center(), there.center() + P{0.5, 0}})), 2u);
    EXPECT_EQ(ends_after(moved), 2u * 40'000);
    EXPECT_EQ(ends_after(std::nullopt), 0u);
}

/// If the annotation scale changes, the dimensions in a plan become larger and reach further. The
/// bounding boxes of its chunks must contain them.
TEST(Scene, MeasuresLargeReferencesForEachAnnotationScale) {
    std::vector<Entity> dims;
    for (int i = 0; i < 1000; ++i) {
        const P p{i % 200 * 1.0, i / 200 * 20.0};
        dims.push_back(entity_of(Shared<Dim>(Dim{.a = p, .b = p + P{0.8, 0}, .loc = p})));
        // The dimensions are visible at both scales. At 0.05 they are drawn 1 / 0.05 = 20 times as
        // large as at 1.
        dims.back().set_anno_scales({{1, 0.05}});
    }
    Editor editor;
    put_plan(editor.document, dims);
    editor.add(entity_of(reference("Plan")));
    editor.scene.rebuild(editor.document, {0.3});
    const auto expect_bounds = [](const Scene& scene) {
        for (const SceneChunk& chunk : scene.chunks()) {
            const BBox bounds = chunk.bounds.grown(2);  // room for lines that are a pixel wide
            EXPECT_TRUE(std::ranges::all_of(*chunk.plain_lines, [&](const PlainVertex& v) {
                return bounds.contains(chunk.origin + P{v.x, v.y});
            }));
        }
    };
    Scene viewport;
    // The viewport uses the other scale while the document keeps its own. So the bounds of its
    // chunks can't simply be taken from the model's scene.
    viewport.show_as(editor.scene, {.anno_scale = 0.05, .through_viewport = true}, {});
    const Scene::SeenArea everywhere{{{-1e4, -1e4}, {1e4, 1e4}}, 0.3};
    viewport.tessellate_pending(editor.document, {&everywhere, 1}, platform::Seconds(60));
    expect_bounds(viewport);

    editor.document.settings.set_number("annoScale", 0.05);
    editor.apply();
    // This reference is added after the scale has changed. Its parts must be measured at the new
    // scale, not at the one for which the plan was first divided.
    editor.add(entity_of(reference("Plan", {1000, 0})));
    editor.apply();
    expect_bounds(editor.scene);
    expect_equal(editor);
}

/// If a plan is stretched, its slanted texts reach out of its stretched bounding box. Annotative
/// texts reach even further in a viewport with another scale. All must be visible at the edge of
/// the plan.
TEST(Scene, ShowsTheTextsOfStretchedPlansAtTheirEdges) {
    std::vector<Entity> texts;
    for (int i = 0; i < 100; ++i) {
        // The angle of 0.7 is about 40 degrees. Such a slanted text doesn't fit into its box once
        // the block is stretched in one direction.
        texts.push_back(entity_of(Text{{i * 2.0, 0}, 5, 0.7, "I"}));
        texts.back().set_anno_scales({{1, 0.05}});
    }
    Editor editor;
    put_plan(editor.document, texts);
    // Only the y direction is enlarged, five times, while x keeps its scale.
    editor.add(entity_of(Insert{.name = "Plan", .sy = 5}));
    editor.scene.rebuild(editor.document, {0.01});
    Scene viewport;
    viewport.show_as(editor.scene, {.anno_scale = 0.05, .through_viewport = true}, {});
    const Scene::SeenArea everywhere{{{-1e4, -1e4}, {1e4, 1e4}}, 0.3};
    viewport.tessellate_pending(editor.document, {&everywhere, 1}, platform::Seconds(60));
    for (const Scene* scene : {&editor.scene, &viewport}) {
        std::size_t count = 0;
        for (const SceneChunk& chunk : scene->chunks()) {
            for (const TextLabel& label : scene->labels(chunk, editor.document, {})) {
                // The tiny margin allows for rounding only. A label outside of its chunk's bounds
                // could vanish when the rest of the chunk is out of view.
                EXPECT_TRUE(chunk.bounds.grown(1e-9).contains(tess::label_box(label)));
                ++count;
            }
        }
        // Each text must appear once in total: none may be lost between the parts, and none may be
        // in two of them.
        EXPECT_EQ(count, texts.size());
    }
}

/// In a viewport with another scale, annotative dimensions are larger. They may then reach below a
/// fill that they don't touch in the model, and the fill must hide them.
TEST(Scene, HidesDimensionsBelowFillsAtEveryAnnotationScale) {
    std::vector<Entity> objects;
    for (int i = 0; i < 10'000; ++i) {  // enough to draw the plan in parts
        const P p{i % 100 * 1.0, i / 100 * 1.0};
        objects.push_back(entity_of(Shared<Dim>(Dim{.a = p, .b = p + P{0.8, 0}, .loc = p})));
        objects.back().set_anno_scales({{1, 0.05}});
    }
    // The dimensions end at about x = 100 and the fill begins at 110. They only meet when the
    // dimensions grow to 20 times their size in the viewport.
    Entity fill = entity_of(Solid{{{110, -500}, {500, -500}, {110, 500}, {500, 500}}});
    fill.dorder = 1;
    fill.color = Color::rgb(255, 0, 0);
    objects.push_back(fill);
    Block plan;
    blocks::set_objects(plan, objects);
    // The same objects are tested twice: once inside a large reference that is drawn in parts, and
    // once directly in the drawing.
    Editor attached, loose;
    attached.document.blocks.put("Plan", Shared<Block>(std::move(plan)));
    attached.add(entity_of(reference("Plan")));
    for (const Entity& entity : objects) loose.add(entity);
    for (Editor* editor : {&attached, &loose}) {
        editor->scene.rebuild(editor->document, {0.3});
        Scene viewport;
        const SceneLook look{.anno_scale = 0.05, .through_viewport = true};
        viewport.show_as(editor->scene, look, {});
        const Scene::SeenArea everywhere{{{-1e4, -1e4}, {1e4, 1e4}}, 0.3};
        viewport.tessellate_pending(editor->document, {&everywhere, 1}, platform::Seconds(60));
        for (int i = 0; i < 100; ++i) {
            // The points run through the left part of the fill, from x = 111 to about 131, where
            // the enlarged dimensions reach below it.
            const P at{111 + i * 0.2, i * 1.01};
            // The lowest byte of the colour is red, so this is the opaque red of the fill.
            EXPECT_EQ(seen_in_window(viewport, editor->document, at).color(), 0xFF0000FFu);
        }
    }
}

/// Areas in a large block must cover each other in their draw order, even if they are in different
/// parts of the block. An area outside of the block lies below or above all of them.
TEST(Scene, LaysTheAreasOfLargeReferencesInTheirOrder) {
    std::mt19937 random(3);
    const auto patch = [&](double most) {
        const auto between = [&](double low, double high) {
            return std::uniform_real_distribution<double>(low, high)(random);
        };
        const P at{between(0, 1000), between(0, 1000)}, size{between(1, most), between(1, most)};
        // The corners of a solid go in a zigzag: the two lower ones, then the two upper ones, each
        // pair from left to right.
        Entity entity = entity_of(Solid{{at, at + P{size.x, 0}, at + P{0, size.y}, at + size}});
        entity.color = Color::rgb(random() % 256, random() % 256, random() % 256);
        return entity;
    };
    std::vector<Entity> patches;
    // Every fiftieth patch may be up to 300 units wide. These 400 large ones overlap many small
    // ones that belong to other parts of the block.
    for (int i = 0; i < 20'000; ++i) patches.push_back(patch(i % 50 == 0 ? 300 : 15));
    Editor editor, loose;
    editor.document.blocks.put("Quilt", Shared<Block>(Block{patches}));
    // Adds the same patch to both drawings. In the second drawing the patches of the block lie
    // loose, in the place of the reference, so it has the same order without any division into
    // parts.
    const auto add = [&](const Entity& entity) {
        editor.document.push_entity(entity);
        loose.document.push_entity(entity);
    };
    for (int i = 0; i < 40; ++i) add(patch(300));
    editor.document.push_entity(entity_of(reference("Quilt")));
    for (const Entity& entity : patches) loose.document.push_entity(entity);
    editor.scene.rebuild(editor.document, {0.01});
    EXPECT_GT(editor.scene.chunks().size(), 5u);
    std::vector<EntityIndex> later;
    for (int i = 0; i < 40; ++i) {
        // The size before the patch is added is the slot that the patch will get in the first
        // drawing. In the second drawing it gets another slot, so only the first one is
        // synchronized with this list.
        later.push_back(static_cast<EntityIndex>(editor.document.entities.size()));
        add(patch(300));
    }
    editor.scene.sync(editor.document, later);
    Scene anew;
    anew.rebuild(editor.document, {0.01});
    const StyleContext styles = StyleContext::from_document(loose.document, nullptr);
    for (int i = 0; i < 200; ++i) {
        // The factor 377 scatters the points over the height of the quilt while x moves on by 5.
        const P point{5.0 * i, std::fmod(377.0 * i, 1000)};
        ColorWord expected = 0;
        loose.document.entities.for_each([&](EntityIndex, const Entity& entity) {
            // All patches have the same draw order, so the last one that contains the point is the
            // one to see. The bounding box is exact here, because the patches are upright
            // rectangles.
            if (tess::bounds(entity, styles).contains(point))
                expected = tess::color_word(entity, styles);
        });
        EXPECT_EQ(seen_in_window(editor.scene, editor.document, point).color(), expected) << i;
        EXPECT_EQ(seen_in_window(anew, editor.document, point).color(), expected) << i;
    }
}

Entity area_in(Color color) {
    Entity area = entity_of(Solid{{{50, 50}, {60, 50}, {50, 60}, {60, 60}}});
    area.color = color;
    return area;
}

/// If an attached drawing has grown, it is drawn in parts from then on. These parts must stay below
/// the parts of references that are drawn later.
TEST(Scene, KeepsTheOrderOfLargeReferencesWhenOneBelowGrows) {
    // The colours tell which area is seen: 0xFFFF0000 is blue, as red is in the lowest byte.
    const Entity below = area_in(Color::rgb(255, 0, 0)), above = area_in(Color::rgb(0, 0, 255));
    Editor editor;
    put_plan(editor.document, {above});
    editor.document.blocks.put("Growing", Shared<Block>(Block{{below}}));
    editor.add(entity_of(reference("Growing")));
    editor.add(below);
    editor.add(entity_of(reference("Plan", {1, 1})));
    editor.scene.rebuild(editor.document, {0.01});
    EXPECT_EQ(seen_in_window(editor.scene, editor.document, {52.1, 52}).color(), 0xFFFF0000);
    // "Growing" now has the 20,000 lines of "Wing" instead of one area. Its slot and its draw
    // order are the same as before, so it must remain below the plan.
    editor.document.blocks.put("Growing", *editor.document.blocks.shared("Wing"));
    editor.scene.apply(editor.document, {.blocks = true});
    EXPECT_EQ(seen_in_window(editor.scene, editor.document, {52.1, 52}).color(), 0xFFFF0000);
}

/// A large reference must cover areas with lower draw orders. This must still hold after many other
/// references were added and erased.
TEST(Scene, LaysLargeReferencesOnEarlierAreasAfterManyOthers) {
    const Entity below = area_in(Color::rgb(255, 0, 0)), above = area_in(Color::rgb(0, 0, 255));
    Editor editor;
    put_plan(editor.document, {above});
    const Entity plan = entity_of(reference("Plan", {1, 1}));
    editor.scene.rebuild(editor.document, {1});
    // A reference drawn in parts needs room in the order of the chunks. If erased ones didn't give
    // it back, the plan added at the end might no longer find a place above the area.
    for (int i = 0; i < 70; ++i) {
        const EntityIndex slot = editor.add(plan);
        editor.apply();
        editor.put(slot, std::nullopt);
        editor.apply();
    }
    // Both are added in one step. The plan has the later slot, so its blue area must hide the red
    // one.
    editor.add(below);
    editor.add(plan);
    editor.apply();
    EXPECT_EQ(seen_in_window(editor.scene, editor.document, {52.1, 52}).color(), 0xFFFF0000);
}

/// In a large drawing, the references of one chunk may only draw a limited number of triangles and
/// lines. This limit must not apply to a large reference, which is drawn in parts.
TEST(Scene, ShowsAllAreasOfAPlanBesideALargeDrawing) {
    std::vector<Entity> beds(60'000, entity_of(Solid{{{0, 0}, {9, 0}, {0, 9}, {9, 9}}}));
    Editor editor;
    editor.document.blocks.put("Garden", Shared<Block>(Block{beds}));
    editor.document.push_entity(entity_of(reference("Garden")));
    for (int order = 1; order <= 1500; ++order) {  // gives each of these lines a chunk of its own
        Entity line = entity_of(Line{{0, 0}, {1, 0}});
        line.dorder = order;
        editor.document.push_entity(line);
    }
    editor.scene.rebuild(editor.document, {0.01});
    std::size_t corners = 0;
    for (const SceneChunk& chunk : editor.scene.chunks()) corners += chunk.fills->size();
    // Each solid consists of two triangles and so has six corners, 360,000 in total. The lines add
    // none, so a smaller number means that solids were left out.
    EXPECT_EQ(corners, 6 * beds.size());
    EXPECT_FALSE(editor.scene.take_message());
}

TEST(Scene, ShowsLargeReferencesAlsoInViewports) {
    Editor editor;
    put_plan(editor.document);
    Block wing = *editor.document.blocks.find("Wing");
    // Only the lines within "Wing" move to layer 1. The reference to it in "Plan" stays where it
    // was, so hiding the layer must be decided for the objects inside.
    for (Entity& line : wing.entities) line.layer = 1;
    editor.document.blocks.put("Wing", Shared<Block>(wing));
    editor.document.push_entity(entity_of(reference("Plan")));
    editor.scene.rebuild(editor.document, {0.01});

    SceneLook without_wing = editor.scene.look();
    without_wing.hidden_layers.add(1);
    Scene viewport;
    viewport.show_as(editor.scene, without_wing);
    const BBox everywhere{{-1e9, -1e9}, {1e9, 1e9}};
    const Scene::SeenArea area{everywhere, 0.01};
    viewport.tessellate_pending(editor.document, {&area, 1}, platform::Seconds(60));
    // The 20,000 lines of the plan itself remain, with two ends each. The scene of the model must
    // still have the lines of both blocks.
    EXPECT_EQ(lines_in(viewport, everywhere), 2u * 20'000);
    EXPECT_EQ(lines_in(editor.scene, everywhere), 2u * 40'000);
}

/// If a viewport hides the layer of a fill, the lines below the fill must become visible. This must
/// hold in an attached drawing, and in a drawing that is attached to it.
TEST(Scene, ShowsLinesOfLargeReferencesWhereTheirCoversAreHidden) {
    Block plan, around;
    std::vector<Entity> lines;
    // The lines stand one unit apart, and the fill is large enough to cover them all.
    for (int i = 0; i < 20'000; ++i) lines.push_back(entity_of(Line{{i * 1.0, 0}, {i * 1.0, 1}}));
    Entity fill = entity_of(Solid{{{-1, -1}, {30'000, -1}, {-1, 2}, {30'000, 2}}});
    fill.layer = 1;
    fill.dorder = 1;
    fill.color = Color::rgb(255, 0, 0);
    std::vector<Entity> inner = lines;
    inner.push_back(fill);
    blocks::set_objects(plan, inner);
    // In the first round the fill is part of the plan itself. In the second the plan has only the
    // lines, and the fill lies over it in the drawing around it.
    for (const bool is_nested : {false, true}) {
        Editor editor;
        editor.document.layers.resize(2);
        blocks::set_objects(around, {entity_of(reference("Plan")), fill});
        if (is_nested) plan.entities = lines;
        editor.document.blocks.put("Plan", Shared<Block>(plan));
        editor.document.blocks.put("Around", Shared<Block>(around));
        editor.document.push_entity(entity_of(reference(is_nested ? "Around" : "Plan")));
        editor.scene.rebuild(editor.document, {0.01});
        // This point is halfway up the line at x = 100, so it shows the line once the fill is
        // gone.
        const P on_a_line{100, 0.5};
        const auto color = [&](const Scene& scene) {
            return seen_in_window(scene, editor.document, on_a_line).color();
        };
        EXPECT_EQ(color(editor.scene), 0xFF0000FFu);

        SceneLook without_fill = editor.scene.look();
        without_fill.hidden_layers.add(1);
        Scene viewport;
        viewport.show_as(editor.scene, without_fill);
        const Scene::SeenArea area{{{-1e9, -1e9}, {1e9, 1e9}}, 0.01};
        viewport.tessellate_pending(editor.document, {&area, 1}, platform::Seconds(60));
        // White is the colour of the line. If the scene had dropped the lines because the fill
        // hides them in the model, nothing would be seen here.
        EXPECT_EQ(color(viewport), 0xFFFFFFFFu);
    }
}

TEST(Scene, KeepsTheSizeOfPointsAtEveryZoom) {
    Editor editor;
    editor.document.blocks.put("B", Shared<Block>(Block{{entity_of(Point{{1, 0}})}}));
    editor.add(entity_of(Point{{7, 0}}));
    // The point at x = 1 in the block ends up at 1 * 5 = 5.
    editor.add(entity_of(reference("B", {0, 0}, 5)));
    editor.scene.rebuild(editor.document, {0.01});
    const SceneChunks chunks = editor.scene.chunks();
    const SceneChunk& chunk = chunks[0];
    // There are two points, and each is drawn with two strokes.
    ASSERT_EQ(chunk.markers->size(), 4u);
    for (const MarkerLine& line : *chunk.markers) {
        // The length is the same for both points, although one is in a reference that is enlarged
        // five times. Only its position is scaled, not its strokes.
        EXPECT_EQ(std::hypot(line.bx - line.ax, line.by - line.ay), 8);
    }
    EXPECT_EQ((*chunk.markers)[3].x + chunk.origin.x, 5);
}

TEST(Scene, ShowsConstructionLinesWithoutEnd) {
    Editor editor;
    Entity ray = entity_of(Line{{0, 0}, {1, 0}});
    ray.props.set_flag("constructionRay", true);
    editor.add(ray);
    editor.scene.rebuild(editor.document, {0.01});
    const SceneChunks chunks = editor.scene.chunks();
    const SceneChunk& chunk = chunks[0];
    EXPECT_TRUE(chunk.bounds.meets({{1e9, -1}, {1e9 + 1, 1}}));
    // A ray has no end in one direction only, so the chunk must not reach back behind its start.
    EXPECT_FALSE(chunk.bounds.meets({{-9, -1}, {-8, 1}}));
    EXPECT_TRUE(std::ranges::any_of(*chunk.plain_lines, [](const auto& v) { return v.x > 1e9; }));
    EXPECT_EQ(editor.scene.extents(), (BBox{{0, 0}, {1, 0}})) << "for zooming there is only this";
}

/// The extents must not include hidden objects in blocks. Otherwise, a forgotten line on a hidden
/// layer could make an attached drawing as small as a dot when the user zooms to the extents.
TEST(Scene, ReachesAsFarAsWhatShowsInsideBlocks) {
    constexpr std::uint32_t marks = 1, notes = 2;
    Editor editor;
    Document& document = editor.document;
    // A new document has two layers, so this one gets the index 2 that the constant above stands
    // for.
    document.layers.push_back({.name = "Notes", .plot = false});
    const auto on_layer = [](std::uint32_t layer, Entity entity) {
        entity.layer = layer;
        return entity;
    };
    const auto line_to = [](double x) { return entity_of(Line{{0, 0}, {x, 1}}); };
    const auto put_block = [&](std::string_view name, std::vector<Entity> entities) {
        Block block;
        block.entities = std::move(entities);
        document.blocks.put(name, Shared<Block>(std::move(block)));
    };
    // The second line in "Door" reaches to 1000, but is on the layer that is switched off later.
    put_block("Door", {line_to(1), on_layer(marks, line_to(1000))});
    put_block("Plan", {line_to(10), entity_of(reference("Door")), on_layer(notes, line_to(100)),
                       on_layer(marks, entity_of(reference("Door", {0, -500})))});
    document.push_entity(entity_of(reference("Plan")));
    editor.scene.rebuild(document, {0.01});
    // The hidden-to-be layer provides both extremes: the line to x = 1000 inside "Door", and the
    // second reference to "Door" at y = -500.
    EXPECT_EQ(editor.scene.extents(), (BBox{{0, -500}, {1000, 1}}));

    Changes layers;
    layers.layers = layers.only_looks = true;
    document.layers[marks].on = false;
    editor.scene.apply(document, layers);
    // With that layer off, the second reference disappears as a whole, including its line on
    // another layer. The note that ends at 100 is now the furthest.
    EXPECT_EQ(editor.scene.extents(), (BBox{{0, 0}, {100, 1}}));
    // The notes show on the screen but aren't plotted, so only the line to 10 determines these
    // extents.
    EXPECT_EQ(editor.scene.plotted_extents(document), (BBox{{0, 0}, {10, 1}}));
    document.layers[marks].on = true;
    editor.scene.apply(document, layers);
    EXPECT_EQ(editor.scene.extents(), (BBox{{0, -500}, {1000, 1}}));
}

#ifndef QUVCAD_SANITIZE  // the sanitizers have an `operator new` that knows no memory limit
TEST(Scene, StaysCoarseWhereThereIsNoMemoryForMore) {
    Editor editor;
    for (int i = 0; i < 16; ++i) {
        Hatch sand;
        sand.pattern = "AR-SAND";
        const double x = 2000 * i;
        sand.loops = {{{x, 0}, {x + 1500, 0}, {x + 1500, 1500}, {x, 1500}}};
        editor.add(entity_of(Shared<Hatch>(std::move(sand))));
    }
    editor.scene.rebuild(editor.document, {100});
    const auto lines = [&] {
        std::size_t count = 0;
        // Two vertices make a line.
        for (const SceneChunk& chunk : editor.scene.chunks())
            count += chunk.plain_lines->size() / 2;
        return count;
    };
    // Draws the whole drawing at a finer tolerance and tells whether work remains. Tests pass a
    // time of 0 to stop after the first objects.
    const auto look_closer = [&](double tolerance, platform::Seconds time = platform::Seconds(60)) {
        const Scene::SeenArea area{editor.scene.extents(), tolerance};
        return editor.scene.tessellate_pending(editor.document, {&area, 1}, time);
    };
    ASSERT_EQ(lines(), 0u) << "from afar they are fills";
    platform::pretend_free_memory(0);
    // The result is false although the details are missing. True would ask for another frame, and
    // another one after it, without any progress.
    EXPECT_FALSE(look_closer(0.05)) << "waiting would not help";
    platform::pretend_free_memory({});
    EXPECT_EQ(lines(), 0u);
    EXPECT_EQ(editor.scene.take_message(),
              "There is not enough memory to show everything in detail.");
    // The same must hold if an earlier frame has already drawn some objects in detail. Their memory
    // doesn't count as free.
    EXPECT_TRUE(look_closer(0.06, platform::Seconds(0)));
    const std::size_t first_ones = lines();
    EXPECT_GT(first_ones, 0u);
    platform::pretend_free_memory(0);
    EXPECT_FALSE(look_closer(0.055));
    platform::pretend_free_memory({});
    // Without memory the scene neither refines the objects further nor gives up the details that
    // it already has.
    EXPECT_EQ(lines(), first_ones);
    look_closer(0.06);
    // Sixteen squares of 1500 by 1500 units hold about 465,000 strokes of this pattern, so most of
    // the details must be there.
    EXPECT_GT(lines(), 400'000u);

    // UNDO must not fail for lack of memory. The scene draws the objects coarsely, and adds the
    // details once there is enough memory.
    const BBox extents = editor.scene.extents();
    platform::pretend_free_memory(0);
    editor.scene.rebuild(editor.document, {.fixed_tolerance = 0.06});
    platform::pretend_free_memory({});
    EXPECT_EQ(lines(), 0u);
    // The extents come from the objects and not from the details, so a coarse drawing must not
    // change them.
    EXPECT_EQ(editor.scene.extents(), extents);
    EXPECT_TRUE(editor.scene.take_message());
    look_closer(0.06);
    EXPECT_GT(lines(), 400'000u);
}
#endif

/// If two large fills are selected together, the program highlights their whole chunks. If only one
/// is selected, it is drawn again. Both must look the same.
TEST(SceneHighlight, OfLargeFillsLooksAlikeHoweverTheyAreSelected) {
    Editor editor;
    for (const double x : {0.0, 5000.0}) {
        Hatch hatch;
        hatch.htype = HatchType::Solid;
        hatch.loops.emplace_back();
        for (int i = 0; i < 100; ++i) {
            hatch.loops[0].push_back(P{x, 0} + at_angle(2 * pi * i / 100) * 30);
        }
        Entity entity;
        entity.geom = Shared<Hatch>(std::move(hatch));
        editor.add(std::move(entity));
    }
    editor.apply();
    // The origin of the highlight differs from the centres of both fills, so a mistake in adding
    // the origin would show in the result.
    const P origin{1000, 0};
    const auto corners = [&](std::vector<EntityIndex> selected) {
        const Highlight glow =
            editor.scene.tessellate_highlight(editor.document, selected, 0.1, origin);
        std::vector<std::pair<long, long>> found;
        const auto add = [&](P from, const auto& list) {
            for (const PlainVertex& v : list) {
                const P at = from + P{v.x, v.y};
                found.emplace_back(std::lround(at.x * 10), std::lround(at.y * 10));
            }
        };
        // Fills that were drawn anew are relative to the given origin, but the fills of whole
        // chunks are relative to the origin of their own chunk. Both are converted to positions in
        // the drawing before they are compared.
        add(origin, glow.fills);
        for (const auto& chunk : glow.whole_fills) add(chunk->origin, *chunk->fills);
        std::ranges::sort(found);
        return found;
    };
    auto one_by_one = corners({0});
    std::ranges::copy(corners({1}), std::back_inserter(one_by_one));
    // Each part is sorted, but the two together are not, so they must be sorted again.
    std::ranges::sort(one_by_one);
    // A polygon with 100 corners is divided into 98 triangles with three corners each, which makes
    // 588 corners for both fills.
    EXPECT_EQ(one_by_one.size(), 2 * 98 * 3u);
    EXPECT_EQ(corners({0, 1}), one_by_one);
}

}  // namespace
}  // namespace quv
