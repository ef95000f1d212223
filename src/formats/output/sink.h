#pragma once

#include <array>

#include "formats/output/page.h"

namespace quv::output {

/// Puts what entities show into a group of a page.
class PlotSink : public DisplaySink {
  public:
    /// What lies outside `frame` on paper is cut off: viewers and painters lose
    /// lines that end kilometres away.
    PlotSink(PlotGroup& group, const Affine& to_paper, const BBox& frame,
             const PlotOptions& options);

    void line(P a, P b, ColorWord color) override;
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override;
    void mask_triangle(P a, P b, P c) override;
    void triangle(P a, P b, P c, ColorWord color) override;
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override;
    void gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) override;
    void set_line_style(const LineStyle& style) override;
    void end_object() override;

    /// The colour on white paper. Colour 7 is white only on a dark screen.
    ColorWord on_paper(ColorWord color, bool adaptive) const;

  private:
    void line_on_paper(P a, P b, ColorWord color);
    void add_fill(const std::array<P, 3>& corners, ColorWord color);
    void add_triangle(P a, P b, P c, ColorWord color);
    void flush_gradient();

    PlotGroup& group_;
    Affine to_paper_;
    BBox frame_;
    PlotOptions options_;
    LineStyle style_;
    double width_ = 0;
    bool same_object_ = false;
    // Not yet in the group.
    std::optional<hatch::GradientField> gradient_;
    std::vector<P> gradient_corners_;
};

}  // namespace quv::output
