#pragma once

#include <cstddef>
#include <cstdint>
#include <map>
#include <optional>
#include <span>
#include <string>
#include <vector>

#include "model/edit.h"

namespace quv {

/// Finds out which layers the objects of a drawing use, and how many objects are hidden. Stores the
/// answer for each page of the entity store, so that after an edit only the changed pages are
/// searched again.
class Usage {
  public:
    /// Discards the stored results for everything that an edit has changed.
    void follow(const Changes& changes);

    std::size_t hidden_objects(const Document& document);
    /// Returns for each layer whether it has any objects. Includes the objects of the model, of the
    /// sheets, and of the blocks that are used there.
    const std::vector<bool>& layers(const Document& document);

  private:
    struct Use {
        // Indices of the layers that the entities use, each once.
        std::vector<std::uint32_t> layers;
        std::vector<std::string> blocks;
        std::size_t hidden = 0;
    };
    struct BlockUse {
        Shared<Block> block;
        Use use;
    };
    static Use use_of(std::span<const Entity> entities);
    void look_at_pages(const Document& document);
    const Use& use_of_sheets(const Document& document);
    const Use& use_of_block(const Shared<Block>& block, const std::string& name);

    std::vector<std::optional<Use>> pages_;
    std::optional<Use> sheets_;
    std::map<std::string, BlockUse> blocks_;
    std::optional<std::vector<bool>> layers_;
};

}  // namespace quv
