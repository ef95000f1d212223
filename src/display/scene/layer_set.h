/*
 * Keeps layer indices in a bit vector that grows to the highest index added.
 */
#pragma once

#include <cstdint>
#include <vector>

namespace quv {

/// Layers by their index, as bits.
class LayerSet {
  public:
    void add(std::uint32_t layer) {
        // For example, layer 70 is bit 6 of word 1.
        const std::size_t word = layer / 64;
        if (word >= bits_.size()) bits_.resize(word + 1);
        bits_[word] |= std::uint64_t{1} << layer % 64;
    }
    void add(const LayerSet& more) {
        if (more.bits_.size() > bits_.size()) bits_.resize(more.bits_.size());
        for (std::size_t i = 0; i < more.bits_.size(); ++i) bits_[i] |= more.bits_[i];
    }
    bool meets(const LayerSet& other) const {
        // Layers past the end of the shorter set can't be in both.
        for (std::size_t i = 0; i < bits_.size() && i < other.bits_.size(); ++i) {
            if (bits_[i] & other.bits_[i]) return true;
        }
        return false;
    }
    // The size is enough, because words are added only together with a set bit.
    bool empty() const { return bits_.empty(); }
    void clear() { bits_.clear(); }

  private:
    std::vector<std::uint64_t> bits_;
};

}  // namespace quv
