#include <algorithm>

#include "commands/conversations.h"
#include "commands/draw/preview.h"
#include "model/geometry/geom.h"

namespace quv::commands {
namespace {

/// Places along a curve through the picks: how far each lies from the first.
std::vector<double> chord_lengths(const std::vector<P>& picks) {
    std::vector<double> at(picks.size());
    for (std::size_t i = 1; i < picks.size(); ++i) {
        at[i] = at[i - 1] + distance(picks[i - 1], picks[i]);
    }
    return at;
}

/// The velocities with which a curve passes the picks so that it bends evenly:
/// its second derivative is continuous, and 0 at open ends. Each depends on its
/// neighbours with at most half their weight, so sweeps settle to full precision.
std::vector<P> velocities(const std::vector<P>& picks, const std::vector<double>& at, bool closed) {
    const std::size_t last = picks.size() - 1;
    std::vector<P> v(picks.size());
    const auto slope = [&](std::size_t i) {
        return (picks[i + 1] - picks[i]) * (1 / (at[i + 1] - at[i]));
    };
    const auto between = [&](std::size_t before, std::size_t after, P v_before, P v_after) {
        const double h0 = at[before + 1] - at[before], h1 = at[after + 1] - at[after];
        const P wanted = (slope(before) * h1 + slope(after) * h0) * 3;
        return (wanted - v_before * h1 - v_after * h0) * (1 / (2 * (h0 + h1)));
    };
    for (int sweep = 0; sweep < 60; ++sweep) {
        for (std::size_t i = 1; i < last; ++i) v[i] = between(i - 1, i, v[i - 1], v[i + 1]);
        if (closed) {
            v[0] = v[last] = between(last - 1, 0, v[last - 1], v[1]);
        } else {
            v[0] = (slope(0) * 3 - v[1]) * 0.5;
            v[last] = (slope(last - 1) * 3 - v[last - 1]) * 0.5;
        }
    }
    return v;
}

/// A cubic spline that passes through every pick, as control points and knots.
Spline spline_through(std::vector<P> picks, bool closed) {
    if (closed) picks.push_back(picks.front());
    const std::vector<double> at = chord_lengths(picks);
    const std::vector<P> v = velocities(picks, at, closed);
    const std::size_t last = picks.size() - 1;

    std::vector<P> control{picks.front()};
    for (std::size_t i = 0; i <= last; ++i) {
        const double back = i > 0 ? at[i - 1] - at[i] : 0;
        const double ahead = i < last ? at[i + 1] - at[i] : 0;
        P point = picks[i] + v[i] * ((back + ahead) / 3);
        if (i > 0 && i < last) {
            const P slope = (picks[i + 1] - picks[i]) * (1 / ahead);
            const P bend = (slope * 6 - v[i] * 4 - v[i + 1] * 2) * (1 / ahead);
            point = point + bend * (back * ahead / 6);
        }
        control.push_back(point);
    }
    control.push_back(picks.back());

    std::vector<double> knots(3, 0.0);
    for (double place : at) knots.push_back(place / at.back());
    knots.insert(knots.end(), 3, 1.0);
    return {.pts = control, .degree = 3, .knots = knots};
}

}  // namespace

Conversation spline(CommandStart) {
    std::vector<P> picks;
    for (;;) {
        Prompt next = ask::point("Specify first point:").or_enter();
        if (!picks.empty()) {
            next = ask::point("Specify next point or", {"Undo"})
                       .from(picks.back())
                       .above(1e-12, "Points must be distinct.")
                       .or_enter();
            next.preview = [&](P cursor) -> std::vector<Geom> {
                std::vector<P> all = picks;
                // After a click the pointer still stands on the last point.
                if (distance(picks.back(), cursor) >= 1e-9) all.push_back(cursor);
                if (all.size() < 2) return {};
                return shown(spline_through(std::move(all), false));
            };
        }
        if (picks.size() > 2) next.options = {"Close", "Undo"};
        next.goal = Goal::Curve;
        next.escape_is_enter = next.enter_makes = true;
        Answer a = co_await next;
        if (a.is_point()) {
            picks.push_back(a.point());
        } else if (a.chose("Undo")) {
            picks.pop_back();
        } else {
            const bool came_back =
                picks.size() > 2 && geom::is_one_place(picks.front(), picks.back());
            if (a.chose("Close") && came_back) picks.pop_back();
            if (picks.size() > 1) a.edit().add_new_entity(spline_through(picks, a.chose("Close")));
            co_return;
        }
    }
}

}  // namespace quv::commands
