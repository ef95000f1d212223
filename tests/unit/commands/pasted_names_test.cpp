/*
 * Pastes objects between drawings that use the same names for different things, and checks which
 * names the blocks, layers and text styles get. One test runs a table of cases for all three
 * kinds, which a Kind makes interchangeable through its functions. The other lets an Office draw,
 * erase and paste at random among four drawings; there the names may change, so shown() describes
 * objects by their looks instead. Both paste by way of paste(), which calls bring_objects().
 */
#include "commands/clipboard/pasted_names.h"

#include <gtest/gtest.h>

#include <random>

#include "base/json.h"
#include "base/text.h"
#include "commands/clipboard/bring_objects.h"
#include "model/upkeep/purge.h"

namespace quv::commands {
namespace {

/// A kind of things that have names: blocks, layers or text styles.
struct Kind {
    const char* what;
    // Things of one kind are equal if their `look` is: it becomes the colour of a layer, the
    // height of a text style or the radius of a circle in a block.
    void (*put)(Document&, const std::string& name, int look);
    // Returns an object that uses the named thing. The thing must be in the drawing already, since
    // a layer is looked up for its index.
    Entity (*user)(const Document&, const std::string& name);
    std::string (*name_in)(const Document&, const Entity&);
};

void put_layer(Document& drawing, const std::string& name, int look) {
    Layer& layer = drawing.layers.emplace_back();
    layer.name = name;
    layer.color = Color::aci(static_cast<std::uint16_t>(look));
}
Entity on_layer(const Document& drawing, const std::string& name) {
    const auto layer = std::ranges::find(drawing.layers, name, &Layer::name);
    return {.geom = Circle{{}, 1},
            .layer = static_cast<std::uint32_t>(layer - drawing.layers.begin())};
}
std::string layer_of(const Document& drawing, const Entity& entity) {
    return drawing.layer_of(entity).name;
}

void put_text_style(Document& drawing, const std::string& name, int look) {
    const Json* present = drawing.settings.find("textStyles");
    // The setting holds all styles as one value, so the new style goes into a copy of the table; a
    // table with just this style would drop the others.
    Json styles = present ? *present : Json::object();
    styles[name] = {{"font", "Sans"}, {"h", look}};
    drawing.settings.set("textStyles", std::move(styles));
}
Entity in_text_style(const Document&, const std::string& name) {
    Entity text{.geom = Text{.h = 2, .s = "T"}};
    text.props.set_text("textStyle", name);
    return text;
}
std::string text_style_of(const Document&, const Entity& entity) {
    return std::string(*entity.props.text("textStyle"));
}

void put_block(Document& drawing, const std::string& name, int look) {
    drawing.blocks.put(name, Shared<Block>(Block{{{.geom = Circle{{}, 1.0 * look}}}}));
}
Entity reference(const Document&, const std::string& name) { return {.geom = Insert{name}}; }
std::string block_of(const Document&, const Entity& entity) {
    return entity.as<Insert>()->name.str();
}

constexpr Kind kinds[]{{"blocks", put_block, reference, block_of},
                       {"layers", put_layer, on_layer, layer_of},
                       {"text styles", put_text_style, in_text_style, text_style_of}};

// Returns the indexes of the pasted objects in `here`; the first test reads them in the order of
// the given objects.
Picks paste(Document& here, const Document& from, std::vector<Entity> objects) {
    UndoRecord step;
    EditContext edit(here, step);
    const Origin origin{.layers = from.layers, .blocks = from.blocks, .settings = from.settings};
    return bring_objects(edit, std::move(objects), origin, {}).objects;
}

TEST(PastedNames, MeanWhatTheDrawingHas) {
    struct Thing {
        std::string name;
        int look;
    };
    struct Case {
        const char* what;
        std::vector<Thing> here, coming;
        std::vector<std::string> names;  // new names of `coming` in the drawing
    };
    // A name loses its endings "$paste" with a number, even several, if something is left before
    // them. The plain name is taken if it is free, and an equal thing serves under its present
    // name, whatever its number. Otherwise the lowest free number is used: with four different
    // sockets in a new drawing, "Socket$paste10" becomes "Socket$paste3", although its object
    // comes first, because "Socket", "Socket$paste1" and "Socket$paste2" keep their names.
    const Case cases[]{
        {"a new drawing", {}, {{"Socket$paste1", 1}}, {"Socket"}},
        {"an equal one", {{"Socket", 1}}, {{"Socket$paste1", 1}}, {"Socket"}},
        {"an equal one of that name, too",
         {{"Socket", 1}, {"Socket$paste1", 1}},
         {{"Socket$paste1", 1}},
         {"Socket$paste1"}},
        {"another one", {{"Socket", 2}}, {{"Socket$paste1", 1}}, {"Socket$paste1"}},
        {"another one of that name",
         {{"Socket", 2}, {"Socket$paste1", 3}},
         {{"Socket$paste1", 1}},
         {"Socket$paste2"}},
        {"an equal one behind a purged one",
         {{"Socket", 2}, {"Socket$paste3", 1}},
         {{"Socket", 1}},
         {"Socket$paste3"}},
        {"both in a new drawing",
         {},
         {{"Socket$paste10", 4}, {"Socket$paste1", 2}, {"Socket", 1}, {"Socket$paste2", 3}},
         {"Socket$paste3", "Socket$paste1", "Socket", "Socket$paste2"}},
        {"both where they have changed places",
         {{"Socket", 2}},
         {{"Socket", 1}, {"Socket$paste1", 2}},
         {"Socket$paste1", "Socket"}},
        {"one that came in twice", {}, {{"Socket$paste1$paste2", 1}}, {"Socket"}},
        {"names that only look so",
         {},
         {{"$paste1", 1}, {"Socket$paste", 2}, {"Socket paste1", 3}, {"Socket1", 4}},
         {"$paste1", "Socket$paste", "Socket paste1", "Socket1"}},
    };
    for (const Kind& kind : kinds) {
        for (const Case& c : cases) {
            Document here, from;
            for (const auto& [name, look] : c.here) kind.put(here, name, look);
            std::vector<Entity> objects;
            for (const auto& [name, look] : c.coming) {
                // The thing is put before its user is made, as the user may need its index.
                kind.put(from, name, look);
                objects.push_back(kind.user(from, name));
            }
            std::vector<std::string> names;
            for (const EntityIndex index : paste(here, from, objects)) {
                names.push_back(kind.name_in(here, *here.entity(index)));
            }
            EXPECT_EQ(names, c.names) << kind.what << ", " << c.what;
        }
    }
}

/// Describes the looks of an object. The names of its layer, style and block are replaced by the
/// looks of these.
std::string shown(const Document& drawing, const Entity& entity) {
    std::string text = message("{}:", drawing.layer_of(entity).color.record_text());
    if (const Circle* circle = entity.as<Circle>()) return text + std::to_string(circle->r);
    if (entity.as<Text>()) {
        const Json& styles = *drawing.settings.find("textStyles");
        return text + styles.at(text_style_of(drawing, entity)).dump();
    }
    // Describes the objects of the block in turn, and so also blocks within blocks. What is
    // neither a circle nor a text is taken for a reference, and its block must be in the drawing.
    for (const Entity& inner : drawing.blocks.find(entity.as<Insert>()->name)->entities) {
        text += message("({})", shown(drawing, inner));
    }
    return text;
}

/// Four drawings whose blocks, layers and styles have the same names but may look different. Each
/// step pastes random objects from one drawing into another, and checks that all objects look as
/// before.
class Office {
  public:
    Office() {
        for (Document& drawing : drawings_) {
            // With only two looks for layers and styles, some of the four drawings must agree and
            // others may differ. The layer comes first because the rings in the blocks refer to it
            // by index 1.
            put_layer(drawing, "Walls", number(2) + 1);
            put_text_style(drawing, "Notes", number(2) + 1);
            draw_blocks(drawing, number(3) + 1);
        }
    }
    void step() {
        Document& here = drawings_[number(drawings_.size())];
        // A copy, because the same drawing may be drawn twice; the check of the blocks below then
        // skips the paste.
        const Document from = drawings_[number(drawings_.size())];
        // The first sizes are 1 to 3, and each later one is new. An old size could make the
        // redrawn "Lamp" equal to a copy such as "Lamp$paste1", which the check for equal blocks
        // in paste_some() would report.
        if (number(10) == 0) return draw_blocks(here, ++last_size_);
        if (number(10) == 0) return erase_some(here);
        if (from.blocks.same(here.blocks) || from.entities.live_count() == 0) return;
        paste_some(here, from);
    }

