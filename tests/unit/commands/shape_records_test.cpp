/*
 * Checks that polylines of the same shape get equal records, even if corners repeat, the outline
 * starts elsewhere or it runs the other way.
 */
#include "commands/modify/shape_records.h"

#include <gtest/gtest.h>

namespace quv::commands {
namespace {

/// Outlines in PDF files often repeat a corner.
TEST(ShapeRecords, KnowPolylinesWithDoubledCornersAgain) {
    const P a{0, 0}, b{40, 0}, c{40, 30};
    const struct {
        const char* name;
        // The second list gives the arc of the side that starts at each corner. So {a, a, b} with
        // {0, 1, 0} has its arc between a and b, while {1, 0, 0} puts it on a side without length,
        // where it doesn't count.
        Pline one, other;
        bool alike;
    } cases[] = {
        {"the first corner again at the end",
         {{a, b, c, a}, {}, true},
         {{a, b, c}, {}, true},
         true},
        {"a corner three times", {{a, b, b, b, c}, {}, true}, {{c, a, b}, {}, true}, true},
        {"open, the other way around", {{a, a, b, c, c}}, {{c, b, a}}, true},
        {"an arc behind the corner", {{a, a, b}, {0, 1, 0}}, {{a, b}, {1, 0}}, true},
        {"an arc without a chord", {{a, a, b}, {1, 0, 0}}, {{a, b}}, true},
        {"an arc in place of a side", {{a, a, b}, {0, 1, 0}}, {{a, b}}, false},
        {"open and closed", {{a, b, c, a}}, {{a, b, c}, {}, true}, false},
        {"no length, elsewhere", {{a, a}}, {{b, b}}, false},
        {"no length, closed, elsewhere", {{a, a, a}, {}, true}, {{b, b}, {}, true}, false},
        {"no length, in one place", {{a, a, a}, {}, true}, {{a, a}, {}, true}, true},
    };
    for (const auto& [name, one, other, alike] : cases) {
        const Entity entities[] = {{.geom = one}, {.geom = other}};
        const auto first = first_alike(
            2, [&](Record& record, std::size_t i) { return add_shape(record, entities[i], 1e-6); });
        // Entry 1 names the first entity with an equal record, so 0 means that both polylines
        // match.
        EXPECT_EQ(first[1] == 0, alike) << name;
    }
}

}  // namespace
}  // namespace quv::commands
