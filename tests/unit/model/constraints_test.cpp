/*
 * Checks how constraints between drawing objects are stored, solved and adapted. The first tests
 * send lists through JSON in the drawing's settings. The solver tests build a small drawing, look
 * up the objects that a list names, solve, and compare the geometry. The solver doesn't change the
 * drawing: it returns the objects that have to change, and a test that wants to go on must put
 * them back into their slots. The last test covers `mirror` and `reverse`, which rewrite the
 * constraints themselves.
 */
#include <gtest/gtest.h>

#include <cmath>

#include "base/json.h"
#include "model/constraints/constraint_solver.h"
#include "model/geometry/geom.h"

namespace quv::constraints {
namespace {

// Takes raw JSON text, so that a test can also store lists that `list_to_json` would not write.
Props settings_with(std::string_view list) {
    Props settings;
    settings.set(settings_key, json_parse(list));
    return settings;
}

TEST(Constraints, AreStoredInTheSettings) {
    // The values stand in the order number, rule, source, target, source_end, target_end, value.
    // The JSON object has another order: there, source_end comes directly after source.
    const std::vector<Constraint> list = {{3, Rule::Linear, {}, 17, false, true, 25},
                                          {4, Rule::Parallel, 9, 17, false, false, 180}};
    const Result<Json> stored = list_to_json(list);
    ASSERT_TRUE(stored);
    const std::string text = json_text(*stored);
    EXPECT_TRUE(text.starts_with(
        R"([{"number":3,"rule":"Linear","source":null,"source_end":false,"target":17,"target_end":true,"value":25.0},)"))
        << text;
    EXPECT_EQ(*read_list(settings_with(text)), list);
    // Settings without a list are no error. They give an empty list.
    EXPECT_TRUE(read_list(Props())->empty());
    // JSON has no NaN. It would be stored as null, and then the whole list could not be read again.
    EXPECT_FALSE(list_to_json({{1, Rule::Radius, {}, 1, false, false, std::nan("")}}));
}

TEST(Constraints, AreReadWholeOrNotAtAll) {
    // An item is either an array of exactly seven values in the order of the struct's fields, or
    // an object with named fields. In an object, a missing source and an unknown name are
    // accepted, but a missing value is not. Numbers are strict: 1.0 is no constraint number, and
    // -1 is no source.
    const std::pair<const char*, bool> lists[] = {
        {"[]", true},
        {"{}", false},
        {"null", false},
        {R"([[1,"Radius",null,2,true,false,3]])", true},
        {R"([[1,"Radius",null,2,true,false]])", false},
        {R"([[1,"Radius",null,2,true,false,3,4]])", false},
        {R"([[1,{"Radius":null},null,2,true,false,3]])", true},
        {R"([[1,{"Radius":1},null,2,true,false,3]])", false},
        {R"([[1,"radius",null,2,true,false,3]])", false},
        {R"([[1.0,"Radius",null,2,true,false,3]])", false},
        {R"([[1,"Radius",-1,2,true,false,3]])", false},
        {R"([[1,"Radius",null,2,true,false,null]])", false},
        {R"([{"number":1,"rule":"Radius","target":2,"source_end":true,"target_end":false,"value":3,"more":1}])",
         true},
        {R"([{"number":1,"rule":"Radius","target":2,"source_end":true,"target_end":false}])",
         false},
        {R"([[1,"Radius",null,2,true,false,3],7])", false},
    };
    for (const auto& [text, sound] : lists) {
        const Result<std::vector<Constraint>> list = read_list(settings_with(text));
        // One bad item makes the whole list unreadable, as the 7 after a good item in the last
        // case shows.
        EXPECT_EQ(static_cast<bool>(list), sound) << text;
        if (!list) {
            EXPECT_EQ(list.reason(), "Cannot read the drawing's constraint definitions.");
        } else if (!list->empty()) {
            // The readable lists that aren't empty all spell the same constraint, so one expected
            // value is enough for them.
            EXPECT_EQ(list->front(), (Constraint{1, Rule::Radius, {}, 2, true, false, 3})) << text;
        }
    }
}

using List = std::vector<Constraint>;

Entity entity(std::uint64_t id, Geom geom) {
    Entity made;
    made.id = id;
    made.geom = std::move(geom);
    return made;
}
/// Returns a drawing of these objects, which get the ids 1, 2, 3 …
Document drawing_of(const std::vector<Geom>& objects) {
    Document drawing;
    for (const Geom& object : objects) {
        // The id is the index plus one. A constraint with the target 3 therefore means
        // `drawing.entity(2)`.
        drawing.push_entity(entity(drawing.entities.size() + 1, object));
    }
    return drawing;
}

// Fills `places` with the objects that the list names, which the solver needs as input, and then
// solves. Without `changed`, the tests expect the constraints to be solved although no edited
// object is named.
Result<std::vector<Solved>> solve(const Document& drawing, List list,
                                  const EntityIds& changed = {}) {
    Places places;
    find_objects(drawing, list, places);
    return constraints::solve(drawing, list, places, changed);
}

// Compares key points with a tolerance, because turned and scaled points carry rounding errors.
// The types are compared first, since the loop uses the indices of one point list for the other. A
// failed ASSERT leaves this function but not the test that called it.
void expect_geom(const Geom& is, const Geom& wanted, const char* what) {
    const auto here = geom::entity_key_points(is), there = geom::entity_key_points(wanted);
    ASSERT_EQ(is.index(), wanted.index()) << what;
    for (std::size_t i = 0; i < here.size(); ++i) {
        EXPECT_LT(distance(here[i], there[i]), 1e-9) << what << ": " << record_text(is);
    }
}

TEST(Constraints, LetObjectsFollow) {
    // The guide runs at 45°. A line of length 5 that becomes parallel to it therefore extends by 5
    // · cos 45° = √12.5 along each axis.
    const Line guide{{0, 0}, {10, 10}};
    const struct {
        const char* what;
        std::vector<Geom> objects;
        // Without a rule, a point of the target goes to a point of the source. For a line this is
        // the first point, or the second if `source_end` or `target_end` is set; for a circle it
        // is the centre.
        List list;
        // In the case about size, direction and place, the line from (3,3) to (4,3) first gets the
        // length 5. Its direction is the source's 90° plus -90°, so it stays at 0°. Last, its end
        // moves to (0,0), which gives (-5,0) to (0,0). Moving it before it had its length would
        // leave the end in the wrong place. For a tangent, the sign of the value selects the side:
        // 1 is left of the line's direction, -1 is right.
        std::vector<Geom> solved;
    } cases[] = {
        {"an end goes to a centre, and the line with it",
         {Circle{{5, 5}, 1}, Line{{0, 0}, {3, 4}}},
         {{.source = 1, .target = 2, .target_end = true}},
         {Circle{{5, 5}, 1}, Line{{2, 1}, {5, 5}}}},
        {"a centre goes to an end, a point to the other",
         {guide, Circle{{7, 0}, 2}, Point{{7, 0}}},
         {{.source = 1, .target = 2, .source_end = true}, {.source = 1, .target = 3}},
         {guide, Circle{{10, 10}, 2}, Point{{0, 0}}}},
        {"lines turn about their first points, either way round",
         {guide, Line{{5, 0}, {10, 0}}, Line{{5, 0}, {0, 0}}},
         {{.rule = Rule::Parallel, .source = 1, .target = 2},
          {.rule = Rule::Parallel, .source = 1, .target = 3, .value = 180}},
         {guide, Line{{5, 0}, {5 + std::sqrt(12.5), std::sqrt(12.5)}},
          Line{{5, 0}, {5 - std::sqrt(12.5), -std::sqrt(12.5)}}}},
        {"angles are signed",
         {guide, Line{{5, 0}, {9, 3}}},
         {{.rule = Rule::Angular, .source = 1, .target = 2, .value = -45}},
         {guide, Line{{5, 0}, {10, 0}}}},
        {"a reference line may be very short",
         {Line{{0, 0}, {0, 1e-6}}, Line{{0, 0}, {100, 0.001}}},
         {{.rule = Rule::Angular, .source = 1, .target = 2, .value = -90}},
         {Line{{0, 0}, {0, 1e-6}}, Line{{0, 0}, {std::hypot(100, 0.001), 0}}}},
        {"a length keeps the direction, a radius the centre",
         {Line{{1, 1}, {4, 5}}, Circle{{0, 0}, 3}, Arc{{0, 0}, 3, 1, 2}},
         {{.rule = Rule::Linear, .target = 1, .value = 10},
          {.rule = Rule::Radius, .target = 2, .value = 4},
          {.rule = Rule::Radius, .target = 3, .value = 4}},
         {Line{{1, 1}, {7, 9}}, Circle{{0, 0}, 4}, Arc{{0, 0}, 4, 1, 2}}},
        {"a circle slides to its side of a line",
         {Line{{0, 0}, {1, 0}}, Circle{{5, 7}, 2}, Circle{{5, 7}, 2}},
         {{.rule = Rule::Tangent, .source = 1, .target = 2, .value = 1},
          {.rule = Rule::Tangent, .source = 1, .target = 3, .value = -1}},
         {Line{{0, 0}, {1, 0}}, Circle{{5, 2}, 2}, Circle{{5, -2}, 2}}},
        {"size first, then direction, then place",
         {Line{{0, 0}, {0, 9}}, Line{{3, 3}, {4, 3}}},
         {{.source = 1, .target = 2, .target_end = true},
          {.rule = Rule::Angular, .source = 1, .target = 2, .value = -90},
          {.rule = Rule::Linear, .target = 2, .value = 5}},
         {Line{{0, 0}, {0, 9}}, Line{{-5, 0}, {0, 0}}}},
        {"a chain, whatever the order of its list",
         {Circle{{1, 2}, 1}, Circle{{0, 0}, 2}, Circle{{9, 9}, 3}, Point{{5, 5}}},
         {{.source = 3, .target = 4}, {.source = 2, .target = 3}, {.source = 1, .target = 2}},
         {Circle{{1, 2}, 1}, Circle{{1, 2}, 2}, Circle{{1, 2}, 3}, Point{{1, 2}}}},
    };
    for (const auto& [what, objects, list, wanted] : cases) {
        Document drawing = drawing_of(objects);
        auto solved = solve(drawing, list);
        ASSERT_TRUE(solved) << what << ": " << solved.reason();
        // The result must be stored before the second solve below, which starts from the solved
        // drawing and must find nothing left to do.
        for (Solved& object : *solved) drawing.put_slot(object.index, std::move(object.entity));
        for (std::size_t i = 0; i < wanted.size(); ++i) {
            expect_geom(drawing.entity(i)->geom, wanted[i], what);
        }
        EXPECT_TRUE(solve(drawing, list)->empty()) << what << ": solved once, it stays";
    }
}

TEST(Constraints, AreRefused) {
    // Object 2 is a line without length, so it has no direction. As a target it can't be turned,
    // and as a source it gives no reference direction. The two Parallel cases expect different
    // reasons for these.
    const std::vector<Geom> objects = {Line{{0, 0}, {1, 0}}, Line{{0, 0}, {0, 0}},
                                       Circle{{0, 0}, 1}, Circle{{5, 5}, 1}};
    const char* const misfit = "The selected geometry cannot accept this constraint.";
    const char* const no_line = "Select a nonzero reference line.";
    const char* const cycle = "This dependency would form a cycle.";
    // The last case closes a ring over three constraints, 3 → 4 → 1 → 3. The one before it is the
    // shortest ring, an object that follows itself.
    const std::pair<List, const char*> cases[] = {
        {{{.target = 3}}, misfit},
        {{{.rule = Rule::Parallel, .source = 1, .target = 2}}, misfit},
        {{{.rule = Rule::Parallel, .source = 2, .target = 1}}, no_line},
        {{{.rule = Rule::Tangent, .target = 3}}, no_line},
        {{{.rule = Rule::Linear, .target = 1, .value = 0}}, misfit},
        {{{.source = 3, .target = 3}}, cycle},
        {{{.source = 3, .target = 4}, {.source = 1, .target = 3}, {.source = 4, .target = 1}},
         cycle},
    };
    for (const auto& [list, reason] : cases) {
        const auto solved = solve(drawing_of(objects), list);
        ASSERT_FALSE(solved) << reason;
        EXPECT_EQ(solved.reason(), reason);
    }
}

TEST(Constraints, WaitWhileOneOfTheirObjectsIsErased) {
    Document drawing = drawing_of({Circle{{0, 0}, 1}, Circle{{2, 0}, 1}, Circle{{4, 0}, 1}});
    // The ring 1 → 2 → 3 → 1 is refused while all three circles exist.
    const List circle = {
        {.source = 1, .target = 2}, {.source = 2, .target = 3}, {.source = 3, .target = 1}};
    EXPECT_FALSE(solve(drawing, circle));
    // Slot 2 holds the circle with the id 3. Without it, two of the constraints wait and the ring
    // is open, so only 1 → 2 is left to solve.
    drawing.put_slot(2, std::nullopt);
    const auto solved = solve(drawing, circle);
    ASSERT_TRUE(solved) << solved.reason();
    ASSERT_EQ(solved->size(), 1U);
    expect_geom(solved->front().entity.geom, Circle{{0, 0}, 1}, "the second follows the first");
}

/// A cut or a join can change the type of an object, so that its constraint doesn't fit any more.
/// The constraint must stay, because UNDO can restore the old type.
TEST(Constraints, WaitWhileOneOfTheirObjectsIsSomethingElse) {
    const Document drawing =
        drawing_of({Line{{0, 0}, {1, 0}}, Arc{{3, 3}, 1, 0, 2}, Circle{{0, 0}, 1},
                    Pline{{{0, 0}, {5, 5}}, {}, false}, Point{{9, 9}}});
    // All but the last name an object of a type that their rule can't use. The first two would
    // form a cycle if they counted, but the solver must still succeed. This differs from a line of
    // zero length, which has the right type and is refused.
    const List others = {{.source = 2, .target = 3},
                         {.source = 3, .target = 2},
                         {.rule = Rule::Angular, .source = 4, .target = 1, .value = 30},
                         {.rule = Rule::Parallel, .source = 1, .target = 4},
                         {.rule = Rule::Tangent, .source = 1, .target = 2},
                         {.rule = Rule::Linear, .target = 4, .value = 1},
                         {.rule = Rule::Radius, .target = 1, .value = 1},
                         {.source = 1, .target = 5}};
    const auto solved = solve(drawing, others);
    ASSERT_TRUE(solved) << solved.reason();
    ASSERT_EQ(solved->size(), 1U);
    expect_geom(solved->front().entity.geom, Point{{0, 0}}, "the one that can");
}

/// If a locked object depends on the edited one, the edit is refused. Other locked objects must not
/// matter.
TEST(Constraints, LeaveAloneWhatDoesNotDependOnTheEdit) {
    Document drawing = drawing_of({Point{{1, 0}}, Point{{2, 0}}, Point{{3, 0}}, Point{{4, 0}}});
    drawing.layers[1].locked = true;
    // Index 3 is the object with the id 4, the one that follows object 3.
    Entity fixed = *drawing.entity(3);
    fixed.layer = 1;
    drawing.put_slot(3, fixed);
    const List list = {{.source = 1, .target = 2}, {.source = 3, .target = 4}};
    EXPECT_EQ(solve(drawing, list, {1})->size(), 1U);
    // Editing the follower also brings its constraint into play: object 2 has to go back to object
    // 1.
    EXPECT_EQ(solve(drawing, list, {2})->size(), 1U);
    EXPECT_EQ(solve(drawing, list, {3}).reason(), "Constrained object 4 is locked.");
}

/// To become parallel, a line turns about its first point. But the two stored points of an endless
/// line may be far out of sight, so an endless line must turn about its midpoint.
TEST(Constraints, TurnAnEndlessLineAboutItsMiddle) {
    // The second line has its midpoint at (0,7) and reaches 1e5 to either side. Turned by 90°
    // about that point, it runs from 7 - 1e5 to 7 + 1e5 on the y axis.
    Document drawing = drawing_of({Line{{0, 0}, {0, 1}}, Line{{-1e5, 7}, {1e5, 7}}});
    Entity endless = *drawing.entity(1);
    // The line counts as endless although the value of this flag is false.
    endless.props.set_flag("constructionRay", false);
    drawing.put_slot(1, endless);
    const auto solved = solve(drawing, {{.rule = Rule::Parallel, .source = 1, .target = 2}});
    ASSERT_EQ(solved->size(), 1U);
    expect_geom(solved->front().entity.geom, Line{{0, 7 - 1e5}, {0, 7 + 1e5}}, "XLINE");
    // An endless line can't be the source of a coincidence, and it can't be given a length.
    EXPECT_FALSE(can_lead(Rule::Coincident, endless));
    EXPECT_FALSE(can_follow(Rule::Linear, endless));
}

/// Objects far from the origin have small rounding errors. If the solver corrected these, the
/// objects would move a little with every edit.
TEST(Constraints, DoNotTouchWhatIsOffByRoundingAlone) {
    // Near 5 million, neighbouring doubles are about 1e-9 apart. Each stored coordinate can
    // therefore be off by about half of that.
    Document drawing =
        drawing_of({Line{{4500000.1, 5400000.3}, {4500000.4, 5400000.9}},
                    Line{{4500010, 5400000}, {4500110, 5400003}}, Circle{{4500300, 5400000}, 2.5}});
    const List list = {{.rule = Rule::Angular, .source = 1, .target = 2, .value = 33.3},
                       {.rule = Rule::Linear, .target = 2, .value = 71.7},
                       {.rule = Rule::Tangent, .source = 1, .target = 3, .value = 1}};
    auto solved = solve(drawing, list);
    ASSERT_EQ(solved->size(), 2U);
    for (Solved& object : *solved) drawing.put_slot(object.index, std::move(object.entity));
    for (int moves = 0; moves < 100; ++moves) {
        for (std::size_t i = 0; i < 3; ++i) {
            Entity moved = *drawing.entity(i);
            // Neither 0.1 nor -0.7 has an exact binary form, so the points of one object can round
            // differently in each move, and the errors can add up.
            geom::transform_entity(moved, Affine::move({0.1, -0.7}));
            drawing.put_slot(i, std::move(moved));
        }
        // All three are named as changed, so that no constraint is skipped because its objects
        // weren't edited.
        ASSERT_TRUE(solve(drawing, list, {1, 2, 3})->empty()) << "after " << moves << " moves";
    }
}

TEST(Constraints, ChainsOfThousandsAreOnePass) {
    constexpr std::size_t count = 20000;
    std::vector<Geom> circles(count, Circle{{0, 0}, 1});
    circles[0] = Circle{{3, 4}, 1};
    List list;
    // The links are listed from the last to the first. A solver that simply repeated the list in
    // this order would move one more circle in each pass, and would need 19999 passes.
    for (std::uint64_t id = count; id > 1; --id) list.push_back({.source = id - 1, .target = id});
    const auto solved = solve(drawing_of(circles), list, {1});
    ASSERT_EQ(solved->size(), count - 1);
    expect_geom(solved->back().entity.geom, Circle{{3, 4}, 1}, "the last one");
}

TEST(Constraints, KeepTheirMeaningWhenObjectsAreMirroredOrReversed) {
    const List list = {{.source = 1, .target = 2, .target_end = true},
                       {.rule = Rule::Parallel, .source = 1, .target = 2, .value = 180},
                       {.rule = Rule::Angular, .source = 1, .target = 2, .value = 30},
                       {.rule = Rule::Tangent, .source = 1, .target = 3, .value = 1}};
    List changed = list;
    // If only one of the two objects is mirrored, the constraint stays as it is.
    mirror(changed, {1});
    EXPECT_EQ(changed, list);
    // With both lines mirrored, the signed angle between them changes its sign. The tangent keeps
    // its side, because its circle, object 3, isn't among the mirrored objects.
    mirror(changed, {1, 2});
    EXPECT_EQ(changed[2].value, -30);
    EXPECT_EQ(changed[3].value, 1);

    changed = list;
    // Reversing swaps the two points of a line and turns its direction by 180°. To keep the
    // objects where they are, the end flag of the source flips, the angles become 180 - 180 = 0
    // and 30 - 180 = -150, and the tangent changes its side.
    reverse(changed, {1});
    EXPECT_TRUE(changed[0].source_end && changed[0].target_end);
    EXPECT_EQ(changed[1].value, 0);
    EXPECT_EQ(changed[2].value, -150);
    EXPECT_EQ(changed[3].value, -1);
    reverse(changed, {1, 2});  // reverses both lines, so their angle stays the same
    // Both end flags were set after the first reversal, and reversing both lines clears both.
    EXPECT_FALSE(changed[0].source_end || changed[0].target_end);
    EXPECT_EQ(changed[2].value, -150);
}

}  // namespace
}  // namespace quv::constraints
