#pragma once

#include <array>
#include <map>

#include "display/tess/tess.h"
#include "formats/output/page.h"

namespace quv::output {

/// The plot items of all objects that have the same draw order. The items are sorted into passes,
/// which are painted in this order: areas, wide and dashed lines, thin lines, texts.
struct PaintPasses {
    enum Pass : std::uint8_t { Areas, Wide, Thin, Texts };
    std::array<std::vector<PlotItem>, 4> items;
    std::vector<P> points;
};

/// Receives lines, areas and texts from the tessellation of objects, and converts them to plot
/// items.
class PlotSink : public DisplaySink {
  public:
    struct Paper {
        // Lines are cut off at this box, because PDF viewers and graphics libraries fail to show
        // extremely long lines.
        BBox frame;
        // Items that lie wholly outside of this box are left out.
        BBox shown;
    };
    PlotSink(PaintPasses& passes, const Affine& to_paper, const Paper& paper,
             const PlotOptions& options);

    void line(P a, P b, ColorWord color) override;
    void marker_line(P at, P from, P to, double pixel, ColorWord color) override;
    void mask_triangle(P a, P b, P c) override;
    void triangle(P a, P b, P c, ColorWord color) override;
    void shaded_triangle(const P (&corners)[3], const ColorWord (&colors)[3]) override;
    void gradient_triangle(const P (&corners)[3], const hatch::GradientField& gradient) override;
    void set_line_style(const LineStyle& style) override;
    void begin_object() override;
    void set_depth(std::uint32_t depth) override;
    void text(const TextLabel& label);
    /// Completes the plot items of an object. To be called after each object of the drawing.
    void finish_object();

  private:
    /// Returns a colour as it prints on white paper. Colour 7, which is white on a dark screen,
    /// becomes black.
    ColorWord on_paper(ColorWord color, bool adaptive) const;
    void line_on_paper(P a, P b, ColorWord color);
    bool may_show(P a, P b, ColorWord color) const;
    void add_fill(const std::array<P, 3>& corners, ColorWord color);
    void add_triangle(P a, P b, P c, ColorWord color);
    void flush_gradient();
    std::vector<PlotItem>& items(PaintPasses::Pass pass);

    PaintPasses& passes_;
    Affine to_paper_;
    Paper paper_;
    PlotOptions options_;
    LineStyle style_;
    double width_ = 0;
    bool same_object_ = false;
    /// The line that is being drawn. It arrives in pieces. If the next piece begins at the end of
    /// this line and looks the same, it becomes part of the same stroke. Pieces outside of the
    /// paper are left out.
    struct CurrentLine {
        std::vector<PlotItem>* items = nullptr;
        /// The colour, the width and the dashes of the line. A copy is added to `items` when a new
        /// stroke has to begin.
        PlotStroke next;
        P end;
        /// The size of `passes_.points` after the previous piece of the line. If it has changed
        /// since, other plot items were added, and the next piece begins a new stroke.
        std::size_t points = 0;
        bool drawn = false;      // whether the previous piece of the line was on the paper
    } current_line_;
    // An area with a gradient arrives as triangles. `gradient_` is the gradient of the current
    // area, and `gradient_corners_` has the corners of its triangles. `flush_gradient` adds the
    // area to the plot items.
    std::optional<hatch::GradientField> gradient_;
    std::vector<P> gradient_corners_;
    /// Plot items of the current block reference that lie below a wipeout or another area of the
    /// same block. They are painted before the other items of the reference, in the order of this
    /// map.
    std::map<std::pair<std::uint32_t, PaintPasses::Pass>, std::vector<PlotItem>> deeper_;
    std::size_t first_area_ = 0;  // index of the current object's first area among all areas
};

}  // namespace quv::output
