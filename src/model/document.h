#pragma once

#include <cstdint>
#include <functional>
#include <optional>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "model/entity_store.h"
#include "model/layers/layer_set.h"

// A drawing as a plain value. Copying it is cheap: the copies share entities, blocks and settings
// until one of them changes these.
namespace quv {

/// A layer. `kept`, here and in other records, has the members of the file that the record has no
/// field for.
struct Layer {
    Props kept;  // members of the file without a field here, such as "transparency"
    std::string name;
    std::string linetype = "Continuous";
    Color color = Color::aci(7);
    std::int16_t lineweight = lineweight::standard;
    bool on = true;
    bool frozen = false;
    bool locked = false;
    bool plot = true;

    bool shown() const { return on && !frozen; }
    friend bool operator==(const Layer&, const Layer&) = default;
};

/// A block definition. It is never changed in place: an edit stores a new one.
struct Block {
    std::vector<Entity> entities;
    P base;
    Props kept;
};

/// Block definitions by name, in the order in which they were added.
class BlockMap {
  public:
    struct Entry {
        std::string name;
        Shared<Block> block;
    };
    const Block* find(std::string_view name) const;
    const Shared<Block>* shared(std::string_view name) const;
    /// Adds a block, or replaces the block of this name in its place.
    void put(std::string_view name, Shared<Block> block);
    bool erase(std::string_view name);
    /// Whether both maps share one table in memory. Doesn't compare the blocks.
    bool same(const BlockMap& other) const { return table_.same(other.table_); }

    std::size_t size() const { return table_ ? table_->entries.size() : 0; }
    bool empty() const { return size() == 0; }
    const std::vector<Entry>& entries() const;
    auto begin() const { return entries().begin(); }
    auto end() const { return entries().end(); }

  private:
    struct Table {
        std::vector<Entry> entries;
        std::map<std::string, std::size_t, std::less<>> places;
    };
    Shared<Table> table_;
};

/// Whether the block `from` is `target`, or has a reference to `target` at any depth.
bool block_reaches(const BlockMap& blocks, std::string_view from, std::string_view target);

/// Whether an entity hides what lies below it: a wipeout, or a reference to a block that has a
/// wipeout at any depth.
bool covers(const Entity& entity, const BlockMap& blocks);

/// New names of blocks by their old names.
using BlockNames = std::map<std::string, std::string, std::less<>>;
/// Copies a block definition for another drawing. `layer_map` has the new index for each layer of
/// the old drawing; an entity with an index beyond its end goes to `other_layer`. References are
/// renamed as `names` says.
Block copy_remapped(const Block& block, std::span<const std::uint32_t> layer_map,
                    std::uint32_t other_layer, const BlockNames& names);

/// A window on a sheet that shows a part of the model.
struct Viewport {
    std::vector<std::string> frozen_layers;
    std::optional<std::vector<P>> clip;     // polygon on the sheet that clips the viewport
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;  // two corners on the sheet, in millimetres
    double cx = 0, cy = 0;                  // point of the model at the viewport's centre
    double scale = 1;                       // millimetres of paper per drawing unit
    Props kept;
    bool fit = false;                // shows the whole model
    bool fitted_to_nothing = false;  // `fit` was set while the model was empty
    bool locked = false;
    friend bool operator==(const Viewport&, const Viewport&) = default;
};

/// Identifies a layout while the program runs. It stays the same when the layout is renamed or
/// moved.
using LayoutNumber = std::uint64_t;

struct Layout {
    /// Every new layout gets another number. Copies of a layout keep it, such as those in undo
    /// steps.
    LayoutNumber number = next_number();
    /// Width and height in millimetres. Only the paper "Custom" has them.
    std::optional<std::pair<double, double>> custom_size;
    std::string name;
    std::string paper = "Letter";
    EntityStore entities;
    std::vector<Viewport> viewports;
    std::size_t active_viewport = 0;
    Props kept;
    bool landscape = true;

    static LayoutNumber next_number();
    /// Compares the objects only by whether both layouts share them in memory.
    friend bool operator==(const Layout& a, const Layout& b);
};

struct Document {
    /// Makes a new drawing with the layers "0" and "Defpoints" and initial settings, without
    /// layouts.
    Document();

