#pragma once

#include <memory>
#include <vector>

#include "display/scene/scene.h"

namespace quv {

/// How the viewports of a drawing show its model: a scene for each look. They share all
/// chunks that look alike, with each other and with the model's own scene.
class ViewportScenes {
  public:
    /// A scene for each of these looks, as the model is now: its own where that looks alike.
    /// They are valid until the next call.
    std::vector<Scene*> of(Scene& model, const std::vector<SceneLook>& looks);
    /// The model's scene follows its document into another look. What a viewport shows
    /// already, and what the model showed until now, costs nothing.
    void change_look(Scene& model, const Document& document, DisplayToggles toggles);

  private:
    struct Known {
        SceneLook look;
        Scene scene;
        std::uint64_t asked = 0;  // by which call the last time
    };
    Known& known(const SceneLook& look);
    std::vector<const Scene*> all() const;
    void forget_old();

    std::vector<std::unique_ptr<Known>> known_;
    std::uint64_t calls_ = 0;
};

}  // namespace quv
