#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// Finds and makes layouts, and sets the views of their viewports.
namespace quv::layout {

/// Returns the position of a layout in a list; nothing if it isn't there.
std::optional<std::size_t> find(const std::vector<Layout>& layouts, LayoutNumber number);
/// Returns the layout with this number; null if there is none.
const Layout* find_by_number(const std::vector<Layout>& layouts, LayoutNumber number);
/// Returns the layout with this name, or else one whose name differs only in letter case. Returns
/// null if there is none.
const Layout* find_layout(const std::vector<Layout>& layouts, std::string_view name);
/// Whether a layout other than `own` has this name. "Model" is always taken, by the tab of the
/// model.
bool is_taken(const std::vector<Layout>& layouts, std::string_view name,
              std::optional<LayoutNumber> own = {});

/// Returns a new layout: a Letter sheet with a title block, and with a viewport that shows the
/// whole model.
Layout new_layout(std::string_view name, const Document& drawing, const BBox& model_extents);
/// Adds the layouts "Layout1" and "Layout2" to a drawing that has none. Their sheets have a
/// viewport, but no title block.
void default_layouts(Document& document);

/// A scale in the lists from which users choose, from 10:1 to 1:1000.
struct StandardScale {
    double value;
    std::string_view label;
};
extern const std::array<StandardScale, 14> standard_scales;
/// Returns the text for a scale: "1:50" for 0.02, "2:1" for 2.
std::string scale_label(double scale);
/// Returns the area of a sheet above the title block. A new layout has its viewport there.
BBox viewport_area(const Layout& layout);
/// Returns the index of the topmost viewport that contains a point of the sheet. Points on the
/// edges of a viewport belong to it.
std::optional<std::size_t> viewport_at(const Layout& layout, P point);
/// Makes a viewport show the whole model, as large as possible.
void fit_viewport(Viewport& viewport, const BBox& model_extents);
/// A function that returns the bounding box of all visible objects of a block reference on a sheet.
using BoxOfReference = std::function<BBox(const Entity& reference)>;
/// Whether the user has drawn something in the area of a sheet where viewports show the model
/// (`viewport_area`). Ignores the title block.
///
/// An object counts if one of its points lies in this area. A block reference counts if its
/// insertion point lies in the area, or if all of its objects do. So a company's own frame, which
/// surrounds the area, doesn't count.
bool is_drawn_on(const Layout& layout, const BoxOfReference& box_of);
/// Adapts the viewports that always show the whole model (`Viewport::fit`) to its present size.
/// Returns whether the view of any viewport has changed.
///
/// If `drawn_on` is true, the user has drawn objects on the sheet, such as notes beside parts of
/// the model. In another view, the notes would be in the wrong places, so most viewports keep their
/// views. Only viewports that were last fitted to an empty model are adapted.
bool fit_again(Layout& layout, const BBox& model_extents, bool drawn_on);

/// The part of the model that a viewport shows, and its scale.
struct ViewportView {
    P center;
    double scale = 1;  // millimetres of paper per drawing unit
    bool fit = false;
    bool fitted_to_nothing = false;
    friend bool operator==(const ViewportView&, const ViewportView&) = default;
};
ViewportView view_of(const Viewport& viewport);
/// Returns the view that shows the same part of the model after the whole model was scaled by
/// `growth`.
ViewportView scaled_with_model(const ViewportView& view, double growth);
/// Whether a viewport shows the same part of the model before and after a change that has scaled
/// the whole model by `growth`.
bool keeps_view(const Viewport& before, const Viewport& after, double growth);
void set_view(Viewport& viewport, const ViewportView& view);

/// Gives new ids, from `next` on, to the objects of a layout that have none. Returns the next free
/// id, which is above all ids of the layout.
std::uint64_t give_missing_ids(Layout& layout, std::uint64_t next);

}  // namespace quv::layout
