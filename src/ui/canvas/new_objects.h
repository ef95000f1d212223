#pragma once

#include <memory>

#include "app/app.h"

namespace quv::ui {

/// The objects that the running command would add to the drawing now. They get a `Space` of their
/// own, so that they are displayed like any drawing.
class NewObjects {
  public:
    /// Returns the space with the new objects, or null if there are none. The space is made again
    /// only if the running command would now add other objects, or if the drawing or its current
    /// layer has changed.
    Space* of(const App& app);

  private:
    Shared<std::vector<Entity>> objects_;
    std::uint64_t generation_ = 0;  // `Scene::generation` of the drawing when `space_` was made
    std::uint32_t layer_ = 0;
    std::unique_ptr<Space> space_;
};

}  // namespace quv::ui