  private:
    // Returns a number from 0 to end - 1, so `end` must not be 0.
    int number(std::size_t end) { return static_cast<int>(random_() % end); }

    /// Adds the block "Bulb", and the block "Lamp" with a bulb in it.
    void draw_blocks(Document& drawing, int size) {
        Entity ring{.geom = Circle{{}, 1.0 * size}, .layer = 1};
        drawing.blocks.put("Bulb", Shared<Block>(Block{{ring}}));
        drawing.blocks.put("Lamp", Shared<Block>(Block{{in_text_style(drawing, "Notes"),
                                                        reference(drawing, "Bulb"), ring}}));
        for (const char* name : {"Bulb", "Lamp"}) {
            UndoRecord step;
            EditContext(drawing, step).add_entities({reference(drawing, name)});
        }
    }
    void erase_some(Document& drawing) {
        UndoRecord step;
        EditContext edit(drawing, step);
        const Picks all = drawing.indices_matching([](const Entity&) { return true; });
        // Erases the first few objects, from none to all of them. Removing the blocks that are
        // then unused leaves gaps in the numbers of the names.
        edit.erase_entities(Picks(all.begin(), all.begin() + number(all.size() + 1)));
        manage::remove_unused_blocks(edit, [](std::string_view, const Block&) { return true; });
    }
    void paste_some(Document& here, const Document& from) {
        const auto all_shown = [&] {
            std::vector<std::string> all;
            here.entities.for_each(
                [&](EntityIndex, const Entity& entity) { all.push_back(shown(here, entity)); });
            return all;
        };
        // Taken before the paste. The looks of the pasted objects are added behind, so the
        // comparison also shows whether the paste changed an object that was there before.
        std::vector<std::string> expected = all_shown();
        std::vector<Entity> objects;
        from.entities.for_each([&](EntityIndex, const Entity& entity) {
            // Picks about one object in three, and at most six.
            if (number(3) > 0 || objects.size() > 5) return;
            expected.push_back(shown(from, entity));
            objects.push_back(entity);
        });
        paste(here, from, objects);
        EXPECT_EQ(all_shown(), expected);
        // Blocks with the same original name and the same looks must not occur twice, because the
        // first should have served for the second. The keys refer to names in here.blocks, which
        // does not change during the loop.
        std::map<std::pair<std::string_view, std::string>, std::string> names;
        for (const BlockMap::Entry& entry : here.blocks) {
            const std::string looks = shown(here, reference(here, entry.name));
            const auto [other, is_new] =
                names.try_emplace({original_name(entry.name), looks}, entry.name);
            EXPECT_TRUE(is_new) << entry.name << " is " << other->second;
        }
    }

    std::mt19937 random_{1};
    std::array<Document, 4> drawings_;
    int last_size_ = 3;
};

TEST(PastedNames, MeanTheSameHoweverOftenBlocksGoToAndFro) {
    Office office;
    // Stops at the first failure, since later steps would go on with the wrong drawings and fail
    // as well.
    for (int i = 0; i < 1000 && !testing::Test::HasFailure(); ++i) office.step();
}

}  // namespace
}  // namespace quv::commands
