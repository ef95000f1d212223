#pragma once

#include <memory>

#include "app/app.h"

namespace quv::ui {

/// The objects that the running command would add to the drawing now. They get a `Space` of their
/// own, so that they are displayed like any drawing.
class NewObjects {
  public:
    /// Returns a space with the objects that the running command would add to the drawing now, for
    /// the preview. Returns null if there are no such objects.
    Space* of(const App& app);

  private:
    Shared<std::vector<Entity>> objects_;
    std::uint64_t generation_ = 0;  // version of the drawing for which `space_` was made
    std::uint32_t layer_ = 0;
    std::unique_ptr<Space> space_;
};

}  // namespace quv::ui
