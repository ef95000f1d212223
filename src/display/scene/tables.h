#pragma once

#include <functional>
#include <set>

#include "display/scene/scene.h"
#include "display/tess/block_table.h"

namespace quv {

/// Whether sizes, fonts or scales of objects may be others with these settings.
bool differ_in_shapes(const Props& before, const Props& now);

/// The tables of a drawing as the scene last saw them, to tell which objects a
/// change of them touches.
class SceneTables {
  public:
    /// The drawing's styles; resolved anew only after the settings have changed.
    const StyleContext& styles(const Document& document, const SceneLook& look, TessCache& cache,
                               DisplayToggles toggles);
    /// Takes all tables as they are now.
    void remember(const Document& document, const StyleContext& styles);

    DisplayToggles toggles() const { return toggles_; }

    // Each compares one table, then remembers it.
    bool toggles_changed(DisplayToggles toggles);
    LayerSet changed_layers(const Document& document);
    /// The same for all that shapes objects.
    bool styles_changed(const Document& document);
    /// Names of blocks that show something else now, also through others or in other sizes.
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
