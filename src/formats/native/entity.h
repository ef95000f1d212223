#pragma once

#include <cstdint>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "formats/native/record.h"
#include "model/document.h"

// Converts single objects between their JSON records and `Entity` values. A record has the name of
// the object's layer, and an entity has the index of the layer.
namespace quv::io_json {

/// Writes the layer of an object by its name. All names are converted to JSON once, and not again
/// for each object.
class LayerTexts {
  public:
    explicit LayerTexts(const std::vector<Layer>& layers);
    void write(std::string& out, std::uint32_t index) const {
        out += index < names_.size() ? names_[index] : "\"0\"";
    }

  private:
    std::vector<std::string> names_;  // as JSON strings, quotes included
};

/// Writes objects as JSON records. One writer serves many objects, which saves memory allocations.
class EntityWriter {
  public:
    explicit EntityWriter(const LayerTexts& layers) : layers_(layers) {}
    void write(const Entity& entity, std::string& out);

  private:
    const LayerTexts& layers_;
    RecordParts parts_;
};

/// Finds layers by their names. If several layers have the same name, the first one is found.
class LayerIndex {
  public:
    explicit LayerIndex(std::vector<Layer>& layers);
    const std::uint32_t* find(std::string_view name) const;
    /// Returns the index of the layer with this name. Adds a new layer if there is none.
    std::uint32_t find_or_add(std::string_view name);
    std::uint32_t size() const { return static_cast<std::uint32_t>(layers_.size()); }

  private:
    struct Hash : std::hash<std::string_view> {
        using is_transparent = void;
    };
    std::vector<Layer>& layers_;
    std::unordered_map<std::string, std::uint32_t, Hash, std::equal_to<>> indices_;
};

/// Gives an index to each layer name in one piece of a file. Several threads read pieces at once,
/// so no piece may add layers to the drawing. If the drawing lacks a layer, the piece gives the
/// name the first free index: with 5 layers in the drawing, the first new name gets the index 5.
/// After all pieces have been read, `NewLayers` adds these layers and corrects the indices in the
/// objects.
class LayerNames {
  public:
    /// `unnamed` is the layer of objects whose records name no layer; empty means the first layer.
    LayerNames(const LayerIndex& known, std::string_view unnamed);
    std::uint32_t of(std::string_view name);
    std::uint32_t unnamed() { return unnamed_.empty() ? 0 : of(unnamed_); }

    bool has_new() const { return !new_names_.empty(); }
    /// Adds the layers to the drawing that are missing there, but are named by objects in this
    /// piece of the file. Returns the indices of these layers, in the order in which the objects
    /// first name them.
    std::vector<std::uint32_t> add_to(LayerIndex& layers) const;
    std::uint32_t first_new() const { return first_new_; }

    // Converts the layer name in an object's record to an index.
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

/// Reads objects from their JSON records. One reader serves many objects, which saves memory
/// allocations.
class EntityReader {
  public:
    explicit EntityReader(LayerNames& layers) : layers_(layers) {}
    /// Reads the next value at the cursor, a JSON object, as an entity. Any JSON object is
    /// accepted: for missing members the entity has default values, and an unknown type becomes the
    /// kind `Other`. After a JSON error the cursor isn't `ok`.
    void read(JsonCursor& json, Entity& entity);

  private:
    LayerNames& layers_;
    RecordReader record_;
};

}  // namespace quv::io_json
