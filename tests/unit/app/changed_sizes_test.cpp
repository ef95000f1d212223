#include <gtest/gtest.h>

#include <random>

#include "base/numbers.h"
#include "model/geometry/geom.h"
#include "typing.h"

// Edits flats, hole patterns and roofs at random, and checks which dimensions the program then
// reports as outdated. This test knows which points each dimension has measured, so a simple
// calculation gives the right answer. The program only knows where dimensions and objects lie, and
// may be wrong in a few cases.
namespace quv {
namespace {

/// A point that a dimension has measured. It lies on an object, between two corners: `share` is 0
/// at the corner `from` and 1 at the corner `to`. Without an object, it is a fixed point of an
/// attached plan, which no edit moves.
struct Spot {
    std::optional<EntityIndex> object;
    std::size_t from = 0, to = 0;
    double share = 0;
    P fixed = {};
};

/// A dimension and the points that it has measured.
struct Size {
    EntityIndex dimension;
    std::vector<Spot> spots;
};

struct Errors {
    std::size_t wrong = 0;     // dimensions that the edit has made wrong
    std::size_t missed = 0;    // wrong dimensions that the program has not reported
    std::size_t needless = 0;  // correct dimensions that the program has reported
};

class Sketch : public Typing {
  public:
    explicit Sketch(unsigned seed) : random_(seed) {}

    std::size_t below(std::size_t count) { return random_() % count; }
    double between(int low, int high) { return low + double(below(high - low + 1)); }

    EntityIndex add(Geom geom) {
        EntityIndex index = 0;
        app.edit("", [&](EditContext& edit) { index = edit.add_new_entity(std::move(geom)); });
        return index;
    }
    EntityIndex add_box(P at, double width, double height) {
        Pline box;
        box.pts = Points({at, at + P{width, 0}, at + P{width, height}, at + P{0, height}});
        box.closed = true;
        return add(std::move(box));
    }
    /// Turns all objects into one attached drawing.
    void attach_all() {
        type({"B", "Plan", "0,0", "ALL"});
        app.edit("", [](EditContext& edit) {
            Block plan = *edit.document().blocks.find("Plan");
            plan.kept.set_text("xrefPath", "plan.dxf");
            edit.put_block("Plan", std::move(plan));
        });
    }
    /// Adds a dimension that measures the present positions of these points.
    void measure(DimKind kind, std::vector<Spot> spots) {
        Dim dim;
        dim.kind = kind;
        take_points(dim, spots);
        dim.loc = (dim.is_linear() ? midpoint(dim.a, dim.b) : dim.c) + P{20, 30};
        sizes_.push_back({add(Shared<Dim>(dim)), std::move(spots)});
    }

    /// Makes an edit and undoes it. Adds to `errors` how many dimensions the edit has made wrong,
    /// and how many of them the program has missed or reported without need.
    void try_step(const std::function<void(Sketch&)>& step, Errors& errors) {
        const std::size_t said = app.log.size(), made = app.drawing().steps.undo.size();
        step(*this);
        std::size_t told = 0;
        for (std::size_t i = said; i < app.log.size(); ++i) {
            const std::string& line = app.log[i].text;
            if (line.find(" may show ") != line.npos) told = std::stoul(line);
        }
        const std::size_t wrong =
            std::ranges::count_if(sizes_, [&](const Size& size) { return is_wrong(size); });
        errors.wrong += wrong;
        errors.missed += wrong - std::min(wrong, told);
        errors.needless += told - std::min(wrong, told);
        if (app.drawing().steps.undo.size() > made) type({"U"});
    }

    void run(std::string_view command, Picks picks, std::initializer_list<std::string_view> lines) {
        type({command});
        app.feed(std::move(picks));
        type(lines);
    }

    /// Returns all objects except dimensions and attached drawings.
    Picks objects() {
        return doc().indices_matching([](const Entity& e) { return !e.dim() && !e.as<Insert>(); });
    }

