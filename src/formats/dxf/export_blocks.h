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
/// uneven scales distort its items. For such a reference, the file has an "own block": a block that
/// is made only for this reference, with the objects as the reference shows them. The file refers
/// to the own block without any scale or rotation.
class ExportBlocks {
  public:
    /// Makes a block for each reference of the drawing that other programs would show wrongly.
    ExportBlocks(const Document& document, const StyleContext& styles, const WrittenNames& names);

    /// A block reference as the file has it.
    struct WrittenReference {
        std::string_view block;
        P p;
        double sx = 1, sy = 1, rot = 0;
    };
    /// Returns the block references that the file has for one reference of the drawing. An array
    /// mostly has one for each of its items. `styles` belongs to the drawing or the block that
    /// contains `reference`.
    std::vector<WrittenReference> written_references(const Insert& reference,
                                                     const StyleContext& styles) const;

    /// An own block: a block that exists only in the exported file, and is made for references that
    /// other programs would otherwise show wrongly.
    struct ExportBlock {
        std::string name;  // empty if no block was made for the reference
        Block block;
    };
    /// Calls `use(made)` for each block that was made only for the exported file, in place of
    /// `block`. There may be several: references with different scales or rotations need different
    /// blocks.
    template <class Use>
    void each_of(const std::string& block, const Use& use) const {
        for (auto it = export_blocks_.lower_bound({block, {}}); it != export_blocks_.end(); ++it) {
            if (it->first.first != block) return;
            if (!it->second.name.empty()) use(it->second);
        }
    }

  private:
    /// The name of a block, with the rotations and scales at which a reference shows it. References
    /// that differ only in their position have the same look, and share the block that is made for
    /// them.
    using Look = std::pair<std::string, std::vector<double>>;
    static Look look_of(Insert reference, const StyleContext& styles);
    /// A function that returns the block that was made for an array, or for one of its items.
    /// Returns null if no block was made for it.
    using FindExportBlock = std::function<const ExportBlock*(const Insert& reference)>;

    std::vector<WrittenReference> written_references(
        const Insert& reference, const FindExportBlock& find_export_block) const;
    void look_at(const Entity& entity, const StyleContext& styles, int depth);
    const ExportBlock* make(const Insert& reference, const StyleContext& styles, int depth);
    std::string free_name(std::string_view block);

    const Document& document_;
    const WrittenNames& names_;
    std::map<Look, ExportBlock> export_blocks_;
    std::set<std::string> taken_;  // case-folded names of all blocks in the file
    /// The last number in names such as "Door$2", by the name of the original block.
    std::map<std::string, std::size_t> last_numbers_;
    /// Limits the size of the blocks that are made only for the exported file: how much their
    /// objects may still add. A line counts as 1, and an object that takes 50 times as long to draw
    /// counts as 50 (`tess::weight_of`).
    double room_;
};

}  // namespace quv::io_dxf
