#pragma once

#include "display/sink.h"
#include "display/tess/tess.h"
#include "model/geom_kinds.h"

// Curves as chords.
namespace quv::tess {

/// However small an arc is: people zoom in, and whole circles need them.
inline constexpr unsigned usual_chords = 4;
/// How many equal chords keep within the tolerance of an arc.
unsigned chord_count(double sweep, double r, double tolerance, unsigned least = usual_chords);

/// For chords that stay while people zoom: a fifth of a pixel if the box filled a screen of
/// 10,000 pixels.
double tolerance_for(const BBox& box);

/// Calls `emit` for the ends of the chords, count + 1 points. The last one is
/// computed from the end angle, so that neighbouring pieces meet exactly.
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

/// Hands the lines between the points that it is given to a sink.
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
/// A half width above 0 makes it an area (wide_polyline.h).
void draw_polyline(DisplaySink& sink, const Pline& pline, double half_width, double tolerance,
                   ColorWord color);
void draw_donut(DisplaySink& sink, const Donut& donut, double tolerance, ColorWord color);

std::vector<P> ellipse_chords(const Ellipse& ellipse, double tolerance);
/// With places, as fine only there.
std::vector<P> spline_chords(const Spline& spline, double tolerance,
                             std::span<const BBox> places = {});
/// The centreline of a polyline, its bulges flattened; a closed one ends where
/// it starts.
std::vector<P> polyline_chords(const Pline& pline, double tolerance,
                               unsigned arc_chords = usual_chords);
/// Whether an area may end at objects of a kind.
bool may_bound(GeomKind kind);
/// `bounding_outlines` with as few chords as the tolerance allows.
std::vector<Chords> sparse_outlines(const Entity& entity, const StyleContext& styles,
                                    double tolerance, const BBox& rectangle);

/// From the property "constantWidth": 0 for a thin polyline.
double half_width(const Props& props);

}  // namespace quv::tess
