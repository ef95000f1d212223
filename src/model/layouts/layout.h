#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// Sheets of paper: new layouts and their viewports' scales.
namespace quv::layout {

/// Where a layout stands in a list.
std::optional<std::size_t> find(const std::vector<Layout>& layouts, LayoutNumber number);
/// Null without one.
const Layout* numbered(const std::vector<Layout>& layouts, LayoutNumber number);
/// "PLAN" finds "Plan"; null without one.
const Layout* find_layout(const std::vector<Layout>& layouts, std::string_view name);
/// Whether another layout than this one, or the tab of the model, has the name.
bool is_taken(const std::vector<Layout>& layouts, std::string_view name,
              std::optional<LayoutNumber> own = {});

/// A Letter sheet with one viewport on the model's extents and a title block that
/// names the drawing.
Layout new_layout(std::string_view name, const Document& drawing, const BBox& model_extents);
/// Gives a drawing without layouts "Layout1" and "Layout2", both still blank.
void default_layouts(Document& document);

/// Those that every list of scales offers, from 10:1 to 1:1000.
struct StandardScale {
    double value;
    std::string_view label;
};
extern const std::array<StandardScale, 14> standard_scales;
/// "1:50", "2:1", "1:2.5"
std::string scale_label(double scale);
/// Where a sheet has its viewport at first, above the title block.
BBox viewport_area(const Layout& layout);
/// The topmost one at a point of the sheet, its edges included.
std::optional<std::size_t> viewport_at(const Layout& layout, P point);
/// Fills the viewport with the model.
void fit_viewport(Viewport& viewport, const BBox& model_extents);
/// The box of all that a reference on a sheet shows.
using BoxOfReference = std::function<BBox(const Entity& reference)>;
/// Whether somebody has drawn on a sheet where the plan stands. Neither the frame of the sheet nor
/// an object in the title strip counts. A reference counts if it is inserted there, or if all that
/// it shows lies there: single points of an office's frame do, too.
bool is_drawn_on(const Layout& layout, const BoxOfReference& box_of);
/// Viewports that show the whole model show what has been drawn since, too; whether some didn't.
/// What is drawn on the sheet marks places of the model, so they keep their views for it. But one
/// that has never shown anything still has to, whatever is drawn over it.
bool fit_again(Layout& layout, const BBox& model_extents, bool drawn_on);

/// Which part of the model a viewport shows, and how large.
struct ViewportView {
    P center;
    double scale = 1;  // paper millimetres per drawing unit
    bool fit = false;
    bool fitted_to_nothing = false;
    friend bool operator==(const ViewportView&, const ViewportView&) = default;
};
ViewportView view_of(const Viewport& viewport);
/// What becomes of a view when all of the model grows: it shows the same.
ViewportView grown(const ViewportView& view, double growth);
/// Whether a change has left a viewport its view, or has only let that grow with the model.
bool keeps_view(const Viewport& before, const Viewport& after, double growth);
void set_view(Viewport& viewport, const ViewportView& view);

/// Numbers the objects that have no id, from `next` on; the next free id, above all of them.
std::uint64_t give_missing_ids(Layout& layout, std::uint64_t next);

}  // namespace quv::layout
