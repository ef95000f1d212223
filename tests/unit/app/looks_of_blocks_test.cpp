#include <gtest/gtest.h>

#include "../display/spot.h"
#include "app/drawings/tabs.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "typing.h"

namespace quv {
namespace {

constexpr std::string_view line = R"({"type":"line","x1":0,"y1":5,"x2":10,"y2":5,"color":1})";
constexpr std::string_view text = R"({"type":"text","x":0,"y":4,"h":2,"str":"MMMMMM","color":1})";
constexpr std::string_view wipeout =
    R"({"type":"wipeout","pts":[{"x":2,"y":0},{"x":4,"y":0},{"x":4,"y":9},{"x":2,"y":9}]})";
constexpr std::string_view fill = R"({"type":"hatch","htype":"solid","color":3,"dorder":-4,
    "loops":[[{"x":0,"y":0},{"x":10,"y":0},{"x":10,"y":9},{"x":0,"y":9}]]})";
constexpr std::string_view fill_beside = R"({"type":"hatch","htype":"solid","color":3,
    "loops":[[{"x":3,"y":0},{"x":10,"y":0},{"x":10,"y":9},{"x":3,"y":9}]]})";

constexpr std::string_view line_above =
    R"({"type":"line","x1":0,"y1":5,"x2":10,"y2":5,"color":3,"dorder":1})";
constexpr std::string_view wipeout_above =
    R"({"type":"wipeout","dorder":1,"pts":[{"x":2,"y":0},{"x":4,"y":0},{"x":4,"y":9},{"x":2,"y":9}]})";

Document loaded(const std::string& file) {
    return outside::load(file, outside::Format::Native)->document;
}

/// Returns a drawing that shows these objects in one block. If `is_old`, the block is marked as
/// coming from an older file.
Document drawing_of(const std::vector<std::string_view>& objects, bool is_old) {
    std::string list;
    for (const std::string_view object : objects) {
        if (!list.empty()) list += ',';
        list += object;
    }
    return loaded(R"({"ents":[{"type":"insert","name":"S","x":0,"y":0,"sx":1,"sy":1}],)"
                  R"("blocks":{"S":{"byDrawOrders":)" +
                  std::string(is_old ? "false" : "true") + R"(,"ents":[)" + list + "]}}}");
}

/// Returns the visible colours at four points: left of the wipeout, at two points on it, and right
/// of it. "w" stands for the background, "r" for red and "g" for green.
std::string seen(const Document& document) {
    Scene scene;
    scene.rebuild(document, {0.01});
    std::string colors;
    for (const double x : {1.0, 2.5, 3.5, 8.0}) {
        const ColorWord color = seen_in_window(scene, document, {x, 5}).color();
        colors += color == ground ? 'w' : color == 0 ? '-' : color == 0xFF0000FFu ? 'r' : 'g';
    }
    return colors;
}

/// Blocks from older files don't use draw orders. A wipeout hides the objects that come before it
/// in the block, and a fill hides no lines. In all other blocks, objects hide each other as they do
/// outside of blocks.
TEST(Blocks, GoOnLookingAlike) {
    struct {
        std::vector<std::string_view> objects;
        std::string_view seen;
        bool is_old = true;
    } cases[]{
        {{line, fill}, "rrrr"},
        {{line, wipeout}, "rwwr"},
        {{text, wipeout}, "rwwr"},
        {{wipeout, line}, "rrrr"},
        {{fill, wipeout}, "gwwg"},
        // The line lies below the wipeout, and the wipeout below the fill.
        {{line, wipeout, fill}, "gggg"},
        {{wipeout, fill, line}, "rrrr"},
        {{wipeout, line, fill}, "rrrr"},
        {{line, wipeout, fill_beside}, "rwgg"},
        {{line, wipeout, line}, "rrrr"},
        {{line, fill}, "rrrr", false},
        {{line, wipeout}, "rrrr", false},
        {{line, wipeout_above}, "rwwr", false},
        {{text, fill_beside, wipeout_above}, "rwwr", false},
        {{line_above, text}, "gggg", false},
        {{fill_beside, wipeout_above, line}, "rwwr", false},
    };
    for (std::size_t i = 0; i < std::size(cases); ++i) {
        const auto& [objects, wanted, is_old] = cases[i];
        SCOPED_TRACE(i);
        Typing t;
        tabs::open(t.app, std::make_unique<Drawing>(drawing_of(objects, is_old)));
        const auto expect_as_before = [&](const char* after) {
            EXPECT_EQ(seen(t.doc()), wanted) << after;
            EXPECT_EQ(seen(loaded(io_json::write_drawing(t.doc()))), wanted) << after << ", saved";
        };
        expect_as_before("opening");
        t.type({"BEDIT", "S", "LINE", "0,30", "10,30", "", "BCLOSE", "Save"});
        expect_as_before("BEDIT");
        t.type({"EXPLODE", "ALL"});
        EXPECT_EQ(t.doc().entities.live_count(), objects.size() + 1);
        expect_as_before("EXPLODE");
        t.type({"BLOCK", "Again", "0,0", "ALL"});
        EXPECT_EQ(t.doc().entities.live_count(), 1u);
        expect_as_before("BLOCK");
    }
}

}  // namespace
}  // namespace quv
