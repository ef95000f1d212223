#pragma once

#include <array>

#include "display/sink.h"
#include "model/styles/styles.h"

namespace quv::tess {

/// How an entity is drawn: whether it shows, and its line style and colour.
struct Looks {
    bool visible = false;
    LineStyle style;
    ColorWord color = 0;
};

/// Finds out how entities look. Most entities of a layer look alike. So this class stores the last
/// results, and calls `find(entity)` only if the layer, the colour or the line style is a new one.
template <class Find>
class LooksFinder {
  public:
    explicit LooksFinder(Find find) : find_(find) {}

    const Looks& of(const Entity& entity) {
        Known& known = known_[entity.layer % known_.size()];
        const Key key{entity.layer, entity.color, entity.lw, entity.lt, entity.hidden};
        if (known.plain && key == known.key && !entity.props.present()) return known.looks;
        known = {find_(entity), key, !entity.props.present()};
        return known.looks;
    }

  private:
    struct Key {
        std::uint32_t layer;
        Color color;
        std::int16_t lw;
        std::uint8_t lt, hidden;
        friend bool operator==(const Key&, const Key&) = default;
    };
    struct Known {
        Looks looks;
        Key key{};
        bool plain = false;
    };
    Find find_;
    std::array<Known, 32> known_;
};

/// Returns the line style and the colour of an object in a block. Values that the object takes from
/// the block reference are "by block".
Looks looks_in_block(const Entity& entity, const StyleContext& styles);

}  // namespace quv::tess
