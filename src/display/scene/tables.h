#pragma once

#include <functional>
#include <set>

#include "display/scene/scene.h"
#include "display/tess/block_table.h"

namespace quv {

/// Whether two states of a drawing's settings differ in something that changes the size, the font
/// or the scale of objects.
bool differ_in_shapes(const Props& before, const Props& now);

/// The layers, blocks and settings of a drawing as its scene last saw them. By comparing them with
/// the current ones, the scene finds out which objects a change affects.
class SceneTables {
  public:
    /// Returns the styles with which the drawing is shown in a view. `look` has the view's hidden
    /// layers and its annotation scale. Calculates the styles anew only after a change of the
    /// drawing's settings.
    const StyleContext& styles(const Document& document, const SceneLook& look, TessCache& cache,
                               DisplayToggles toggles);
    /// Stores the current layers, blocks and settings of the drawing.
    void remember(const Document& document, const StyleContext& styles);

    DisplayToggles toggles() const { return toggles_; }

    // Each of these functions compares a part of the drawing with its stored state, and then stores
    // the current state. So it reports each change only once.
    bool toggles_changed(DisplayToggles toggles);
    LayerSet changed_layers(const Document& document);
    /// Whether a setting has changed that affects the shapes of objects, such as a text style.
    bool styles_changed(const Document& document);
    /// Returns the names of all blocks that look different since the last call. A block also looks
    /// different if a block inside it or a text style has changed.
    std::set<std::string, std::less<>> changed_blocks(const StyleContext& styles);

  private:
    struct LayerLooks {
        std::string linetype;
        double transparency;
        Color color;
        std::int16_t lineweight;
        bool shown;
        friend bool operator==(const LayerLooks&, const LayerLooks&) = default;
    };
    static std::vector<LayerLooks> looks_of(const Document& document);

    Props settings_;
    bool paper_space_ = false;
    std::shared_ptr<const tess::BlockTable> blocks_ = std::make_shared<tess::BlockTable>();
    std::vector<LayerLooks> layers_;
    DisplayToggles toggles_;

    std::optional<StyleContext> styles_;
    Props styles_settings_;
    bool styles_paper_space_ = false;
};

}  // namespace quv
