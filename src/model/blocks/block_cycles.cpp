#include <unordered_map>

#include "model/blocks/blocks.h"
#include "model/document.h"

// Finds blocks that contain themselves, directly or through other blocks. Damaged files may have
// such blocks.
namespace quv {

namespace {

/// A graph of the references between the blocks of a drawing.
///
/// A block is called "open" as long as it may be a part of a cycle, and "closed" as soon as it is
/// known to be in none. The constructor closes every block whose references lead into no cycle. In
/// an undamaged drawing, it closes all blocks in this way, so no open block is left to be searched.
class BlockGraph {
  public:
    explicit BlockGraph(const BlockMap& blocks)
        : shows_(blocks.size()),
          shown_by_(blocks.size()),
          open_shown_(blocks.size()),
          open_(blocks.size(), true) {
        for (const BlockMap::Entry& entry : blocks) numbers_.emplace(entry.name, numbers_.size());
        for (std::size_t n = 0; n < blocks.size(); ++n) {
            shows_[n] = blocks_shown(*blocks.entries()[n].block);
            open_shown_[n] = shows_[n].size();
            for (const std::size_t shown : shows_[n]) shown_by_[shown].push_back(n);
        }
        for (std::size_t n = 0; n < blocks.size(); ++n) {
            if (shows_[n].empty()) close(n);
        }
    }

    std::optional<std::size_t> number(std::string_view name) const {
        const auto found = numbers_.find(name);
        return found == numbers_.end() ? std::nullopt : std::optional(found->second);
    }

    /// Returns the blocks to which the block `number` has references, and which in turn contain
    /// `number`, directly or through other blocks.
    std::set<std::size_t> leading_back(std::size_t number) const {
        if (!open_[number]) return {};
        std::vector<bool> leads(open_.size(), false);
        std::vector<std::size_t> waiting{number};
        leads[number] = true;
        while (!waiting.empty()) {
            const std::size_t at = waiting.back();
            waiting.pop_back();
            for (const std::size_t above : shown_by_[at]) {
                if (!open_[above] || leads[above]) continue;
                leads[above] = true;
                waiting.push_back(above);
            }
        }
        std::set<std::size_t> found;
        for (const std::size_t shown : shows_[number]) {
            if (leads[shown]) found.insert(shown);
        }
        return found;
    }

    /// Returns the blocks that are known to be in no cycle of references. Each one comes after all
    /// blocks to which it has references.
    const std::vector<std::size_t>& closed() const { return closed_; }

    /// Marks a block as closed, because it is known to be in no cycle of references. Then does the
    /// same for every block that has references to closed blocks only.
    void close(std::size_t number) {
        if (!open_[number]) return;
        open_[number] = false;
        std::vector<std::size_t> waiting{number};
        while (!waiting.empty()) {
            const std::size_t closed = waiting.back();
            waiting.pop_back();
            closed_.push_back(closed);
            for (const std::size_t above : shown_by_[closed]) {
                if (--open_shown_[above] > 0 || !open_[above]) continue;
                open_[above] = false;
                waiting.push_back(above);
            }
        }
    }

  private:
    std::vector<std::size_t> blocks_shown(const Block& block) const {
        std::set<std::size_t> shown;
        for (const Entity& entity : block.entities) {
            const Insert* insert = entity.as<Insert>();
            if (const auto n = insert ? number(insert->name) : std::nullopt) shown.insert(*n);
        }
        return {shown.begin(), shown.end()};
    }

    std::unordered_map<std::string_view, std::size_t> numbers_;
    std::vector<std::vector<std::size_t>> shows_, shown_by_;
    // For each block: how many of the blocks that it contains may still be part of a cycle.
    std::vector<std::size_t> open_shown_;
    std::vector<bool> open_;
    std::vector<std::size_t> closed_;
};

}  // namespace

bool block_reaches(const BlockMap& blocks, std::string_view from, std::string_view target) {
    std::set<std::string_view> seen{from};
    std::vector<std::string_view> waiting{from};
    while (!waiting.empty()) {
        const std::string_view name = waiting.back();
        waiting.pop_back();
        if (name == target) return true;
        const Block* block = blocks.find(name);
        if (!block) continue;
        for (const Entity& entity : block->entities) {
            const Insert* insert = entity.as<Insert>();
            if (insert && seen.insert(insert->name.view()).second) waiting.push_back(insert->name);
        }
    }
    return false;
}

std::vector<const BlockMap::Entry*> blocks::innermost_first(const BlockMap& blocks) {
    const BlockGraph graph(blocks);
    std::vector<const BlockMap::Entry*> found;
    for (const std::size_t n : graph.closed()) found.push_back(&blocks.entries()[n]);
    return found;
}

std::vector<std::string> Document::remove_self_references() {
    const BlockMap original = blocks;  // the graph refers to the names in this copy
    BlockGraph graph(original);
    std::vector<std::string> repaired;
    for (std::size_t n = 0; n < original.size(); ++n) {
        const std::set<std::size_t> leading_back = graph.leading_back(n);
        graph.close(n);
        if (leading_back.empty()) continue;

        const BlockMap::Entry& entry = original.entries()[n];
        Block block = *entry.block;
        std::erase_if(block.entities, [&](const Entity& entity) {
            const Insert* insert = entity.as<Insert>();
            const auto shown = insert ? graph.number(insert->name) : std::nullopt;
            return shown && leading_back.contains(*shown);
        });
        blocks.put(entry.name, Shared<Block>(std::move(block)));
        repaired.push_back(entry.name);
    }
    return repaired;
}

}  // namespace quv