    /// The annotation scale of the viewport through which the model is edited.
    std::optional<double> viewport_anno_scale;
    LayerSet hidden_layers;  // layers frozen in the viewport through which the model is edited
    std::string name = "Drawing1";
    EntityStore entities;
    std::vector<Layer> layers;
    BlockMap blocks;
    std::vector<Layout> layouts;
    std::uint64_t next_id = 1;
    Props settings;
    Props kept;  // "cur" (looks of new objects), and unknown members of the file
    std::uint32_t current_layer = 0;
    bool paper_space = false;  // this is an open sheet, or a block made on paper

    // --- queries ---
    const Entity* entity(std::size_t index) const { return entities.at(index); }
    /// Returns the layer of an entity; the first layer if the entity's index is beyond the table.
    const Layer& layer_of(const Entity& entity) const { return layers[layer_index(entity)]; }
    /// Returns the index of the layer that `layer_of` returns.
    std::uint32_t layer_index(const Entity& entity) const {
        return entity.layer < layers.size() ? entity.layer : 0;
    }
    bool is_locked(std::size_t index) const;
    bool is_visible(const Entity& entity) const;
    /// Returns how many millimetres one unit of the objects is; 1 on paper.
    double unit_factor() const;
    /// Returns how many millimetres one unit of the objects in a block is; 1 if the block is made
    /// for paper.
    double unit_factor(const Block& block) const;
    /// Returns the annotation scale of the viewport that is being edited, or else of the drawing.
    /// It is above 0, and 1 on paper.
    double annotation_scale() const;

    struct CurrentProps {
        Color color;
        std::uint8_t lt = linetype::by_layer;
        std::int16_t lw = lineweight::by_layer;
        friend bool operator==(const CurrentProps&, const CurrentProps&) = default;
    };
    CurrentProps current_props() const;

    /// Returns the groups to which these entities belong, except groups with a member on a locked
    /// layer.
    std::set<std::uint32_t> group_ids_of(const std::vector<EntityIndex>& indices) const;
    /// Returns the entities for which `accept` is true. Calls it on several threads at once.
    std::vector<EntityIndex> indices_matching(
        const std::function<bool(const Entity&)>& accept) const;
    /// Returns these indices without those of empty slots and of objects on locked layers. Keeps
    /// their order, and indices that occur twice.
    std::vector<EntityIndex> unlocked_only(const std::vector<EntityIndex>& indices) const;
    std::size_t count_locked(const std::vector<EntityIndex>& indices) const;
    /// Returns the lowest and the highest draw order of all objects. The lowest is at most 0, and
    /// the highest at least 0.
    std::pair<std::int64_t, std::int64_t> draw_orders() const;
    struct AuditFinding {
        EntityIndex index;
        std::string problem;  // end of a sentence, such as "is empty text"
    };
    /// Returns a line for each of the first `limit` findings, such as "  Object 12 is empty text."
    std::vector<std::string> audit_report_lines(std::span<const AuditFinding> findings,
                                                std::size_t limit) const;

    // --- changes without undo, for file readers and `EditContext` ---
    EntityIndex push_entity(Entity entity);
    /// Adds many entities, on all cores. They must have ids already.
    void push_entities(std::vector<Entity> many);
    std::optional<Entity> put_slot(std::size_t index, std::optional<Entity> entity);
    std::uint32_t layer_index_or_add(std::string_view name);
    struct NewCurrentProps {
        std::optional<Color> color;
        std::optional<std::uint8_t> lt;
        std::optional<std::int16_t> lw;
    };
    void set_current_props(const NewCurrentProps& props);
    /// Removes references by which blocks contain themselves. Returns the names of the blocks that
    /// it has changed.
    std::vector<std::string> remove_self_references();
    /// Returns the next id or number after `value`; `value` itself if it is the largest possible
    /// one.
    static std::uint64_t after(std::uint64_t value) { return value + 1 == 0 ? value : value + 1; }
};

/// Returns the layers with these names, regardless of letter case.
LayerSet layers_named(std::span<const Layer> layers, const std::vector<std::string>& names);

/// Whether an entity shows. It doesn't if it is hidden, if it has the property "dxfInvisible", or
/// if its layer is off, frozen, among `hidden_layers` or, with `plotting`, not to be plotted.
///
/// If the entity's layer index is beyond the table, `stray_layer_shows` decides: if true, the
/// entity shows; if false, it follows the first layer.
bool entity_shows(const Entity& entity, std::span<const Layer> layers,
                  const LayerSet& hidden_layers, bool plotting, bool stray_layer_shows);

}  // namespace quv
