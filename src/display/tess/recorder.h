#pragma once

#include <bit>

#include "display/tess/block_table.h"
#include "display/tess/short_lines.h"

namespace quv::tess {

/// Keeps what is drawn of a block, to be replayed where references show it.
class Recorder : public DisplaySink {
  public:
    /// For what shall be replayed into `reader`.
    Recorder(BlockRecording& recording, double tolerance, const DisplaySink& reader)
        : recording_(recording), short_lines_(4 * tolerance) {
        room = room_in_blocks = reader.room_in_blocks;
        coarse = reader.coarse;
        whole_gradients = reader.whole_gradients;
    }
    /// Of an object that only covers others.
    bool only_masks = false;
    /// Whether short lines that look like others are left out: a block of hundreds of lines
    /// is often just a few pixels wide.
    bool thins_out = true;

    void line(P a, P b, ColorWord color) override {
        if (only_masks || (coarse && thins_out && !short_lines_.seen_apart(a, b))) return;
        note(BlockRecording::Kind::Lines, {a, b});
        recording_.colors.push_back(color);
    }
    void table_line(P a, P b, const TableAxes& table, ColorWord color) override {
        if (only_masks || (coarse && thins_out && !short_lines_.seen_apart(a, b))) return;
        note(BlockRecording::Kind::TableLines, {a, b, table.middle, table.along});
        recording_.colors.push_back(color);
    }
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override {
        if (only_masks) return;
        note(BlockRecording::Kind::Markers, {at, from, to});
        recording_.pixel = pixel;
        recording_.colors.push_back(color);
    }
    void mask_triangle(P a, P b, P c) override { note(BlockRecording::Kind::Masks, {a, b, c}); }
    void triangle(P a, P b, P c, ColorWord color) override {
        if (only_masks) return;
        note(BlockRecording::Kind::Triangles, {a, b, c});
        recording_.colors.push_back(color);
    }
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override {
        if (only_masks) return;
        note(BlockRecording::Kind::Shaded, {corners[0], corners[1], corners[2]});
        recording_.colors.insert(recording_.colors.end(), std::begin(colors), std::end(colors));
    }
    void mixed_triangle(const P (&corners)[3], const float (&shares)[3], ColorWord other) override {
        if (only_masks) return;
        note(BlockRecording::Kind::Mixed, {corners[0], corners[1], corners[2]});
        for (const float share : shares) {
            recording_.colors.push_back(std::bit_cast<ColorWord>(share));
        }
        recording_.colors.push_back(other);
    }
    void gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) override {
        if (only_masks) return;
        note(BlockRecording::Kind::Gradients, {corners[0], corners[1], corners[2]});
        std::vector<hatch::GradientField>& all = recording_.gradients;
        if (all.empty() || all.back() != gradient) all.push_back(gradient);
        recording_.colors.push_back(static_cast<ColorWord>(all.size() - 1));
    }
    void set_line_style(const LineStyle& style) override { style_ = style; }

  private:
    void note(BlockRecording::Kind kind, std::initializer_list<P> points) {
        auto& runs = recording_.runs;
        if (runs.empty() || runs.back().kind != kind || runs.back().style != style_) {
            runs.push_back({style_, kind, 0});
        }
        ++runs.back().count;
        ++recording_.count;
        recording_.points.insert(recording_.points.end(), points);
    }

    BlockRecording& recording_;
    ShortLines short_lines_;
    LineStyle style_;
};

}  // namespace quv::tess
