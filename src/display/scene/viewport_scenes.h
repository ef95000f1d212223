#pragma once

#include <memory>
#include <vector>

#include "display/scene/scene.h"

namespace quv {

/// The scenes in which the viewports of layouts show the model. Viewports can hide different layers
/// and have different annotation scales. Each such combination is a look (`SceneLook`) and has a
/// scene. These scenes and the model's own scene share all chunks that look the same.
class ViewportScenes {
  public:
    /// Returns a scene for each of the `looks`, the settings of different viewports. All scenes are
    /// up to date with `model`. Where a viewport shows the same as `model`, returns `model` itself.
    /// The pointers are valid until the next call.
    std::vector<Scene*> of(Scene& model, const std::vector<SceneLook>& looks);
    /// Brings the model's scene up to date after the settings of its document have changed, such as
    /// its hidden layers. If a viewport already shows a chunk with the new settings, the scene
    /// shares that chunk. The chunks for the old settings are kept for a while.
    void change_look(Scene& model, const Document& document, DisplayToggles toggles);

  private:
    struct Known {
        SceneLook look;
        Scene scene;
        std::uint64_t asked = 0;  // value of `calls_` when this scene was last needed
    };
    Known& known(const SceneLook& look);
    std::vector<const Scene*> all() const;
    void forget_old();

    std::vector<std::unique_ptr<Known>> known_;
    std::uint64_t calls_ = 0;
};

}  // namespace quv
