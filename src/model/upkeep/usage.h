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

/// What the objects of a drawing use. After an edit only the pages that it has touched
/// are looked at again.
class Usage {
  public:
    void follow(const Changes& changes);

    std::size_t hidden_objects(const Document& document);
    /// The layers of all that shows somewhere: in the model, on a sheet, or in a block
    /// that is placed there.
    const std::vector<bool>& layers(const Document& document);

  private:
    struct Use {
        std::vector<std::uint32_t> layers;  // each once, as the blocks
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
