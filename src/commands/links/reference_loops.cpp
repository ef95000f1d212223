#include "commands/links/reference_loops.h"

#include <algorithm>
#include <map>
#include <set>
#include <vector>

#include "base/text.h"
#include "model/layers/layer_use.h"
#include "model/stored_names.h"
#include "model/upkeep/purge.h"

namespace quv::commands {
namespace {

namespace fs = std::filesystem;

/// Returns the absolute path of a file, without symbolic links. So two paths to the same file give
/// the same text.
std::string place_of(const fs::path& file) {
    std::error_code error;
    const fs::path whole = fs::absolute(file, error);
    const fs::path place = fs::weakly_canonical(whole, error);
    return (error ? whole.lexically_normal() : place).string();
}

/// Stores in the block of each attached drawing the full path of its file. Relative paths begin at
/// `folder`, which is the folder of `drawing`.
void remember_files(Document& drawing, const fs::path& folder) {
    const BlockMap blocks = drawing.blocks;
    for (const BlockMap::Entry& entry : blocks) {
        const auto path = entry.block->kept.text(stored::xref_path);
        if (!path) continue;
        Block block = *entry.block;
        block.kept.set_text("xrefFile", clean_utf8((folder / *path).string()));
        drawing.blocks.put(entry.name, Shared<Block>(std::move(block)));
    }
}

/// Finds the attached drawings that lead to a loop. Follows the block references of a drawing from
/// the outside to the inside. An attached drawing leads to a loop if one of the drawings around it
/// has the same file.
class Search {
  public:
    Search(const Document& drawing, const fs::path& file, const std::optional<fs::path>& edited)
        : blocks_(drawing.blocks) {
        attaching_files_.push_back({place_of(file), 0});
        if (edited) edited_ = place_of(*edited);
        drawing.entities.for_each([&](EntityIndex, const Entity& entity) { meet(entity, 0); });
        follow();
        // Also searches blocks without references. The drawing "plan|house" is attached to "plan",
        // so "plan" has to be searched first. Sorting the names puts them in this order.
        std::set<std::string_view> names;
        for (const BlockMap::Entry& entry : blocks_) names.insert(entry.name);
        for (const std::string_view name : names) {
            meet(name, 0);
            follow();
        }
    }
    const std::set<std::string, std::less<>>& loops() const { return loops_; }
    const std::set<std::string>& files() const { return files_; }

  private:
    /// The file of an attached drawing. `attached_by` is the index in `attaching_files_` of the
    /// drawing that contains the attached one.
    struct AttachingFile {
        std::string file;
        std::size_t attached_by;
    };
    /// A block in which the search still has to look for block references. The block belongs to an
    /// attached drawing, whose index in `attaching_files_` is `holder`.
    struct PendingBlock {
        const Block* block;
        std::size_t holder;
    };

    bool leads_back(const std::string& file, std::size_t holder) const {
        for (;; holder = attaching_files_[holder].attached_by) {
            if (attaching_files_[holder].file == file) return true;
            if (holder == 0) return file == edited_;
        }
    }
    void meet(const Entity& entity, std::size_t holder) {
        if (const Insert* insert = entity.as<Insert>()) meet(insert->name.view(), holder);
    }
    void meet(std::string_view name, std::size_t holder) {
        const Block* block = known_.contains(name) ? nullptr : blocks_.find(name);
        if (!block) return;
        known_.emplace(name);
        if (const auto path = block->kept.text("xrefFile")) {
            const std::string file = place_of(fs::path(*path));
            if (leads_back(file, holder)) {
                loops_.emplace(name);
                files_.insert(clean_utf8(fs::path(file).filename().string()));
                return;
            }
            attaching_files_.push_back({file, holder});
            holder = attaching_files_.size() - 1;
        }
        pending_.push_back({block, holder});
    }
    void follow() {
        while (!pending_.empty()) {
            const PendingBlock next = pending_.back();
            pending_.pop_back();
            for (const Entity& entity : next.block->entities) meet(entity, next.holder);
        }
    }

    const BlockMap& blocks_;
    std::optional<std::string> edited_;
    /// The file of the searched drawing, followed by the files of all attached drawings that the
    /// search has found in it.
    std::vector<AttachingFile> attaching_files_;
    std::vector<PendingBlock> pending_;
    std::set<std::string, std::less<>> known_, loops_;
    std::set<std::string> files_;
};

/// Removes the attached drawings `loops` from a drawing. To remove the attached drawing "plan"
/// means to remove its block, all references to this block, and the blocks and layers that were
/// added with it, such as "plan|Door".
void remove(Document& drawing, const std::set<std::string, std::less<>>& loops) {
    const auto came_with_them = [&](std::string_view name) {
        for (std::size_t end = name.find('|');; end = name.find('|', end + 1)) {
            if (loops.contains(name.substr(0, end))) return true;
            if (end == name.npos) return false;
        }
    };
    const auto shows_them = [&](const Entity& entity) {
        const Insert* insert = entity.as<Insert>();
        return insert && loops.contains(insert->name.view());
    };
    UndoRecord step;
    EditContext edit(drawing, step);
    edit.erase_entities(drawing.entities.indices_where(shows_them));
    const BlockMap blocks = drawing.blocks;
    for (const BlockMap::Entry& entry : blocks) {
        if (std::ranges::none_of(entry.block->entities, shows_them)) continue;
        Block block = *entry.block;
        std::erase_if(block.entities, shows_them);
        edit.put_block(entry.name, std::move(block));
    }
    manage::remove_unused_blocks(
        edit, [&](std::string_view name, const Block&) { return came_with_them(name); });
    std::vector<bool> kept = manage::layers_in_use(drawing);
    for (std::size_t i = 0; i < kept.size(); ++i) {
        kept[i] = kept[i] || !came_with_them(drawing.layers[i].name);
    }
    manage::delete_layers(edit, kept);
}

}  // namespace

std::string leave_out_loops(Document& drawing, const fs::path& file,
                            const std::optional<fs::path>& edited) {
    remember_files(drawing, file.parent_path());
    const Search search(drawing, file, edited);
    if (search.loops().empty()) return {};
    drawing.layouts.clear();  // only the model is attached, and no layouts
    remove(drawing, search.loops());
    std::string files;
    for (const std::string& name : search.files()) files += (files.empty() ? "" : ", ") + name;
    return message("References that lead back to {} were left out.", files);
}

}  // namespace quv::commands
