#pragma once

#include <cstdint>
#include <vector>

namespace quv {

/// A set of layers. Stores a bit for the index of each layer.
class LayerSet {
  public:
    void add(std::uint32_t layer) {
        const std::size_t word = layer / 64;
        if (word >= bits_.size()) bits_.resize(word + 1);
        bits_[word] |= bit(layer);
    }
    void add(const LayerSet& more) {
        if (more.bits_.size() > bits_.size()) bits_.resize(more.bits_.size());
        for (std::size_t i = 0; i < more.bits_.size(); ++i) bits_[i] |= more.bits_[i];
    }
    bool contains(std::uint32_t layer) const {
        return layer / 64 < bits_.size() && (bits_[layer / 64] & bit(layer));
    }
    bool meets(const LayerSet& other) const { return !common(other).empty(); }
    /// Returns the layers that are in both sets.
    LayerSet common(const LayerSet& other) const {
        LayerSet both;
        for (std::size_t i = 0; i < bits_.size() && i < other.bits_.size(); ++i) {
            if (const std::uint64_t word = bits_[i] & other.bits_[i]) {
                both.bits_.resize(i + 1);
                both.bits_[i] = word;
            }
        }
        return both;
    }
    bool empty() const { return bits_.empty(); }
    void clear() { bits_.clear(); }
    friend bool operator==(const LayerSet&, const LayerSet&) = default;

  private:
    static constexpr std::uint64_t bit(std::uint32_t layer) {
        return std::uint64_t{1} << layer % 64;
    }
    std::vector<std::uint64_t> bits_;  // has no 0 at the end, so equal sets have equal lists
};

}  // namespace quv
