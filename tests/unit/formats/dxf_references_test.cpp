#include <gtest/gtest.h>

#include "base/text.h"
#include "display/tess/tess.h"
#include "dxf_text.h"
#include "formats/outside.h"
#include "model/geometry/geom.h"

// Checks that the block references in a DXF file show the same texts in other programs as in this
// program.
namespace quv::io_dxf {
namespace {

/// One line of a text, and the middle of its bounding box.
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

/// Adds the texts that another program shows for an entity. In other programs, a block reference
/// rotates, stretches and mirrors its texts like the rest of the block.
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
        std::size_t references;  // expected number of references to the room in the file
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
            // The outer block is mirrored only if the room isn't. If both were mirrored, the texts
            // could run in the opposite direction.
            const double outer = c.sx * c.sy < 0 ? 1 : -1;
            const Insert flat{.name = "Flat", .p = {100, 20}, .sx = 1, .sy = outer, .rot = 0.5};
            drawing.blocks.put("Flat", Shared<Block>(Block{{entity_of(room)}}));
            drawing.push_entity(entity_of(is_nested ? flat : room));

            const Result<Document> file = read_dxf(write_dxf_r12(drawing));
            ASSERT_TRUE(file);
            const std::vector<Words> expected = on_our_paper(drawing);
            // If the room is stretched and nested, its table may run in the opposite direction,
            // which moves the texts. So larger differences are allowed then.
            const double tolerance = is_nested && !is_even ? 3 : 1e-6;
            expect_same(elsewhere(*file), expected, tolerance);
            expect_same(on_our_paper(*file), expected, tolerance);
            if (!is_nested) {
                EXPECT_EQ(file->entities.live_count(), c.references);
            }
        }
    }
}

/// The outer reference would shear the rotated room. So the file has the objects of the room
/// instead of a reference to it. The layer of this reference is frozen, but the objects are on
/// other layers. They must still be invisible.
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

/// If the layer of a block reference is off, this program hides the whole block. Other programs
/// still show objects of the block that are on other layers. The import note must name the layers
/// that hide blocks.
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
