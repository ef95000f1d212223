#pragma once

#include <random>
#include <string>

#include "app/app.h"
#include "measure.h"

namespace quv::random_edits {

/// One random edit: a new drawing with a few random objects, a command that changes them, and the
/// complaints about the result. The same seed gives the same edit.
class RandomEdit {
  public:
    RandomEdit(App& app, std::uint64_t seed);

    // --- random choices ---
    double between(double low, double high);
    std::size_t below(std::size_t count) { return random_() % count; }
    P point();
    P somewhere_on(const Segments& segments);

    // --- objects ---
    Line line();
    Arc arc();
    Circle circle();
    Pline polyline(bool closed);
    /// Returns a random closed polyline with notches and spikes that never crosses itself.
    Pline outline();
    /// Returns a random outline with some corners chamfered, rounded or hollowed out. These cuts
    /// take 40, 10, 1 or 0.01 percent of the shorter of the two sides at the corner.
    Pline worked_outline();
    Geom open_path();
    Geom any_path();
    /// Returns a random curve: any path, or an ellipse or a spline.
    Geom any_curve();
    EntityIndex add(Geom geom);
    Segments segments(EntityIndex index) const;
    Segments others(EntityIndex but) const;
    std::size_t count() const { return app_.space().doc.entities.size(); }
    const Entity* entity(EntityIndex index) const { return app_.space().doc.entity(index); }

    // --- commands ---
    /// Runs a command with these inputs. Checks that Undo restores the drawing before the command,
    /// and Redo the one after it. Returns the first message after the last input.
    std::string run(std::string_view command, const std::vector<CommandInput>& inputs);
    /// Returns the segments of all objects that the last command has made out of an object: the
    /// object itself, if it still exists, and all new objects.
    std::vector<Segments> pieces_of(EntityIndex index) const;

    // --- checks ---
    /// Returns the tolerance for comparing two points. It is larger far from the origin, where
    /// rounding errors are larger.
    double tolerance() const { return tolerance_; }
    void expect(bool so, std::string_view what);
    void expect_on(const Segments& segments, const Segments& course, std::string_view what);
    void expect_equal(double found, double wanted, std::string_view what);
    const std::vector<std::string>& complaints() const { return complaints_; }
    std::string description() const;

  private:
    std::vector<std::string> picture() const;

    App& app_;
    std::mt19937_64 random_;
    P origin_;
    bool round_numbers_;
    double tolerance_;
    std::size_t before_ = 0;
    std::vector<std::string> drawn_, inputs_, complaints_;
};

}  // namespace quv::random_edits
