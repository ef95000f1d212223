/*
 * Opens, attaches and autosaves a drawing whose blocks are nested 50,000 levels deep. The fixture
 * writes the file as plain text; one drawing opens it, and another attaches it and saves the
 * result.
 */
#include "app/files/recovery.h"
#include "files_fixture.h"
#include "platform/file_dialog.h"

namespace quv {
namespace {

struct DeepBlocks : FilesTest {
    /// Writes a drawing with 50,000 nested blocks: block 0 shows block 1, which shows block 2, and
    /// so on. A recursive function would use up the stack.
    fs::path file() const {
        constexpr int levels = 50'000;
        const auto reference = [](int block) {
            return R"({"type":"insert","x":1,"y":0,"name":")" + std::to_string(block) + "\"}";
        };
        std::string text = R"({"ents":[)" + reference(0) + R"(],"blocks":{)";
        for (int i = 0; i < levels; ++i) {
            // The comma after each block is valid because the innermost block always follows the
            // loop.
            text += '"' + std::to_string(i) + R"(":{"ents":[)" + reference(i + 1) + "]},";
        }
        text += '"' + std::to_string(levels) +
                R"(":{"ents":[{"type":"line","x1":0,"y1":0,"x2":10,"y2":5}]}}})";
        write(root / "deep.quvcad", text);
        return root / "deep.quvcad";
    }
};

TEST_F(DeepBlocks, OpenAndCanBeAttachedAndRecovered) {
    Typing t;
    files::open(t.app, file());
    finish_jobs(t.app);
    ASSERT_EQ(t.doc().blocks.size(), 50'001u);
    // The reference in the drawing and those in blocks 0 to 49,999 each shift by 1, so the line
    // from 0 to 10 ends up at 50,001 to 50,011.
    EXPECT_EQ(t.app.space().scene.extents(), (BBox{{50'001, 0}, {50'011, 5}}));

    Typing other;
    const platform::AutomaticAnswers answers([this](const auto&) { return root / "deep.quvcad"; });
    other.app.start("XATTACH");
    finish_jobs(other.app);
    other.type({"10,0"});
    ASSERT_EQ(other.doc().entities.live_count(), 1u);
    recovery::autosave_at_once(other.app);
    EXPECT_EQ(objects_in(other.app.drawing().autosave->path), 1u);
}

}  // namespace
}  // namespace quv
