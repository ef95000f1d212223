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
    /// Returns the styles of the drawing in a look. They are resolved again only after the settings
    /// have changed.
    const StyleContext& styles(const Document& document, const SceneLook& look, TessCache& cache,
                               DisplayToggles toggles);
    /// Stores the current state of all tables.
    void remember(const Document& document, const StyleContext& styles);

    DisplayToggles toggles() const { return toggles_; }

    // Each of these functions compares one table with its stored state, and then stores the current
    // state.
    bool toggles_changed(DisplayToggles toggles);
    LayerSet changed_layers(const Document& document);
    /// Whether settings have changed that change the shapes of objects, such as text styles.
    bool styles_changed(const Document& document);
    /// Returns the names of all blocks that show something else now. The reason may also be a
    /// change of a block inside them, or of a text style.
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
