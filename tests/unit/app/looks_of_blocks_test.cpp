#include <gtest/gtest.h>

#include "../display/spot.h"
#include "formats/native/native.h"
#include "formats/outside.h"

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

Document drawing_of(const std::vector<std::string_view>& objects) {
    std::string list;
    for (const std::string_view object : objects) {
        if (!list.empty()) list += ',';
        list += object;
    }
    const std::string file = R"({"ents":[{"type":"insert","name":"S","x":0,"y":0,"sx":1,"sy":1}],)"
                             R"("blocks":{"S":{"ents":[)" +
                             list + "]}}}";
    return outside::load(file, outside::Format::Native)->document;
}

/// Beside the wipeout, and on it, and on the right of it.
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

/// There wipeouts hid what stood before them, and fills no lines, whatever their draw orders.
TEST(OlderBlocks, LookAsBefore) {
    struct {
        std::vector<std::string_view> objects;
        std::string_view seen;
    } cases[]{
        {{line, fill}, "rrrr"},
        {{line, wipeout}, "rwwr"},
        {{text, wipeout}, "rwwr"},
        {{wipeout, line}, "rrrr"},
        {{fill, wipeout}, "gwwg"},
        {{line, wipeout, fill}, "gggg"},  // no draw orders can show the line beside the wipeout
        {{wipeout, fill, line}, "rrrr"},
        {{wipeout, line, fill}, "rrrr"},
        {{line, wipeout, fill_beside}, "rwgg"},
        {{line, wipeout, line}, "rrrr"},
    };
    for (const auto& [objects, wanted] : cases) {
        const Document document = drawing_of(objects);
        EXPECT_EQ(seen(document), wanted) << objects.size();
        const std::string saved = io_json::write_drawing(document);
        EXPECT_EQ(seen(outside::load(saved, outside::Format::Native)->document), wanted);
    }
}

}  // namespace
}  // namespace quv
