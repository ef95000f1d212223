/*
 * Writes a copied selection as text and reads it back, as the same program and as another one
 * would. Text that isn't a complete clipboard record must give no content at all.
 */
#include "formats/clipboard.h"

#include <gtest/gtest.h>

#include "base/text.h"
#include "platform/process.h"

namespace quv {
namespace {

ClipboardContent a_copy() {
    ClipboardContent content;
    content.source = 7;
    content.layers = Document().layers;
    content.layers[1].locked = true;
    Entity entity;
    entity.id = 12;
    entity.layer = 1;
    entity.geom = Line{{1, 2}, {3, 4}};
    content.entities = Shared(std::vector<Entity>{entity, entity});
    // The infinite coordinate checks that a number which can't be passed on comes back as 0.
    content.base = {1, std::numeric_limits<double>::infinity()};
    content.from_sheet = true;
    return content;
}

TEST(Clipboard, PassesObjectsBetweenPrograms) {
    const std::string text = clipboard::write(a_copy());
    // Blanks and line ends around the record must not matter.
    const auto same_program = clipboard::read(" \n" + text + "\r\n");
    ASSERT_TRUE(same_program);
    EXPECT_EQ(same_program->source, 7U);
    EXPECT_EQ(same_program->layers, a_copy().layers);
    EXPECT_EQ(same_program->objects().size(), 2U);
    EXPECT_EQ(same_program->base, (P{1, 0}));
    EXPECT_TRUE(same_program->from_sheet);

    // `source` is the serial number of a drawing, which means nothing in another process. So it is
    // dropped there.
    const std::string pid = message("\"pid\":{},", platform::process_id());
    // Another process is imitated by changing the process number in the text. The pattern must
    // match what `write` puts out, or nothing is replaced and `source` survives.
    const auto other_program = clipboard::read(replace_all(text, pid, "\"pid\":1,"));
    ASSERT_TRUE(other_program);
    EXPECT_FALSE(other_program->source);
}

TEST(Clipboard, IgnoresEveryOtherText) {
    const std::string text = clipboard::write(a_copy());
    // The record must fill the whole text, so words before it, a brace after it or a missing half
    // make it invalid.
    for (const std::string& other :
         {std::string(), std::string("quvCAD-clipboard:"), std::string("quvCAD-clipboard:[]"),
          std::string("quvCAD-clipboard:{\"drawing\":{}}"), "see " + text, text + "}",
          text.substr(0, text.size() / 2)}) {
        EXPECT_FALSE(clipboard::read(other)) << other;
    }
}

}  // namespace
}  // namespace quv
