#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/native/record.h"
#include "model/document.h"

// Records of objects: an object between its text and its value.
namespace quv::io_json {

/// The names of a drawing's layers as they are written; a rule for the index.
class LayerTexts {
  public:
    explicit LayerTexts(const std::vector<Layer>& layers);
    void write(std::string& out, std::uint32_t index) const {
        out += index < names_.size() ? names_[index] : "\"0\"";
    }

  private:
    std::vector<std::string> names_;  // with their quotes
};

/// Appends the records of many objects, one after the other.
class EntityWriter {
  public:
    explicit EntityWriter(const LayerTexts& layers) : layers_(layers) {}
    void write(const Entity& entity, std::string& out);

  private:
    const LayerTexts& layers_;
    RecordParts parts_;
};

/// Layer names with their indices; of equal names the first one counts.
class LayerIndex {
  public:
    explicit LayerIndex(std::vector<Layer>& layers);
    const std::uint32_t* find(std::string_view name) const;
    /// An unknown name becomes a new layer.
    std::uint32_t find_or_add(std::string_view name);
    std::uint32_t size() const { return static_cast<std::uint32_t>(layers_.size()); }

  private:
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    std::vector<Layer>& layers_;
    std::unordered_map<std::string, std::uint32_t, Hash, std::equal_to<>> indices_;
};

/// The layers that one piece of a file names. Many pieces are read at once, so
/// names that the drawing doesn't know yet get numbers behind the known ones, which
/// `renumber` replaces when the pieces have come together in order.
class LayerNames {
  public:
    /// `unnamed`: where objects without a layer go.
    LayerNames(const LayerIndex& known, std::string_view unnamed);
    std::uint32_t of(std::string_view name);
    std::uint32_t unnamed() { return unnamed_.empty() ? 0 : of(unnamed_); }

    bool has_new() const { return !new_names_.empty(); }
    /// The final indices of the new names.
    std::vector<std::uint32_t> add_to(LayerIndex& layers) const;
    std::uint32_t first_new() const { return first_new_; }

    // As the rule of a field.
    struct Rule {
        LayerNames& names;
        void read(RawJson raw, std::uint32_t& index) const;
    };

  private:
    const LayerIndex& known_;
    std::string_view unnamed_;
    std::uint32_t first_new_;
    std::string last_name_;
    std::optional<std::uint32_t> last_;
    std::vector<std::string> new_names_;
    std::unordered_map<std::string, std::uint32_t> new_indices_;
};

/// Reads the records of many objects, one after the other.
class EntityReader {
  public:
    explicit EntityReader(LayerNames& layers) : layers_(layers) {}
    /// The next value of the text, an object, becomes an entity. Whatever stands in
    /// it, an entity comes of it; only the text itself can be unsound.
    void read(JsonCursor& json, Entity& entity);

  private:
    LayerNames& layers_;
    RecordReader record_;
};

}  // namespace quv::io_json
