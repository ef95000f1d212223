#pragma once

#include <bit>

#include "display/tess/block_table.h"
#include "display/tess/short_lines.h"

namespace quv::tess {

/// Keeps what is drawn of a block, to be replayed where references show it.
class Recorder : public DisplaySink {
  public:
    explicit Recorder(BlockRecording& recording) : recording_(recording), short_lines_(1) {}
    /// For what shall be replayed into `reader`.
    Recorder(BlockRecording& recording, double tolerance, const DisplaySink& reader)
        : recording_(recording), short_lines_(4 * tolerance) {
        room = room_in_blocks = reader.room_in_blocks;
        coarse = reader.coarse;
        whole_gradients = reader.whole_gradients;
        only_areas = reader.only_areas;
        patterns.show_strokes = !only_areas;
    }
    /// For what only covers others.
    void take_only_masks() {
        only_areas = only_masks_ = true;
        patterns.show_strokes = false;
    }
    /// Of the object that is drawn now.
    BlockFacts::Height height;
    /// Whether short lines that look like others are left out: a block of hundreds of lines
    /// is often just a few pixels wide.
    bool thins_out = true;

    void line(P a, P b, ColorWord color) override {
        if (only_areas || looks_like_others(a, b)) return;
        note(BlockRecording::Kind::Lines, {a, b});
        recording_.colors.push_back(color);
    }
    void hatch_line(P a, P b, bool unbroken, ColorWord color) override {
        if (only_areas || looks_like_others(a, b)) return;
        note(kind_of_hatch_line(unbroken), {a, b});
        recording_.colors.push_back(color);
    }
    /// Those of a pattern hardly lie on each other.
    void hatch_lines(std::span<const HatchLines> lists, ColorWord color) override {
        if (only_areas) return;
        for (const HatchLines& list : lists) {
            const BlockRecording::Kind kind = kind_of_hatch_line(list.unbroken);
            for (const auto& [a, b] : list.lines) note(kind, {a, b});
            recording_.colors.insert(recording_.colors.end(), list.lines.size(), color);
        }
    }
    void table_line(P a, P b, const TableAxes& table, ColorWord color) override {
        if (only_areas || looks_like_others(a, b)) return;
        note(BlockRecording::Kind::TableLines, {a, b, table.middle, table.along});
        recording_.colors.push_back(color);
    }
    void letter_triangle(P a, P b, P c, const TableAxes& axes, ColorWord color) override {
        if (only_areas) return;
        note(BlockRecording::Kind::Letters, {a, b, c, axes.middle, axes.along});
        recording_.colors.push_back(color);
    }
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override {
        if (only_areas) return;
        note(BlockRecording::Kind::Markers, {at, from, to});
        recording_.pixel = pixel;
        recording_.colors.push_back(color);
    }
    void mask_triangle(P a, P b, P c) override {
        note(BlockRecording::Kind::Masks, {a, b, c}, true);
    }
    void triangle(P a, P b, P c, ColorWord color) override {
        if (!note_area(BlockRecording::Kind::Triangles, {a, b, c}, color)) return;
        recording_.colors.push_back(color);
    }
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override {
        if (!note_area(BlockRecording::Kind::Shaded, corners, colors[0])) return;
        recording_.colors.insert(recording_.colors.end(), std::begin(colors), std::end(colors));
    }
    void mixed_triangle(const P (&corners)[3], const float (&shares)[3], ColorWord other) override {
        if (!note_area(BlockRecording::Kind::Mixed, corners, other)) return;
        for (const float share : shares) {
            recording_.colors.push_back(std::bit_cast<ColorWord>(share));
        }
        recording_.colors.push_back(other);
    }
    void gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) override {
        if (!note_area(BlockRecording::Kind::Gradients, corners)) return;
        std::vector<hatch::GradientField>& all = recording_.gradients;
        if (all.empty() || all.back() != gradient) all.push_back(gradient);
        recording_.colors.push_back(static_cast<ColorWord>(all.size() - 1));
    }
    void set_line_style(const LineStyle& style) override { style_ = style; }
    void end_object() override { begins_object_ = true; }

  private:
    static BlockRecording::Kind kind_of_hatch_line(bool unbroken) {
        return unbroken ? BlockRecording::Kind::HatchLines : BlockRecording::Kind::HatchDashes;
    }
    /// What a fill hides of a block is taken out later, so only lines of one height count.
    bool looks_like_others(P a, P b) {
        return coarse && thins_out && !short_lines_.seen_apart(a, b, height.height);
    }
    /// Whether it matters; then its colours are to follow.
    bool note_area(BlockRecording::Kind kind, const P (&corners)[3], ColorWord color = 0) {
        const bool hides = height.hides == BlockFacts::Height::Hides::WithAllAreas;
        if (only_masks_ && !hides) return false;
        const bool begins = alpha_of(color) < 255 && std::exchange(begins_object_, false);
        note(kind, corners, hides, begins);
        return true;
    }
    template <std::size_t count>
    void note(BlockRecording::Kind kind, const P (&points)[count], bool hides = false,
              bool begins_object = false) {
        auto& runs = recording_.runs;
        const BlockRecording::Run run{style_, kind, height.height, hides, begins_object};
        if (runs.empty() || !runs.back().takes(run)) runs.push_back(run);
        ++runs.back().count;
        ++recording_.count;
        recording_.points.insert(recording_.points.end(), std::begin(points), std::end(points));
    }

    BlockRecording& recording_;
    bool only_masks_ = false;
    bool begins_object_ = false;
    ShortLines short_lines_;
    LineStyle style_;
};

}  // namespace quv::tess
