#include <algorithm>

#include "app/app.h"
#include "app/pointer/crowds.h"
#include "app/pointer/drafting_aids.h"
#include "app/pointer/picking.h"
#include "app/pointer/pointer.h"
#include "app/sheets/viewport_clip.h"
#include "model/geometry/geom.h"
#include "model/settings.h"
#include "platform/clock.h"

// Finds out in each frame which point or object a click would give now.
namespace quv::pointer {
namespace {

/// Whether the outline of an object runs around a rectangle and leaves it empty, as a large circle
/// may.
bool runs_around(const Space& space, EntityIndex index, const BBox& rectangle) {
    const Entity* entity = space.doc.entity(index);
    return entity && space.scene.bounds(index).contains(rectangle) &&
           !runs_through(*entity, rectangle);
}

/// Returns the function through which object snap finds the objects of a space.
ObjectsAround objects_of(const Space& space, BlockContents& blocks) {
    return [&](P center, const BBox& rectangle, Sought sought, const VisitObject& visit) {
        constexpr std::size_t most_objects = 5000;
        const BBox part = crowds::clear_part(center, rectangle, [&](const BBox& smaller) {
            std::size_t count = 0;
            const auto add = [&](EntityIndex index) {
                const bool elsewhere =
                    sought == Sought::Outlines && runs_around(space, index, smaller);
                return elsewhere || ++count <= most_objects;
            };
            space.scene.query(smaller, add, sought);
            return count > most_objects;
        });
        const StyleContext& styles = space.scene.styles(space.doc);
        std::size_t room = most_objects;
        const auto visit_with_pieces = [&](EntityIndex index) {
            const Entity& entity = *space.doc.entity(index);
            --room;
            if (entity.kind() != GeomKind::Insert) {
                visit(entity);
                return room > 0;
            }
            const std::vector<Entity> pieces =
                crowds::pieces_of(entity, styles, blocks, center, part, sought);
            // A reference may show a frame around the whole sheet. The frame is not under the
            // pointer just because the pointer is in it.
            if (sought != Sought::Outlines || !pieces.empty()) visit(entity);
            for (const Entity& piece : pieces) visit(piece);
            room -= std::min(room, pieces.size());
            return room > 0;
        };
        space.scene.query_visible(space.doc, {}, part, visit_with_pieces, sought);
    };
}

}  // namespace

PointerTask task(const App& app) {
    if (!app.active) return PointerTask::Select;
    const Prompt::Takes& takes = app.active->command.prompt().takes;
    if (takes.objects) return PointerTask::Select;
    return takes.object ? PointerTask::PickObject : PointerTask::GivePoint;
}

namespace {

constexpr SnapModes all_snaps = 0xFFFF, no_snaps = 0;
/// All snap modes except Tangent, which finds the end of a straight line that touches a curve.
constexpr SnapModes no_tangent = all_snaps & ~mode_bit(SnapKind::Tangent);

/// Which drafting aids correct the pointer when the user clicks a point. This depends on `goal`,
/// which says what the point is for, such as the corner of a rectangle. There are four groups of
/// aids:
/// - the modes of object snap,
/// - grid snap, and tracking from points of objects,
/// - ortho, and polar tracking from the base point,
/// - a length that the user has locked with Tab.
struct Correction {
    Goal goal;
    SnapModes snaps;
    bool grid_and_tracking, ortho_and_polar, tab;
};
// clang-format off
constexpr Correction corrections[] = {
    //              snaps       grid and tracking   ortho and polar   Tab
    {Goal::Line,    all_snaps,  true,               true,             true},
    {Goal::Axis,    no_tangent, true,               true,             true},
    {Goal::Curve,   no_tangent, true,               false,            true},
    {Goal::Corner,  all_snaps,  true,               false,            true},
    {Goal::Choice,  no_snaps,   false,              false,            false},
    {Goal::Window,  no_snaps,   false,              false,            false},
};
// clang-format on

const Correction& on_way_to(Goal goal) {
    return *std::ranges::find(corrections, goal, &Correction::goal);
}

}  // namespace

SnapModes possible_snaps(const Prompt& prompt) {
    constexpr SnapModes from_base = mode_bit(SnapKind::Perpendicular) |
                                    mode_bit(SnapKind::Tangent) | mode_bit(SnapKind::Parallel);
    const SnapModes snaps = on_way_to(prompt.goal).snaps;
    return prompt.base ? snaps : snaps & ~from_base;
}

bool tab_fixes_length(const Prompt& prompt) { return on_way_to(prompt.goal).tab; }

std::vector<PickRule> wanted_object(const App& app) {
    if (!app.active || task(app) == PointerTask::GivePoint) return {};
    return app.active->command.prompt().rules;
}

std::optional<P> in_drawing(const App& app) {
    if (!app.cursor->pointer) return {};
    return app.space().view.screen_to_world(*app.cursor->pointer);
}

namespace {

DraftingAxes axes(const App& app) {
    if (!app.aids->ortho) return {};
    if (!app.aids->isometric) return {.kind = DraftingAxes::Square};
    return DraftingAxes::of_isoplane(setting::text(app.space().doc.settings, "isoplane"));
}

CursorQuestion question_at(const App& app, P pointer) {
    const Space& space = app.space();
    const DraftingAids& aids = *app.aids;
    const std::optional<sheets::ViewportClip> clip = sheets::edited_clip(app.drawing());
    CursorQuestion q{.pointer = pointer, .pixel = space.view.pixels(1)};
    q.beyond_frame = clip && !clip->contains(pointer);
    if (task(app) != PointerTask::GivePoint) return q;
    const Prompt& prompt = app.active->command.prompt();
    if (!prompt.takes.point && !prompt.takes.click) return q;
    const Correction& corrected = on_way_to(prompt.goal);
    q.visible = clip ? clip->box : space.view.visible();
    q.base = prompt.base;
    q.snap_chosen = corrected.snaps != no_snaps && aids.snap_override.value_or(0) != 0;
    if (!q.beyond_frame) {
        const int modes = aids.snap_override.value_or(aids.object_snap ? aids.snap_modes : 0);
        q.snap_modes = static_cast<SnapModes>(modes & possible_snaps(prompt));
    }
    if (corrected.grid_and_tracking) {
        if (aids.snap && !aids.snap_override)
            q.grid_step = setting::number(space.doc.settings, "snap");
        if (aids.tracking && aids.object_snap) q.tracked = app.cursor->tracking.points();
    }
    if (aids.polar) q.polar_increment = aids.polar_increment;
    q.rays_from_base = corrected.ortho_and_polar;
    if (corrected.ortho_and_polar) q.axes = axes(app);
    q.locked_length = aids.locked_length;
    if (prompt.spans_rectangle()) q.turned = prompt.turned;
    return q;
}

/// Returns the point of an object to which the pointer has snapped. If it rests there, tracking
/// rays will start from this point. The snap mode Nearest doesn't count, as it gives a point
/// wherever the pointer is on a line.
std::optional<P> resting_place(const CursorPoint& point) {
    if (!point.snapped_to_object() || point.snap == SnapKind::Nearest) return {};
    return point.at;
}

}  // namespace

std::optional<P> leads_to(App& app) {
    if (task(app) != PointerTask::GivePoint) return {};
    follow(app);  // the pointer may have moved since the last frame
    if (!in_drawing(app)) return {};
    return app.cursor->point.at;
}

std::optional<double> follow(App& app) {
    Cursor& cursor = *app.cursor;
    const DraftingAids& aids = *app.aids;
    cursor.task = task(app);
    const auto at = in_drawing(app);
    if (at) {
        const Space& on = app.space();
        Cursor::Asked now{cursor.task, question_at(app, *at), aids.filter, on.moment(),
                          wanted_object(app)};
        if (cursor.asked != now) {
            const bool picks = cursor.task != PointerTask::GivePoint;
            cursor.grip.reset();
            cursor.hovered.reset();
            if (!app.active && !now.question.beyond_frame)
                cursor.grip = cursor.grips.nearest(on, *at, on.view.pixels(picking::aperture));
            if (picks && !now.question.beyond_frame)
                cursor.hovered = picking::nearest({on, aids.filter, cursor.blocks, *at, now.rules});
            cursor.point = picks ? CursorPoint{.at = *at}
                                 : find_cursor_point(now.question, objects_of(on, cursor.blocks));
            cursor.asked = std::move(now);
        }
    } else {
        cursor.asked.reset();
        cursor.grip.reset();
        cursor.hovered.reset();
    }
    if (!app.active || !aids.tracking || !aids.object_snap) {
        cursor.tracking.clear();
        return {};
    }
    return cursor.tracking.rest_on(at ? resting_place(cursor.point) : std::nullopt,
                                   platform::seconds_now());
}

}  // namespace quv::pointer