  private:
    P corner(EntityIndex object, std::size_t number) {
        if (const Line* line = shape<Line>(object)) return number == 0 ? line->a : line->b;
        if (const Circle* circle = shape<Circle>(object)) return circle->c;
        return shape<Pline>(object)->pts[number];
    }
    P place(const Spot& spot) {
        if (!spot.object) return spot.fixed;
        const P from = corner(*spot.object, spot.from);
        return from + (corner(*spot.object, spot.to) - from) * spot.share;
    }
    void take_points(Dim& dim, const std::vector<Spot>& spots) {
        dim.a = dim.c = place(spots.front());
        dim.b = place(spots.back());
        if (dim.kind == DimKind::Diameter) dim.r = shape<Circle>(*spots.front().object)->r;
        if (dim.kind != DimKind::Angular) return;
        dim.r = 50;
        dim.a2 = direction(dim.b - dim.a);
        dim.l2 = distance(dim.a, dim.b);
        // An angle with only two points is measured from the horizontal through the first point.
        const P end = spots.size() == 3 ? place(spots[1]) : dim.a + P{dim.l2, 0};
        dim.a1 = direction(end - dim.a);
        dim.l1 = distance(dim.a, end);
    }
    /// Whether the number of a dimension differs from the present distance or angle of its points.
    bool is_wrong(const Size& size) {
        const auto has_gone = [&](const Spot& spot) {
            return spot.object && !doc().entity(*spot.object);
        };
        if (std::ranges::any_of(size.spots, has_gone)) return false;
        const Dim& shown = *doc().entity(size.dimension)->dim();
        Dim now = shown;
        take_points(now, size.spots);
        const P was = shown.b - shown.a, is = now.b - now.a;
        switch (shown.kind) {
            case DimKind::Diameter:
                return differ(now.r, shown.r);
            case DimKind::Angular:
                return degrees(now) != degrees(shown);
            case DimKind::Ordinate:
                return differ(now.a.x, shown.a.x);
            case DimKind::Horizontal:
                return differ(std::abs(was.x), std::abs(is.x)) && differ(length(was), length(is));
            case DimKind::Vertical:
                return differ(std::abs(was.y), std::abs(is.y)) && differ(length(was), length(is));
            default:
                return differ(length(was), length(is));
        }
    }
    static bool differ(double a, double b) { return std::abs(a - b) > 0.01; }
    /// Returns the number of degrees that an angular dimension shows.
    static double degrees(const Dim& angle) {
        return std::round(std::abs(std::remainder(angle.a2 - angle.a1, 2 * pi)) * 180 / pi);
    }

