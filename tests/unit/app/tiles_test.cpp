/*
 * Checks how the canvas is divided into tiles, and how stored tile settings are read when they are
 * odd or broken. The last test covers the parsing and filtering of interface options. The tile
 * tests write raw values into a document and build a `Drawing` from it, as if they came from a
 * file.
 */
#include "app/view/tiles.h"

#include <gtest/gtest.h>

#include "app/interface/interface_options.h"
#include "base/json.h"

namespace quv {
namespace {

TEST(Tiles, SplitLargeCanvasesOnly) {
    Document read;
    read.settings.set_text("modelTiles", "Four");
    // There is no tile 5 among four. It is read as 1, which is 5 modulo 4, and not as the last
    // tile.
    read.settings.set("activeTile", Json(5u));
    read.settings.set("tileCamera3", Json::array({1.0, 2.0, 3.0}));
    Drawing drawing(read);
    const Tiles tiles = tiles_of(drawing, {0, 0, 600, 400});
    ASSERT_EQ(tiles.rectangles.size(), 4);
    EXPECT_EQ(tiles.active, 1);
    // Tile 2 covers 0 to 300 across and 200 to 400 down. One pixel is taken off at each side.
    EXPECT_EQ(tiles.rectangles[2], (ScreenRect{1, 201, 299, 399}));
    EXPECT_EQ(tiles_of(drawing, {0, 0, 559, 400}).rectangles.size(), 1);
    drawing.sheet.emplace();
    EXPECT_EQ(tiles_of(drawing, {0, 0, 600, 400}).rectangles.size(), 1);
    // Odd values such as tile 5 are corrected only for display and are stored again unchanged.
    EXPECT_EQ(Drawing(read).snapshot().settings, read.settings);
}

TEST(Tiles, ReadStoredCamerasWithCare) {
    const View view;
    const struct {
        Json stored;
        // A scale of 0 is raised to the minimum and the centre is kept. A missing or non-numeric
        // element discards the whole camera, even its valid 7.
        double x, scale;
    } cases[] = {
        {Json::array({7, 8.5, 0}), 7, View::min_scale},
        {Json::array({7, 8}), view.center.x, view.scale},
        {Json::array({7, "8", 1}), view.center.x, view.scale},
    };
    for (const auto& c : cases) {
        Document read;
        read.settings.set("tileCamera1", c.stored);
        const Camera camera = canvas::tile_camera(Drawing(read).model, 1);
        EXPECT_EQ(camera.center.x, c.x) << json_text(c.stored);
        EXPECT_EQ(camera.scale, c.scale) << json_text(c.stored);
    }
}

TEST(InterfaceOptions, AreReadFromLines) {
    EXPECT_EQ(app::parse_statusbar_settings("  grid  \r\n\n@tabs-above\r\ngrid"),
              (InterfaceOptions{{"@tabs-above", "grid"}}));
    EXPECT_TRUE(app::parse_statusbar_settings("-").changed_keys.empty());
    InterfaceOptions options{{"qat-", "qat-NEW", "@tabs-above", "x-qat-"}};
    // Only a leading "qat-" counts, so "x-qat-" stays.
    app::drop_qat_memory_keys(options);
    EXPECT_EQ(options, (InterfaceOptions{{"@tabs-above", "x-qat-"}}));
}

}  // namespace
}  // namespace quv
