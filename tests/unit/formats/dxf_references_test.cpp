#include <gtest/gtest.h>

#include "base/text.h"
#include "display/tess/tess.h"
#include "dxf_text.h"
#include "formats/outside.h"
#include "model/geometry/geom.h"

// Checks that block references in a DXF file show the same texts in other programs as in this one.
namespace quv::io_dxf {
namespace {

/// A line of a text, and the middle of its box.
struct Words {
    std::string text;
    P middle;
};
void add_words(const TextLabel& label, const Affine& place, std::vector<Words>& words) {
    P start = label.p;
    for (const std::string_view line : split(label.text, '\n')) {
        const auto box = text::rotated_box(label.font.view(), start, label.height, label.rotation,
                                           line, label.align);
        words.push_back({std::string(line), place(midpoint(box[0], box[2]))});
        start = start - left_of(at_angle(label.rotation)) * (Text::line_pitch * label.height);
    }
}

std::vector<Words> on_our_paper(const Document& drawing) {
    const StyleContext styles = StyleContext::from_document(drawing, nullptr);
    std::vector<TextLabel> labels;
    drawing.entities.for_each([&](EntityIndex, const Entity& entity) {
        if (drawing.is_visible(entity)) tess::collect_labels(entity, styles, 0, labels);
    });
    std::vector<Words> words;
    for (const TextLabel& label : labels) add_words(label, {}, words);
    return words;
}

/// Adds the texts that an entity shows in other programs. There a block is a picture: the reference
/// turns, stretches and mirrors its texts, too.
void add_words_elsewhere(const Document& file, const Entity& entity, const Affine& place,
                         std::vector<Words>& words) {
    if (!file.is_visible(entity)) return;
    if (const Text* text = entity.as<Text>()) {
        EXPECT_FALSE(place.mirrors()) << text->s.view();
        TextLabel label{.p = text->p, .text = text->s, .height = text->h, .rotation = text->rot};
        label.align = text->align;
        add_words(label, place, words);
    }
    const Insert* insert = entity.as<Insert>();
    const Block* block = insert ? file.blocks.find(insert->name) : nullptr;
    if (!block) return;
    const Affine inside = place * geom::instance_transforms(*insert, block->base).front();
    for (const Entity& object : block->entities) add_words_elsewhere(file, object, inside, words);
}
std::vector<Words> elsewhere(const Document& file) {
    std::vector<Words> words;
    file.entities.for_each(
        [&](EntityIndex, const Entity& entity) { add_words_elsewhere(file, entity, {}, words); });
    return words;
}

void expect_same(const std::vector<Words>& words, const std::vector<Words>& expected,
                 double tolerance) {
    EXPECT_EQ(words.size(), expected.size());
    for (const auto& [text, middle] : expected) {
        double nearest = HUGE_VAL;
        for (const Words& other : words) {
            if (other.text == text) nearest = std::min(nearest, distance(other.middle, middle));
        }
        EXPECT_LT(nearest, tolerance) << text;
    }
}

/// Returns a drawing with the block "Room": a text, a paragraph, a dimension, a table, and a note
/// on a frozen layer.
Document drawing_with_room() {
    Document drawing;
    Block room;
    room.base = {3, 1};
    room.entities = {entity_of(Pline{{{0, 0}, {24, 0}, {24, 16}, {0, 16}}, {}, true}),
                     entity_of(Text{.p = {2, 12}, .h = 2, .s = "Kitchen"}),
                     entity_of(Text{.p = {14, 12}, .h = 1, .s = "12.5 m²\nTiles", .mw = 9})};
    room.entities.back().layer = drawing.layer_index_or_add("Areas");
    Dim dim;
    dim.b = {24, 0};
    dim.loc = {12, -4};
    room.entities.push_back(entity_of(Shared<Dim>(dim)));
    Table table{
        .p = {2, 8}, .rows = {3, 3}, .cols = {8, 4}, .cells = {{"Area", "42"}, {"Door", "7"}}};
    table.th = 1;
    room.entities.push_back(entity_of(Shared<Table>(table)));
    Entity note = entity_of(Text{.p = {2, 2}, .s = "unseen"});
    note.layer = drawing.layer_index_or_add("Notes");
    drawing.layers[note.layer].frozen = true;
    room.entities.push_back(note);
    drawing.blocks.put("Room", Shared<Block>(room));
    return drawing;
}

TEST(DxfReferences, ShowTheirTextsElsewhereAsHere) {
    const ArrayDef row{ArrayDef::Rect{2, 1, 40, 0}, {}, {}};
    const ArrayDef circle{ArrayDef::Polar{.n = 3}, {40, 0}, {}};
    const struct {
        double sx, sy, rot;
        std::optional<ArrayDef> array;
        std::size_t references;  // how many references to the room the file must have
    } cases[] = {
        {1, 1, 0.3, {}, 1},     {-1, 1, 0, {}, 1},     {1, -1, 0, {}, 1},
        {-2, 2, pi / 2, {}, 1}, {-1, 1, 2.5, {}, 1},   {-1, 1.5, 0, {}, 1},
        {-1, 1, 0.3, row, 2},   {1, -1, 0, circle, 3}, {1, 1.8, 0, circle, 1},
    };
    for (const auto& c : cases) {
        const bool is_even = std::abs(c.sx) == std::abs(c.sy);
        for (const bool is_nested : {false, true}) {
            SCOPED_TRACE(testing::Message() << c.sx << ' ' << c.sy << ' ' << c.rot << is_nested);
            Document drawing = drawing_with_room();
            Insert room{.name = "Room", .p = {5, 7}, .sx = c.sx, .sy = c.sy, .rot = c.rot};
            if (c.array) room.arr = Shared<ArrayDef>(*c.array);
            // The block around the room is mirrored only if the room isn't, since texts that are
            // mirrored twice may run the other way.
            const double outer = c.sx * c.sy < 0 ? 1 : -1;
            const Insert flat{.name = "Flat", .p = {100, 20}, .sx = 1, .sy = outer, .rot = 0.5};
            drawing.blocks.put("Flat", Shared<Block>(Block{{entity_of(room)}}));
            drawing.push_entity(entity_of(is_nested ? flat : room));

            const Result<Document> file = read_dxf(write_dxf_r12(drawing));
            ASSERT_TRUE(file);
            const std::vector<Words> expected = on_our_paper(drawing);
            // A table in a stretched room may run the other way if another block is around it. Its
            // texts are in other places then.
            const double tolerance = is_nested && !is_even ? 3 : 1e-6;
            expect_same(elsewhere(*file), expected, tolerance);
            expect_same(on_our_paper(*file), expected, tolerance);
            if (!is_nested) {
                EXPECT_EQ(file->entities.live_count(), c.references);
            }
        }
    }
}

/// The outer reference would shear the turned room, so the file has the room's objects in its
/// place. They are on other layers than the reference to the room, whose layer is frozen, and still
/// must not show.
TEST(DxfReferences, LeaveUnseenWhatIsFrozen) {
    Document drawing = drawing_with_room();
    Entity room = entity_of(Insert{.name = "Room", .rot = 0.5});
    room.layer = drawing.layer_index_or_add("Notes");
    drawing.blocks.put("Flat", Shared<Block>(Block{{room, entity_of(Text{.s = "Flat 3"})}}));
    drawing.push_entity(entity_of(Insert{.name = "Flat", .sx = -1, .sy = 2}));
    const Result<Document> file = read_dxf(write_dxf_r12(drawing));
    ASSERT_TRUE(file);
    ASSERT_EQ(elsewhere(*file).size(), 1u);
    EXPECT_EQ(elsewhere(*file).front().text, "Flat 3");
}

/// If a layer is off, this program hides all of a block on it. Other programs still show the
/// block's objects on other layers, so the import tells which layers these are.
TEST(DxfReferences, TellWhichLayersHideThem) {
    const auto notes = [](std::size_t layers) {
        std::string table, references;
        for (std::size_t i = 0; i < layers; ++i) {
            const std::string name = "L" + std::to_string(100 + i);
            table += "0 LAYER / 62 -7 / 2 " + name + " / ";
            references += "0 INSERT / 2 B / 8 " + name + " / ";
        }
        return outside::load(
                   section("TABLES", table + "0 STYLE") +
                       section("BLOCKS", "0 BLOCK / 2 B / 0 LINE / 8 Walls / 11 1 / 0 ENDBLK") +
                       entities_file(references + "0 POINT"),
                   outside::Format::Dxf)
            ->notes;
    };
    EXPECT_EQ(notes(1),
              "L100 is off, so blocks on it are hidden, including their parts on other layers.");
    EXPECT_TRUE(
        notes(10).ends_with("L108, L109 are off, so blocks on them are hidden, including their "
                            "parts on other layers."));
    EXPECT_EQ(notes(300),
              "L100, L101, L102, L103, L104, L105, L106, L107, L108, L109 and 290 more are off, so "
              "blocks on them are hidden, including their parts on other layers.");
}

}  // namespace
}  // namespace quv::io_dxf
