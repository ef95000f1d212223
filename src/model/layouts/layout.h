#pragma once

#include <array>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

// Functions for layouts: new ones, their viewports, and scales.
namespace quv::layout {

/// Returns the position of a layout in a list; nothing if it isn't there.
std::optional<std::size_t> find(const std::vector<Layout>& layouts, LayoutNumber number);
/// Returns the layout with this number; null if there is none.
const Layout* numbered(const std::vector<Layout>& layouts, LayoutNumber number);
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
/// Gives a drawing without layouts "Layout1" and "Layout2". Their sheets have a viewport, but no
/// title block.
void default_layouts(Document& document);

/// A scale that lists of scales offer, from 10:1 to 1:1000.
struct StandardScale {
    double value;
    std::string_view label;
};
extern const std::array<StandardScale, 14> standard_scales;
/// Returns the text for a scale: "1:50" for 0.02, "2:1" for 2.
std::string scale_label(double scale);
/// Returns the area of a sheet above the title block. A new layout has its viewport there.
BBox viewport_area(const Layout& layout);
/// Returns the topmost viewport at a point of the sheet, whose edges belong to it.
std::optional<std::size_t> viewport_at(const Layout& layout, P point);
/// Lets a viewport show the whole model, as large as possible.
void fit_viewport(Viewport& viewport, const BBox& model_extents);
/// A function that returns the bounding box of everything that a block reference on a sheet shows.
using BoxOfReference = std::function<BBox(const Entity& reference)>;
/// Whether the user has drawn on a sheet where the model shows (`viewport_area`). The title block
/// doesn't count.
///
/// An object counts if any of its points lies there. A block reference counts if it is inserted
/// there, or if everything that it shows lies there: a company's own frame, which surrounds the
/// area, doesn't count.
bool is_drawn_on(const Layout& layout, const BoxOfReference& box_of);
/// Fits viewports that show the whole model (`Viewport::fit`) to its present size. Returns whether
/// any of them shows something else now.
///
/// If `drawn_on` is true, objects on the sheet mark places of the model, so most viewports keep
/// their views. Only those are fitted that were last fitted while the model was empty.
bool fit_again(Layout& layout, const BBox& model_extents, bool drawn_on);

/// Which part of the model a viewport shows, and how large.
struct ViewportView {
    P center;
    double scale = 1;  // millimetres of paper per drawing unit
    bool fit = false;
    bool fitted_to_nothing = false;
    friend bool operator==(const ViewportView&, const ViewportView&) = default;
};
ViewportView view_of(const Viewport& viewport);
/// Returns the view that shows the same after the whole model has become `growth` times as large.
ViewportView grown(const ViewportView& view, double growth);
/// Whether a viewport shows the same before and after a change that has made the model `growth`
/// times as large.
bool keeps_view(const Viewport& before, const Viewport& after, double growth);
void set_view(Viewport& viewport, const ViewportView& view);

/// Gives the objects of a layout that have no id new ids, from `next` on. Returns the next free id,
/// which is above all ids of the layout.
std::uint64_t give_missing_ids(Layout& layout, std::uint64_t next);

}  // namespace quv::layout
