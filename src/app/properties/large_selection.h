#pragma once

#include <cstddef>
#include <cstdint>

#include "app/properties/properties.h"

namespace quv {

/// Colour, linetype and lineweight that very many selected objects have in common. Other
/// views look through all of them when somebody opens them; what always shows looks at a
/// part in each frame, so that it never holds up the drawing.
class LargeSelection {
  public:
    static bool is_selected(const App& app);

    /// Looks at the next part; whether all have been seen.
    bool look_on(App& app);
    /// As far as they have been seen. `property` is one of the three.
    CommonValue common(App& app, const Property& property) const;

  private:
    struct Whose {
        std::uint64_t drawing = 0, changes = 0;
        Space::Moment moment;
        friend bool operator==(const Whose&, const Whose&) = default;
    } whose_;
    std::size_t seen_ = 0;
    bool one_color_ = true, one_linetype_ = true, one_lineweight_ = true;
};

}  // namespace quv
