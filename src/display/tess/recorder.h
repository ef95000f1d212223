#pragma once

#include <bit>
#include <cmath>
#include <unordered_set>

#include "display/tess/block_table.h"

namespace quv::tess {

/// Keeps what is drawn of a block, to be replayed where references show it.
class Recorder : public DisplaySink {
  public:
    /// For what shall be replayed into `reader`.
    Recorder(BlockRecording& recording, double tolerance, const DisplaySink& reader)
        : recording_(recording), cell_(4 * tolerance) {
        room = room_in_blocks = reader.room_in_blocks;
        coarse = reader.coarse;
    }
    /// Of an object that only covers others.
    bool only_masks = false;
    /// Whether short lines that look like others are left out.
    bool thins_out = true;

    void line(P a, P b, ColorWord color) override {
        if (only_masks || (coarse && thins_out && !seen_apart(a, b))) return;
        note(BlockRecording::Kind::Lines, {a, b});
        recording_.colors.push_back(color);
    }
    void table_line(P a, P b, const TableAxes& table, ColorWord color) override {
        if (only_masks || (coarse && thins_out && !seen_apart(a, b))) return;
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
    void set_line_style(const LineStyle& style) override { style_ = style; }

  private:
    /// A block of hundreds of lines is often just a few pixels wide. Of short
    /// lines that begin in one half of a pixel and end in one, the first will do.
    bool seen_apart(P a, P b) {
        const auto cell = [this](P p) {
            return P{std::floor(p.x / cell_), std::floor(p.y / cell_)};
        };
        const P from = cell(a), way = cell(b) - from;
        if (!(std::abs(way.x) + std::abs(way.y) < 8)) return true;
        return short_lines_.insert({from, way}).second;
    }
    void note(BlockRecording::Kind kind, std::initializer_list<P> points) {
        auto& runs = recording_.runs;
        if (runs.empty() || runs.back().kind != kind || runs.back().style != style_) {
            runs.push_back({style_, kind, 0});
        }
        ++runs.back().count;
        ++recording_.count;
        recording_.points.insert(recording_.points.end(), points);
    }

    struct Place {
        P from, way;
        friend bool operator==(const Place&, const Place&) = default;
    };
    struct Hash {
        std::size_t operator()(const Place& p) const {
            std::size_t hash = 0;
            for (const double d : {p.from.x, p.from.y, p.way.x, p.way.y}) {
                hash = (hash ^ std::hash<double>()(d)) * 0x9E3779B97F4A7C15u;
                hash ^= hash >> 32;
            }
            return hash;
        }
    };
    BlockRecording& recording_;
    double cell_;
    std::unordered_set<Place, Hash> short_lines_;
    LineStyle style_;
};

}  // namespace quv::tess
