#pragma once

#include "display/scene/vertex.h"
#include "display/scene/vertex_buffer.h"

namespace quv {

/// Turns what tessellation hands out into vertex lists: thin continuous lines,
/// fills, and lines whose width or dashes the shader makes.
class SceneSink : public DisplaySink {
  public:
    struct Lists {
        VertexBuffer<PlainVertex> lines;  // two for a piece
        VertexBuffer<PlainVertex> fills;  // three for a triangle
        VertexBuffer<StyledLine> styled;
        VertexBuffer<MarkerLine> markers;
        void clear();
        std::size_t bytes() const;  // that they hold
    };
    /// Adds to the lists. Lines longer than `longest` are cut where they pass the
    /// origin, since a GPU draws very long lines badly.
    SceneSink(Lists& lists, P origin, double longest)
        : lists_(lists), origin_(origin), longest_(longest) {}

    void line(P a, P b, ColorWord color) override;
    void hatch_line(P a, P b, bool unbroken, ColorWord color) override;
    void hatch_lines(std::span<const HatchLines> lists, ColorWord color) override;
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override;
    void mask_triangle(P a, P b, P c) override;
    void triangle(P a, P b, P c, ColorWord color) override;
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override;
    void set_line_style(const LineStyle& style) override {
        style_ = style;
        has_pen_ = false;
    }

  private:
    void long_line(P a, P b, double length, ColorWord color);
    void piece(P a, P b, ColorWord color);
    void styled_piece(P a, P b, ColorWord color);
    PlainVertex vertex(P p, ColorWord color, std::uint32_t look) const;

    Lists& lists_;
    P origin_;
    double longest_;
    LineStyle style_;
    // The dash pattern runs on as long as each piece starts where the last ended.
    bool has_pen_ = false;
    P pen_;
    double drawn_ = 0;
};

}  // namespace quv
