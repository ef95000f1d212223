#pragma once

#include "display/sink.h"
#include "display/tess/tess.h"
#include "model/geom_kinds.h"

// Divides curves into chords, and draws them.
namespace quv::tess {

/// The least number of chords for an arc. Even a tiny circle needs a few, since the user may zoom
/// in.
inline constexpr unsigned least_chords = 4;
/// Returns the number of equal chords into which an arc is divided. No chord is farther away from
/// the arc than the tolerance. The result is at least `least`.
unsigned chord_count(double sweep, double r, double tolerance, unsigned least = least_chords);

/// Returns a tolerance for curves that doesn't depend on the zoom: 1/50,000 of the longer side of
/// their bounding box.
double tolerance_for(const BBox& box);

/// Divides an arc into `count` chords, and calls `emit` for each of their count + 1 ends. The last
/// end is calculated from the end angle, not from the point before. So it is exactly the same point
/// as the beginning of an arc that follows.
template <class Emit>
void arc_points(P c, double r, double start, double sweep, unsigned count, Emit&& emit) {
    P ray = at_angle(start) * r;
    const P turn = at_angle(sweep / count);
    emit(c + ray);
    for (unsigned i = 1; i < count; ++i) {
        ray = {ray.x * turn.x - ray.y * turn.y, ray.x * turn.y + ray.y * turn.x};
        emit(c + ray);
    }
    emit(c + at_angle(start + sweep) * r);
}

/// Draws a chain of lines. Each call adds a point, and draws the line from the last point to it.
class LineChain {
  public:
    LineChain(DisplaySink& sink, ColorWord color) : sink_(sink), color_(color) {}
    void operator()(P p) {
        if (started_) sink_.line(last_, p, color_);
        last_ = p;
        started_ = true;
    }

  private:
    DisplaySink& sink_;
    ColorWord color_;
    P last_;
    bool started_ = false;
};

void draw_arc(DisplaySink& sink, P c, double r, double start, double sweep, double tolerance,
              ColorWord color);
/// Draws a polyline. If the half width is above 0, fills it as an area (wide_polyline.h).
void draw_polyline(DisplaySink& sink, const Pline& pline, double half_width, double tolerance,
                   ColorWord color);
void draw_donut(DisplaySink& sink, const Donut& donut, double tolerance, ColorWord color);

std::vector<P> ellipse_chords(const Ellipse& ellipse, double tolerance);
/// Returns a spline as a chain of chords. If `places` are given, the chords are fine only inside
/// these boxes.
std::vector<P> spline_chords(const Spline& spline, double tolerance,
                             std::span<const BBox> places = {});
/// Returns the centre line of a polyline, with chords in place of arcs. If it is closed, the last
/// point is the first one again.
std::vector<P> polyline_chords(const Pline& pline, double tolerance,
                               unsigned arc_chords = least_chords);
/// Whether objects of this kind can bound an area to be hatched.
bool may_bound(GeomKind kind);
/// Returns the same outlines as `bounding_outlines`, but with as few chords as the tolerance
/// allows.
std::vector<Chords> sparse_outlines(const Entity& entity, const StyleContext& styles,
                                    double tolerance, const BBox& rectangle);

/// Returns half the width of a polyline, from its property "constantWidth"; 0 for a thin polyline.
double half_width(const Props& props);

}  // namespace quv::tess
