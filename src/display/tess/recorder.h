#pragma once

#include <bit>

#include "display/tess/block_table.h"
#include "display/tess/short_lines.h"

namespace quv::tess {

/// Records what is drawn of a block, so that it can be replayed where references show the block.
class Recorder : public DisplaySink {
  public:
    /// `reader` is the sink into which the recording will be replayed.
    Recorder(BlockRecording& recording, double tolerance, const DisplaySink& reader)
        : recording_(recording), short_lines_(4 * tolerance) {
        room = room_in_blocks = reader.room_in_blocks;
        coarse = reader.coarse;
        whole_gradients = reader.whole_gradients;
    }
    /// The depth of the object that is being recorded, which says how early it is painted
    /// (depths.h).
    Depth object;
    /// Whether to leave out short lines that can't be told apart from earlier ones on the screen.
    /// This saves much work: a block with hundreds of lines is often just a few pixels wide.
    bool thins_out = true;

    void line(P a, P b, ColorWord color) override {
        if (looks_like_others(a, b)) return;
        note(BlockRecording::Kind::Lines, {a, b});
        recording_.colors.push_back(color);
    }
    void hatch_line(P a, P b, bool unbroken, ColorWord color) override {
        if (looks_like_others(a, b)) return;
        note(kind_of_hatch_line(unbroken), {a, b});
        recording_.colors.push_back(color);
    }
    /// Records strokes of a hatch pattern. Doesn't look for strokes that coincide with earlier
    /// ones, since a pattern hardly ever has any.
    void hatch_lines(std::span<const HatchLines> lists, ColorWord color) override {
        for (const HatchLines& list : lists) {
            const BlockRecording::Kind kind = kind_of_hatch_line(list.unbroken);
            for (const auto& [a, b] : list.lines) note(kind, {a, b});
            recording_.colors.insert(recording_.colors.end(), list.lines.size(), color);
        }
    }
    void table_line(P a, P b, const TableAxes& table, ColorWord color) override {
        if (looks_like_others(a, b)) return;
        note(BlockRecording::Kind::TableLines, {a, b, table.middle, table.along});
        recording_.colors.push_back(color);
    }
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override {
        note(BlockRecording::Kind::Markers, {at, from, to});
        recording_.pixel = pixel;
        recording_.colors.push_back(color);
    }
    void mask_triangle(P a, P b, P c) override { note(BlockRecording::Kind::Masks, {a, b, c}); }
    void triangle(P a, P b, P c, ColorWord color) override {
        note_area(BlockRecording::Kind::Triangles, {a, b, c}, color);
        recording_.colors.push_back(color);
    }
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override {
        note_area(BlockRecording::Kind::Shaded, corners, colors[0]);
        recording_.colors.insert(recording_.colors.end(), std::begin(colors), std::end(colors));
    }
    void mixed_triangle(const P (&corners)[3], const float (&shares)[3], ColorWord other) override {
        note_area(BlockRecording::Kind::Mixed, corners, other);
        for (const float share : shares) {
            recording_.colors.push_back(std::bit_cast<ColorWord>(share));
        }
        recording_.colors.push_back(other);
    }
    void gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) override {
        note_area(BlockRecording::Kind::Gradients, corners);
        std::vector<hatch::GradientField>& all = recording_.gradients;
        if (all.empty() || all.back() != gradient) all.push_back(gradient);
        recording_.colors.push_back(static_cast<ColorWord>(all.size() - 1));
    }
    void set_line_style(const LineStyle& style) override { style_ = style; }
    void begin_object() override { begins_object_ = true; }

  private:
    static BlockRecording::Kind kind_of_hatch_line(bool unbroken) {
        return unbroken ? BlockRecording::Kind::HatchLines : BlockRecording::Kind::HatchDashes;
    }
    /// Whether to leave out a line because it coincides with an earlier line of the same depth. The
    /// depth says how early a line is painted. Lines of different depths aren't compared: an area
    /// may lie between them and hide the lower one.
    bool looks_like_others(P a, P b) {
        return coarse && thins_out && !short_lines_.seen_apart(a, b, depth_of(false));
    }
    /// Returns the depth of the next line or triangle, which says how early it is painted
    /// (depths.h). If it comes from a nested block, its depth in that block is added.
    std::uint32_t depth_of(bool is_area) const {
        return is_area || depth() > 0 ? object.areas + depth() : object.lines;
    }
    void note_area(BlockRecording::Kind kind, const P (&corners)[3], ColorWord color = 0) {
        note(kind, corners, alpha_of(color) < 255 && std::exchange(begins_object_, false));
    }
    template <std::size_t count>
    void note(BlockRecording::Kind kind, const P (&points)[count], bool begins_object = false) {
        auto& runs = recording_.runs;
        const bool is_area = kind >= BlockRecording::Kind::Triangles;
        const BlockRecording::Run run{style_, kind, depth_of(is_area), begins_object};
        if (runs.empty() || !runs.back().takes(run)) runs.push_back(run);
        ++runs.back().count;
        ++recording_.count;
        recording_.points.insert(recording_.points.end(), std::begin(points), std::end(points));
    }

    BlockRecording& recording_;
    bool begins_object_ = false;
    ShortLines short_lines_;
    LineStyle style_;
};

}  // namespace quv::tess
