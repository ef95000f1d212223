#pragma once

#include "display/scene/vertex.h"
#include "display/scene/vertex_buffer.h"

namespace quv {

/// Writes what tessellation draws into vertex lists for the GPU: thin continuous lines, triangles,
/// markers, and lines whose width or dashes the shader calculates.
class SceneSink : public DisplaySink {
  public:
    struct Lists {
        VertexBuffer<PlainVertex> lines;  // two vertices for each line
        VertexBuffer<PlainVertex> fills;  // three vertices for each triangle
        VertexBuffer<StyledLine> styled;
        VertexBuffer<MarkerLine> markers;
        void clear();
        std::size_t bytes() const;  // memory that the lists take
    };
    /// Creates a sink that appends the drawn lines and triangles to `lists`. Cuts lines longer than
    /// `longest` into pieces, because GPUs draw very long lines imprecisely.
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
    // For dashes that run on from one line to the next. If a line begins at `pen_`, where the last
    // line ended, its dashes continue those of the last line. `drawn_` is the total length of the
    // lines that are connected in this way.
    bool has_pen_ = false;
    P pen_;
    double drawn_ = 0;
};

}  // namespace quv
