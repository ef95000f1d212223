#include <gtest/gtest.h>

#include "typing.h"

// Checks that objects copied onto a wipeout are visible there.
namespace quv {
namespace {

std::vector<P> square(P at, double size) {
    return {at, at + P{size, 0}, at + P{size, size}, at + P{0, size}};
}

/// A drawing with a wipeout of 100 by 100 units at the origin. Beside the wipeout stands a sign: a
/// hatch as its background, a frame and a text. The hatch is `ground` units wide and lies below all
/// other objects.
struct Drawing : Typing {
    static constexpr P place{200, 0};

    explicit Drawing(double ground) {
        app.edit("", [&](EditContext& edit) {
            Hatch hatch;
            hatch.loops = {square(place + P{50, 50} - P{ground / 2, ground / 2}, ground)};
            Entity behind = edit.new_entity(Shared<Hatch>(hatch));
            behind.dorder = -3;
            edit.add_entity(behind);
            edit.add_new_entity(Pline{square(place + P{30, 30}, 40), {}, true});
            edit.add_new_entity(Text{.p = place + P{35, 45}, .h = 5, .s = "Exit"});
        });
        app.edit("", [](EditContext& edit) { edit.add_new_entity(Wipeout{square({0, 0}, 100)}); });
    }
    /// Returns the draw orders of the copies, in the order of the objects that were copied.
    std::vector<int> orders() {
        std::vector<int> all;
        for (std::size_t i = 4; i < doc().entities.size(); ++i)
            all.push_back(doc().entity(i)->dorder);
        return all;
    }
};

TEST(CopiesOnCovers, RiseTogetherAboveThem) {
    const Picks sign{0, 1, 2};
    const P onto{0, 0}, away{500, 500};
    const auto copied = [&](double ground, P to) {
        Drawing drawing(ground);
        drawing.app.start("COPY", {sign, Drawing::place, to, Enter{}});
        return drawing.orders();
    };
    // The wipeout has the draw order 1, so copies on it must have a higher one.
    EXPECT_EQ(copied(60, onto), (std::vector{2, 5, 5}));
    EXPECT_EQ(copied(60, away), (std::vector{-3, 0, 0}));
    // A hatch that is larger than the wipeout stays below it. Above the wipeout, the hatch would
    // also hide the objects around it.
    EXPECT_EQ(copied(160, onto), (std::vector{-3, 2, 2}));

    Drawing mirrored(60);
    mirrored.app.start("MIRROR", {sign, P{150, 0}, P{150, 1}, Option{"No"}});
    EXPECT_EQ(mirrored.orders(), (std::vector{2, 5, 5}));

    Drawing beside(60);
    beside.app.start("OFFSET", {140.0, PickedObject{1, {230, 50}}, P{0, 50}});
    EXPECT_EQ(beside.orders(), (std::vector{2}));

    Drawing pasted(60);
    pasted.app.start("COPYBASE", {Drawing::place, sign});
    pasted.app.start("PASTECLIP", {onto});
    EXPECT_EQ(pasted.orders(), (std::vector{2, 5, 5}));
}

}  // namespace
}  // namespace quv
