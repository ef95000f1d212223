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

// One drawing as a plain value. Copying it is cheap: entities, blocks and
// settings are shared until one of the copies changes them.
namespace quv {

struct Layer {
    Props kept;  // "transparency" and whatever an imported layer brought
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

/// A block definition. Never changed in place: an edit stores a new one.
struct Block {
    std::vector<Entity> entities;
    P base;
    Props kept;
};

/// Block definitions by name, in the order in which they came.
class BlockMap {
  public:
    struct Entry {
        std::string name;
        Shared<Block> block;
    };
    const Block* find(std::string_view name) const;
    const Shared<Block>* shared(std::string_view name) const;
    /// An existing name keeps its place.
    void put(std::string_view name, Shared<Block> block);
    bool erase(std::string_view name);
    /// Whether both are one and the same table, without looking into it.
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

/// Whether block `from` is `target` or shows it, at any depth.
bool block_reaches(const BlockMap& blocks, std::string_view from, std::string_view target);

/// Whether an entity hides what lies below: a wipeout, or a reference to a block that
/// shows one at any depth.
bool covers(const Entity& entity, const BlockMap& blocks);

/// A copy of a definition for another drawing: layers by `layer_map` (an index
/// beyond it becomes `other_layer`), references renamed where `names` says so.
using BlockNames = std::map<std::string, std::string, std::less<>>;
Block copy_remapped(const Block& block, std::span<const std::uint32_t> layer_map,
                    std::uint32_t other_layer, const BlockNames& names);

struct Viewport {
    std::vector<std::string> frozen_layers;
    std::optional<std::vector<P>> clip;
    double x1 = 0, y1 = 0, x2 = 0, y2 = 0;  // on the sheet, in millimetres
    double cx = 0, cy = 0;                  // the model point at its centre
    double scale = 1;                       // paper millimetres per drawing unit
    Props kept;
    bool fit = false;                // shows the whole model
    bool fitted_to_nothing = false;  // as there was none
    bool locked = false;
    friend bool operator==(const Viewport&, const Viewport&) = default;
};

/// Which sheet it is, whatever becomes of its name and its place.
using LayoutNumber = std::uint64_t;

struct Layout {
    /// Another one for each new layout. Copies keep it, such as those in the steps of UNDO.
    LayoutNumber number = next_number();
    std::optional<std::pair<double, double>> custom_size;  // only with the paper "Custom"
    std::string name;
    std::string paper = "Letter";
    EntityStore entities;
    std::vector<Viewport> viewports;
    std::size_t active_viewport = 0;
    Props kept;
    bool landscape = true;

    static LayoutNumber next_number();
    /// Objects are the same when both share their pages.
    friend bool operator==(const Layout& a, const Layout& b);
};

struct Document {
    /// A new drawing: layers "0" and "Defpoints", the nine settings, no layouts.
    Document();

    std::optional<double> viewport_anno_scale;
    LayerSet hidden_layers;  // in the current view, beside those that are off or frozen
    std::string name = "Drawing1";
    EntityStore entities;
    std::vector<Layer> layers;
    BlockMap blocks;
    std::vector<Layout> layouts;
    std::uint64_t next_id = 1;
    Props settings;
    Props kept;  // "cur" and every top-level entry of the file that nobody knows
    std::uint32_t current_layer = 0;
    bool paper_space = false;

    // --- reading ---
    const Entity* entity(std::size_t index) const { return entities.at(index); }
    /// The layer of an entity; an index beyond the table means the first layer.
    const Layer& layer_of(const Entity& entity) const { return layers[layer_index(entity)]; }
    /// The index of that layer.
    std::uint32_t layer_index(const Entity& entity) const {
        return entity.layer < layers.size() ? entity.layer : 0;
    }
    bool is_locked(std::size_t index) const;
    bool is_visible(const Entity& entity) const;
    /// Millimetres per drawing unit; 1 on paper.
    double unit_factor() const;
    /// The same for the objects of a block.
    double unit_factor(const Block& block) const;
    /// Of the viewport that is being edited, else of the drawing; above 0, and 1 on paper.
    double annotation_scale() const;

    struct CurrentProps {
        Color color;
        std::uint8_t lt = linetype::by_layer;
        std::int16_t lw = lineweight::by_layer;
        friend bool operator==(const CurrentProps&, const CurrentProps&) = default;
    };
    CurrentProps current_props() const;

    /// Groups of these entities that have no member on a locked layer.
    std::set<std::uint32_t> group_ids_of(const std::vector<EntityIndex>& indices) const;
    /// Asks `accept` on all cores at once.
    std::vector<EntityIndex> indices_matching(
        const std::function<bool(const Entity&)>& accept) const;
    /// Without empty slots and objects on locked layers; order and doubles stay.
    std::vector<EntityIndex> unlocked_only(const std::vector<EntityIndex>& indices) const;
    std::size_t count_locked(const std::vector<EntityIndex>& indices) const;
    /// The lowest and the highest draw order, and 0.
    std::pair<std::int64_t, std::int64_t> draw_orders() const;
    struct AuditFinding {
        EntityIndex index;
        std::string problem;  // "is empty text"
    };
    /// A line for each of the first `limit` findings: "  Object 12 is empty text."
    std::vector<std::string> audit_report_lines(std::span<const AuditFinding> findings,
                                                std::size_t limit) const;

    // --- changing without undo: for readers, and below the edit context ---
    EntityIndex push_entity(Entity entity);
    /// Many at once, on all cores. They have ids.
    void push_entities(std::vector<Entity> many);
    std::optional<Entity> put_slot(std::size_t index, std::optional<Entity> entity);
    std::uint32_t layer_index_or_add(std::string_view name);
    struct NewCurrentProps {
        std::optional<Color> color;
        std::optional<std::uint8_t> lt;
        std::optional<std::int16_t> lw;
    };
    void set_current_props(const NewCurrentProps& props);
    /// Drops references by which blocks contain themselves; the repaired names.
    std::vector<std::string> remove_self_references();
    /// The next id or number after `value`, staying at the largest one.
    static std::uint64_t after(std::uint64_t value) { return value + 1 == 0 ? value : value + 1; }
};

/// The layers of these names, whatever their capitals.
LayerSet layers_named(std::span<const Layer> layers, const std::vector<std::string>& names);

/// Whether an entity shows: not hidden, not "dxfInvisible", its layer on, thawed,
/// plotted when plotting, and not among the hidden layers of the view.
/// `stray_layer_shows` says what an index beyond the layer table means: shown as
/// it is (styles), or judged by the first layer (documents).
bool entity_shows(const Entity& entity, std::span<const Layer> layers,
                  const LayerSet& hidden_layers, bool plotting, bool stray_layer_shows);

}  // namespace quv
