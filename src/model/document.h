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

// A drawing as a plain value. Copying a drawing is cheap: both copies share their entities, blocks
// and settings until one copy changes them.
namespace quv {

/// A layer. Its record in the file can have more members than this struct has fields. `kept` has
/// these other members, so that they aren't lost when the drawing is saved. Blocks, layouts and
/// other records have a `kept` for the same purpose.
struct Layer {
    Props kept;  // stored members without a field of their own, such as "transparency"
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

/// A block definition. An edit never changes a definition in place, but replaces it by a new one.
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
    /// Adds a block. A block that already has this name is replaced, and the new one takes its
    /// position in the list.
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
bool is_or_has_wipeout(const Entity& entity, const BlockMap& blocks);

/// New names of blocks by their old names.
using BlockNames = std::map<std::string, std::string, std::less<>>;
/// Copies a block definition for another drawing. `layer_map[i]` is the new index of the layer i.
/// Entities on layers beyond the end of `layer_map` go to the layer `other_layer`. References to
/// other blocks get new names from `names`.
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
    bool fit = false;                // the viewport always shows the whole model
    bool fitted_to_nothing = false;  // the model was empty when the viewport was fitted to it
    bool locked = false;
    friend bool operator==(const Viewport&, const Viewport&) = default;
};

/// Identifies a layout while the program runs. It stays the same when the layout is renamed or
/// moved.
using LayoutNumber = std::uint64_t;

struct Layout {
    /// Identifies the layout. Each new layout gets a new number. Copies of a layout, such as those
    /// in undo steps, keep the number of the original.
    LayoutNumber number = next_number();
    /// Width and height of the paper in millimetres. Absent unless `paper` is "Custom".
    std::optional<std::pair<double, double>> custom_size;
    std::string name;
    std::string paper = "Letter";
    EntityStore entities;
    std::vector<Viewport> viewports;
    std::size_t active_viewport = 0;
    Props kept;
    bool landscape = true;

    static LayoutNumber next_number();
    /// Whether two layouts are equal. Their objects count as equal only if both layouts share them
    /// in memory.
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
    /// Members of the drawing's file for which this struct has no field. They are kept for the next
    /// save. The member "cur" has the colour, linetype and lineweight of new objects.
    Props kept;
    std::uint32_t current_layer = 0;
    bool paper_space = false;  // true for an open sheet, or a block that was made on a sheet

    // --- queries ---
    const Entity* entity(std::size_t index) const { return entities.at(index); }
    /// Returns the layer of an entity. Returns the first layer if the entity's layer index is
    /// invalid.
    const Layer& layer_of(const Entity& entity) const { return layers[layer_index(entity)]; }
    /// Returns the index of the layer that `layer_of` returns.
    std::uint32_t layer_index(const Entity& entity) const {
        return entity.layer < layers.size() ? entity.layer : 0;
    }
    bool is_locked(std::size_t index) const;
    bool is_visible(const Entity& entity) const;
    /// Returns the length in millimetres of the unit in which the objects are drawn: 25.4 for
    /// inches. On paper it is 1.
    double unit_factor() const;
    /// Returns the length in millimetres of the unit in which the objects of a block are drawn. For
    /// a block that was made on a sheet it is 1.
    double unit_factor(const Block& block) const;
    /// Returns the annotation scale of the viewport through which the model is edited or, without a
    /// viewport, that of the drawing. The result is above 0. On paper it is 1.
    double annotation_scale() const;

    struct CurrentProps {
        Color color;
        std::uint8_t lt = linetype::by_layer;
        std::int16_t lw = lineweight::by_layer;
        friend bool operator==(const CurrentProps&, const CurrentProps&) = default;
    };
    CurrentProps current_props() const;

    /// Returns the numbers of the groups to which these entities belong. Leaves out groups with a
    /// member on a locked layer.
    std::set<std::uint32_t> group_ids_of(const std::vector<EntityIndex>& indices) const;
    /// Returns the indices of the entities for which `accept` returns true. Calls `accept` on
    /// several threads at once.
    std::vector<EntityIndex> indices_matching(
        const std::function<bool(const Entity&)>& accept) const;
    /// Returns `indices` without empty slots and without objects on locked layers. Keeps the order
    /// and any duplicates.
    std::vector<EntityIndex> unlocked_only(const std::vector<EntityIndex>& indices) const;
    std::size_t count_locked(const std::vector<EntityIndex>& indices) const;
    /// Returns the lowest and the highest draw order of all objects. The lowest is at most 0, and
    /// the highest at least 0.
    std::pair<std::int64_t, std::int64_t> draw_orders() const;
    struct AuditFinding {
        EntityIndex index;
        /// The error of the object, such as "is empty text". Messages put the object before it, as
        /// in "Object 12 is empty text."
        std::string problem;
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
    /// Removes the references by which blocks contain themselves, directly or through other blocks.
    /// Returns the names of the changed blocks.
    std::vector<std::string> remove_self_references();
    /// Returns the number after `value`, which is an id or another counter. Returns `value` itself
    /// if it is the largest possible number.
    static std::uint64_t number_after(std::uint64_t value) {
        return value + 1 == 0 ? value : value + 1;
    }
};

/// Returns the layers with these names, regardless of letter case.
LayerSet layers_named(std::span<const Layer> layers, const std::vector<std::string>& names);

/// Whether an entity is visible. An entity is invisible if it is hidden, if it has the property
/// "dxfInvisible", or if its layer is off, frozen or among `hidden_layers`. With `plotting`,
/// entities on layers that aren't plotted are invisible, too.
///
/// In a damaged file, an entity can have a layer index that is beyond the table of layers. If
/// `stray_layer_shows` is true, such an entity is visible. Otherwise it counts as an entity of the
/// first layer.
bool entity_shows(const Entity& entity, std::span<const Layer> layers,
                  const LayerSet& hidden_layers, bool plotting, bool stray_layer_shows);

}  // namespace quv
