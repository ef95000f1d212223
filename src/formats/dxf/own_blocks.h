#pragma once

#include <functional>
#include <map>
#include <set>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "formats/dxf/write.h"

namespace quv::io_dxf {

/// Other programs mirror the letters of a block with it, and can't show the items of an array that
/// an uneven scale distorts. Such references have blocks of their own in the file, which hold what
/// they show.
class OwnBlocks {
  public:
    /// Makes them for all references of the drawing.
    OwnBlocks(const Document& document, const StyleContext& styles, const WrittenNames& names);

    /// A reference as the file has it.
    struct Record {
        std::string_view block;
        P p;
        double sx = 1, sy = 1, rot = 0;
    };
    /// One for each item of an array. `styles` are those around the reference.
    std::vector<Record> records_of(const Insert& reference, const StyleContext& styles) const;

    struct Made {
        std::string name;  // empty where the references stay as they are
        Block block;
    };
    /// Calls `use` with each one that shows a certain block.
    template <class Use>
    void each_of(const std::string& block, const Use& use) const {
        for (auto it = made_.lower_bound({block, {}}); it != made_.end(); ++it) {
            if (it->first.first != block) return;
            if (!it->second.name.empty()) use(it->second);
        }
    }

  private:
    /// A block, and how it is turned and scaled: the same for references that differ only in
    /// their place.
    using Look = std::pair<std::string, std::vector<double>>;
    static Look look_of(Insert reference, const StyleContext& styles);
    /// What an item or a whole array has of its own, or null.
    using OwnBlock = std::function<const Made*(const Insert& reference)>;

    std::vector<Record> records_of(const Insert& reference, const OwnBlock& own_block) const;
    void look_at(const Entity& entity, const StyleContext& styles, int depth);
    const Made* make(const Insert& reference, const StyleContext& styles, int depth);
    std::string free_name(std::string_view block);

    const Document& document_;
    const WrittenNames& names_;
    std::map<Look, Made> made_;
    std::set<std::string> taken_;                      // names, folded
    std::map<std::string, std::size_t> last_numbers_;  // by the block that they show
    double room_;                                      // for all that they hold
};

}  // namespace quv::io_dxf
