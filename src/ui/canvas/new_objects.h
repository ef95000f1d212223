#pragma once

#include <memory>

#include "app/app.h"

namespace quv::ui {

/// What the running command would add now: a space of its own, so that it shows like
/// any drawing.
class NewObjects {
  public:
    /// Null without any. The space is made anew only when the command hands out other
    /// objects, or when the drawing or the layer on which one draws has changed.
    Space* of(const App& app);

  private:
    Shared<std::vector<Entity>> objects_;
    std::uint64_t generation_ = 0;  // of the drawing's scene
    std::uint32_t layer_ = 0;
    std::unique_ptr<Space> space_;
};

}  // namespace quv::ui
