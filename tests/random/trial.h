#pragma once

#include <random>
#include <string>

#include "app/app.h"
#include "measure.h"

namespace quv::random_edits {

/// One drawing of a few random objects, and what a command makes of it.
class Trial {
  public:
    Trial(App& app, std::uint64_t seed);

    // --- chance ---
    double between(double low, double high);
    std::size_t below(std::size_t count) { return random_() % count; }
    P point();
    P somewhere_on(const Strokes& strokes);

    // --- objects ---
    Line line();
    Arc arc();
    Circle circle();
    Pline polyline(bool closed);
    /// Closed, with notches and spikes, but never meeting itself.
    Pline outline();
    /// The same with some corners cut off, rounded or hollowed out, widely or hardly to be seen.
    Pline worked_outline();
    Geom open_path();
    Geom any_path();
    /// Ellipses and splines, too.
    Geom any_curve();
    EntityIndex add(Geom geom);
    Strokes strokes(EntityIndex index) const;
    Strokes others(EntityIndex but) const;
    std::size_t count() const { return app_.space().doc.entities.size(); }
    const Entity* entity(EntityIndex index) const { return app_.space().doc.entity(index); }

    // --- commands ---
    /// Runs a command and sees to it that Undo and Redo bring back both states.
    /// Returns what the program said last.
    std::string run(std::string_view command, const std::vector<CommandInput>& inputs);
    /// What stands in place of an object after the last command.
    std::vector<Strokes> pieces_of(EntityIndex index) const;

    // --- judgement ---
    /// What counts as the same place here.
    double near() const { return near_; }
    void expect(bool so, std::string_view what);
    void expect_on(const Strokes& strokes, const Strokes& course, std::string_view what);
    void expect_equal(double found, double wanted, std::string_view what);
    const std::vector<std::string>& complaints() const { return complaints_; }
    std::string description() const;

  private:
    std::vector<std::string> picture() const;

    App& app_;
    std::mt19937_64 random_;
    P origin_;
    bool round_numbers_;
    double near_;
    std::size_t before_ = 0;
    std::vector<std::string> drawn_, inputs_, complaints_;
};

}  // namespace quv::random_edits
