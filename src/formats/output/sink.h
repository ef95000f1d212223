#pragma once

#include <array>
#include <map>

#include "display/tess/tess.h"
#include "formats/output/page.h"

namespace quv::output {

/// What objects of one draw order show, as it lies on paper: areas lowest, wide and dashed lines
/// under thin ones, texts on top.
struct PlotLayers {
    enum Layer : std::uint8_t { Areas, Wide, Thin, Texts };
    std::array<std::vector<PlotItem>, 4> items;
    std::vector<P> points;
};

/// Puts what entities show where it lies on paper.
class PlotSink : public DisplaySink {
  public:
    struct Paper {
        BBox frame;  // lines are cut off outside: viewers and painters lose those that are longer
        BBox shown;  // pieces of lines and areas are left out that lie wholly beyond
    };
    PlotSink(PlotLayers& layers, const Affine& to_paper, const Paper& paper,
             const PlotOptions& options);

    void line(P a, P b, ColorWord color) override;
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override;
    void mask_triangle(P a, P b, P c) override;
    void triangle(P a, P b, P c, ColorWord color) override;
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override;
    void gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) override;
    void set_line_style(const LineStyle& style) override;
    void end_object() override;
    void set_depth(std::uint32_t depth) override;
    void text(const TextLabel& label);
    /// After each object of the drawing.
    void finish_object();

  private:
    /// The colour on white paper. Colour 7 is white only on a dark screen.
    ColorWord on_paper(ColorWord color, bool adaptive) const;
    void line_on_paper(P a, P b, ColorWord color);
    bool may_show(P a, P b, ColorWord color) const;
    void add_fill(const std::array<P, 3>& corners, ColorWord color);
    void add_triangle(P a, P b, P c, ColorWord color);
    void flush_gradient();
    std::vector<PlotItem>& items(PlotLayers::Layer layer);

    PlotLayers& layers_;
    Affine to_paper_;
    Paper paper_;
    PlotOptions options_;
    LineStyle style_;
    double width_ = 0;
    bool same_object_ = false;
    /// The line that is being drawn.
    struct Way {
        std::vector<PlotItem>* items = nullptr;
        PlotStroke next;  // what goes on from here, as a stroke of its own
        P end;
        std::size_t points = 0;  // in the layers so far
        bool drawn = false;      // up to here
    } way_;
    // Not yet in the layers.
    std::optional<hatch::GradientField> gradient_;
    std::vector<P> gradient_corners_;
    /// What lies deeper than 0 in the object, the deepest first: all of that belongs below its
    /// areas.
    std::map<std::pair<std::uint32_t, PlotLayers::Layer>, std::vector<PlotItem>> deeper_;
    std::size_t first_area_ = 0;  // of the object
};

}  // namespace quv::output