    std::mt19937 random_;
    std::vector<Size> sizes_;
};

/// Draws rooms side by side with cupboards at their walls, and dimensions of the rooms and
/// cupboards. If `attached`, the rooms are an attached drawing.
void draw_flat(Sketch& s, bool attached) {
    const double depth = s.between(40, 60) * 10;
    std::vector<double> walls{0};
    for (int room = 0; room < 3; ++room) walls.push_back(walls.back() + s.between(25, 45) * 10);
    std::vector<EntityIndex> lines;
    for (const double x : walls) lines.push_back(s.add(Line{{x, 0}, {x, depth}}));
    for (const double y : {0.0, depth}) s.add(Line{{0, y}, {walls.back(), y}});
    if (attached) s.attach_all();
    const auto wall = [&](std::size_t i, double share) {
        if (attached) return Spot{.fixed = {walls[i], depth * share}};
        return Spot{lines[i], 0, 1, share};
    };
    for (std::size_t room = 0; room < 3; ++room) {
        const double width = s.between(4, 10) * 10, height = s.between(3, 6) * 10;
        const double free = walls[room + 1] - walls[room] - width;
        const double away = s.below(2) == 0 ? 0 : std::floor(s.between(1, 9) / 100 * free) * 10;
        const EntityIndex cupboard = s.add_box({walls[room] + away, 0}, width, height);
        const double up = s.between(0, 10) / 10;
        s.measure(DimKind::Horizontal, {wall(room, up), wall(room + 1, up)});
        s.measure(DimKind::Vertical, {wall(room, 0), wall(room, 1)});
        s.measure(DimKind::Horizontal, {{cupboard, 3, 0}, {cupboard, 2, 1}});
        s.measure(DimKind::Vertical, {{cupboard, 0, 1}, {cupboard, 3, 2}});
        s.measure(DimKind::Horizontal, {{cupboard, 1, 2}, wall(room + 1, 0)});
    }
}

void draw_holes(Sketch& s) {
    const double step = s.between(3, 8) * 10;
    const EntityIndex plate = s.add_box({}, 4 * step, 3 * step);
    std::vector<EntityIndex> holes;
    for (int i = 0; i < 6; ++i)
        holes.push_back(s.add(Circle{{(1 + i % 3) * step, (1 + i / 3) * step}, s.between(4, 9)}));
    for (std::size_t i = 0; i < 6; ++i) {
        s.measure(DimKind::Diameter, {{holes[i], 0, 0}});
        s.measure(DimKind::Ordinate, {{holes[i], 0, 0}});
        if (i % 3 > 0) s.measure(DimKind::Horizontal, {{holes[i - 1], 0, 0}, {holes[i], 0, 0}});
    }
    s.measure(DimKind::Horizontal, {{plate, 0, 1}, {holes[0], 0, 0}});
    s.measure(DimKind::Horizontal, {{plate, 0, 1}, {plate, 1, 2}});
    s.measure(DimKind::Vertical, {{plate, 1, 2}, {plate, 2, 1}});
}

/// Draws a roof: two rafters that meet at the ridge, a post below the ridge, and a beam across.
/// Also adds the angles of the rafters. They are measured from the horizontal or from the line
/// between the eaves.
void draw_roof(Sketch& s, bool from_horizontal) {
    const P eaves{}, ridge{s.between(30, 50) * 10, s.between(15, 40) * 10}, other{2 * ridge.x, 0};
    const EntityIndex left = s.add(Line{eaves, ridge}), right = s.add(Line{ridge, other});
    const EntityIndex post = s.add(Line{{ridge.x, 0}, ridge});
    const EntityIndex beam = s.add(Line{ridge * 0.5, midpoint(ridge, other)});
    std::vector<Spot> angle{{left, 0, 1}, {right, 1, 0}, {left, 1, 0}};
    if (from_horizontal) angle.erase(angle.begin() + 1);
    s.measure(DimKind::Angular, angle);
    s.measure(DimKind::Aligned, {{left, 0, 1}, {left, 1, 0}});
    s.measure(DimKind::Aligned, {{right, 0, 1}, {right, 1, 0}});
    s.measure(DimKind::Vertical, {{post, 0, 1}, {post, 1, 0}});
    s.measure(DimKind::Horizontal, {{left, 0, 1}, {right, 1, 0}});
    s.measure(DimKind::Horizontal, {{beam, 0, 1}, {beam, 1, 0}});
}

/// Moves corners together with the ends of all lines that meet there, like STRETCH. But unlike
/// STRETCH, it doesn't move dimensions.
void move_corners(Sketch& s, const std::vector<P>& corners, P by) {
    s.app.edit("", [&](EditContext& edit) {
        edit.change_entities(s.objects(), [&](Entity& entity) {
            if (entity.as<Circle>()) return;
            geom::visit_points(entity.geom, [&](P& p) {
                const auto is_here = [&](P corner) { return geom::is_one_place(p, corner); };
                if (std::ranges::any_of(corners, is_here)) p = p + by;
            });
        });
    });
}

std::string typed(P p) { return format_shortest(p.x) + "," + format_shortest(p.y); }

/// Makes a random edit: moves a whole wall, moves one end of a wall with all lines that end there,
/// or changes one or two other objects.
void change_something(Sketch& s) {
    const Picks objects = s.objects();
    Picks some{objects[s.below(objects.size())]};
    const P by{s.between(-8, 8) * 10, s.below(2) == 0 ? 0 : s.between(-8, 8) * 10};
    if (const Line* line = s.shape<Line>(some[0])) {
        std::vector<P> ends{line->a, line->b};
        if (s.below(3) == 0) ends = {s.below(2) == 0 ? line->b : line->a};
        return move_corners(s, ends, by);
    }
    const EntityIndex other = objects[s.below(objects.size())];
    if (s.below(3) == 0 && other != some[0] && !s.shape<Line>(other)) some.push_back(other);
    const std::string at = typed(geom::entity_key_points(s.doc().entity(some[0])->geom).front());
    switch (s.below(7)) {
        case 0:
            return s.run("ERASE", some, {});
        case 1:
            return s.run("COPY", some, {"0,0", typed(by), ""});
        case 2:
            return s.run("ROTATE", some, {at, s.below(2) == 0 ? "90" : "10"});
        case 3:
            return s.run("SCALE", some, {at, s.below(2) == 0 ? "1.5" : "0.8"});
        default:
            return s.run("MOVE", some, {"0,0", typed(by)});
    }
}

/// The program misses a few dimensions at corners that several objects share, and between cupboards
/// that were moved together. It also reports the angles of some rafters without need. If a rafter
/// is moved as a whole, the horizontal line of its angle moves, too, but no object in the drawing
/// shows this line.
TEST(ChangedSizes, AreToldAlmostAlways) {
    const struct {
        const char* name;
        std::function<void(Sketch&)> draw;
        double missed, needless;  // allowed errors, as shares of the wrong dimensions
    } drawings[]{
        {"a flat", [](Sketch& s) { draw_flat(s, false); }, 0.05, 0},
        {"furniture over a plan", [](Sketch& s) { draw_flat(s, true); }, 0.07, 0},
        {"holes", draw_holes, 0, 0},
        {"a roof", [](Sketch& s) { draw_roof(s, false); }, 0, 0},
        {"a roof above the horizontal", [](Sketch& s) { draw_roof(s, true); }, 0.01, 0.07}};
    for (const auto& [name, draw, missed, needless] : drawings) {
        SCOPED_TRACE(name);
        Errors errors;
        for (unsigned seed = 1; seed <= 20; ++seed) {
            Sketch sketch(seed);
            draw(sketch);
            for (int step = 0; step < 10; ++step) sketch.try_step(change_something, errors);
        }
        EXPECT_GT(errors.wrong, 200u);
        EXPECT_LE(errors.missed, missed * errors.wrong);
        EXPECT_LE(errors.needless, needless * errors.wrong);
    }
}

}  // namespace
}  // namespace quv
