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

/// Makes blocks that only an exported DXF file has. With them, block references look in other
/// programs as they do in quvCAD.
///
/// Other programs mirror the characters of a mirrored block. They also can't show an array if
/// uneven scales distort its items. For such a reference, the file has an own block: a block with
/// the objects as the reference shows them. The file places the own block without any scale or
/// rotation.
class OwnBlocks {
  public:
    /// Makes the own blocks for all references of the drawing.
    OwnBlocks(const Document& document, const StyleContext& styles, const WrittenNames& names);

    /// A block reference as the file has it.
    struct Record {
        std::string_view block;
        P p;
        double sx = 1, sy = 1, rot = 0;
    };
    /// Returns the block references that the file has for one reference of the drawing. An array
    /// mostly has one for each of its items. `styles` belongs to the drawing or the block that
    /// contains `reference`.
    std::vector<Record> records_of(const Insert& reference, const StyleContext& styles) const;

    /// An own block. It exists only in the file, and makes other programs show a reference
    /// correctly.
    struct Made {
        std::string name;  // empty if the reference needs no own block
        Block block;
    };
    /// Calls `use(made)` for each own block that shows objects of `block`.
    template <class Use>
    void each_of(const std::string& block, const Use& use) const {
        for (auto it = made_.lower_bound({block, {}}); it != made_.end(); ++it) {
            if (it->first.first != block) return;
            if (!it->second.name.empty()) use(it->second);
        }
    }

  private:
    /// The name of a block, with the rotations and scales at which a reference shows it. References
    /// that differ only in their position have the same look, and share an own block.
    using Look = std::pair<std::string, std::vector<double>>;
    static Look look_of(Insert reference, const StyleContext& styles);
    /// A function that returns the own block for an array or for one of its items. It returns null
    /// if no own block is needed.
    using OwnBlock = std::function<const Made*(const Insert& reference)>;

    std::vector<Record> records_of(const Insert& reference, const OwnBlock& own_block) const;
    void look_at(const Entity& entity, const StyleContext& styles, int depth);
    const Made* make(const Insert& reference, const StyleContext& styles, int depth);
    std::string free_name(std::string_view block);

    const Document& document_;
    const WrittenNames& names_;
    std::map<Look, Made> made_;
    std::set<std::string> taken_;  // case-folded names of all blocks in the file
    /// The last number in names such as "Door$2", by the name of the original block.
    std::map<std::string, std::size_t> last_numbers_;
    double room_;  // what all further own blocks may weigh; see `tess::weight_of`
};

}  // namespace quv::io_dxf
