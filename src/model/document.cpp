/*
 * Implements the queries of a document and the changes that bypass undo. Entities sit in slots of
 * a paged store and refer to their layer by index, so the queries have to cope with empty slots,
 * and `entity_shows` also with an index beyond the layer list. Layer 0, which the constructor adds
 * first, stands in for such an index there. Methods that add entities also raise `next_id`, so
 * that later objects don't get an id already in use.
 */
#include "model/document.h"

#include <algorithm>
#include <atomic>
#include <tuple>
#include <unordered_set>

#include "base/json.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "model/blocks/blocks.h"
#include "model/layers/layer_names.h"
#include "model/settings.h"
#include "model/units.h"

namespace quv {

namespace {

Props initial_settings() {
    return Props(JsonMap{{"grid", 10.0},
                         {"snap", 10.0},
                         {"textH", 2.5},
                         {"dimScale", 1.0},
                         {"prec", 2.0},
                         {"dimTxt", 2.5},
                         {"dimArr", 2.5},
                         {"dimGap", 0.625},
                         {"dimExt", 1.25}});
}

/// Returns the groups to which the entities at these indices belong.
std::set<std::uint32_t> groups_among(const EntityStore& entities,
                                     const std::vector<EntityIndex>& indices) {
    // Group 0 means that an entity has no group. The hash set absorbs the many repeats, and only
    // the distinct groups are sorted into the result.
    std::unordered_set<std::uint32_t> found;
    for (const EntityIndex index : indices) {
        const Entity* entity = entities.at(index);
        if (entity && entity->group != 0) found.insert(entity->group);
    }
    return {found.begin(), found.end()};
}

}  // namespace

Document::Document() : settings(initial_settings()) {
    layers.push_back({.name = "0"});
    // With `plot` off, objects on this layer show on the screen, but `entity_shows` rejects them
    // when plotting.
    layers.push_back({.name = "Defpoints", .plot = false});
}

// --- queries -----------------------------------------------------------------

LayerSet layers_named(std::span<const Layer> layers, const std::vector<std::string>& names) {
    LayerSet named;
    if (names.empty()) return named;
    for (const auto& layer : layer_names::find_each(layers, names)) {
        if (layer) named.add(*layer);
    }
    return named;
}

bool entity_shows(const Entity& entity, std::span<const Layer> layers,
                  const LayerSet& hidden_layers, bool plotting, bool stray_layer_shows) {
    if (entity.hidden != Entity::Shown || entity.props.is_true("dxfInvisible")) return false;
    const bool stray = entity.layer >= layers.size();
    // This also returns for an empty layer list, which keeps `layers[index]` below in range. With
    // three layers, an entity on layer 7 either shows at once or is judged by layer 0, depending
    // on `stray_layer_shows`.
    if (stray && (stray_layer_shows || layers.empty())) return true;
    const std::uint32_t index = stray ? 0 : entity.layer;
    const Layer& layer = layers[index];
    return layer.shown() && (layer.plot || !plotting) && !hidden_layers.contains(index);
}

bool Document::is_visible(const Entity& entity) const {
    return entity_shows(entity, layers, hidden_layers, false, false);
}

bool Document::is_locked(std::size_t index) const {
    const Entity* found = entity(index);
    // An empty slot counts as not locked.
    return found && layer_of(*found).locked;
}

double Document::unit_factor() const {
    if (paper_space) return 1;
    return units::mm_per_unit(UnitFormat::from_settings(settings).unit);
}

// Here the block decides whether the unit is that of paper, whatever space is current.
double Document::unit_factor(const Block& block) const {
    if (blocks::is_for_paper(block)) return 1;
    return units::mm_per_unit(UnitFormat::from_settings(settings).unit);
}

double Document::annotation_scale() const {
    if (paper_space) return 1;
    const double scale = viewport_anno_scale.value_or(setting::number(settings, "annoScale"));
    // The order of the arguments matters: if `scale` is not a number, the comparison fails and
    // `std::max` returns its first argument. The result is therefore never below `above_zero`.
    return std::max(setting::above_zero, scale);
}

Document::CurrentProps Document::current_props() const {
    const Json* current = kept.find("cur");
    CurrentProps props;
    props.color = Color::from_json(json_member(current, "color"));
    // The linetype is stored by name, and without a readable name `props.lt` keeps its default.
    if (const auto name = json_as_text(json_member(current, "lt"))) {
        props.lt = linetype::index_from_name(*name);
    }
    props.lw = lineweight::from_json(json_member(current, "lw"), lineweight::by_layer);
    return props;
}

std::set<std::uint32_t> Document::group_ids_of(const std::vector<EntityIndex>& indices) const {
    std::set<std::uint32_t> groups = groups_among(entities, indices);
    if (groups.empty()) return groups;
    // One member on a locked layer rules out the whole group, even if that member isn't among
    // `indices`. Hence all entities are searched, which the early return avoids when there are no
    // groups.
    entities.for_each([&](EntityIndex, const Entity& entity) {
        if (entity.group != 0 && layer_of(entity).locked) groups.erase(entity.group);
    });
    return groups;
}

std::vector<EntityIndex> Document::indices_matching(
    const std::function<bool(const Entity&)>& accept) const {
    return entities.indices_where(accept);
}

// Keeps the order and any repeats of `indices`, but drops empty slots along with locked objects.
std::vector<EntityIndex> Document::unlocked_only(const std::vector<EntityIndex>& indices) const {
    std::vector<EntityIndex> kept_indices;
    for (const EntityIndex index : indices) {
        const Entity* found = entity(index);
        if (found && !layer_of(*found).locked) kept_indices.push_back(index);
    }
    return kept_indices;
}

std::size_t Document::count_locked(const std::vector<EntityIndex>& indices) const {
    return std::ranges::count_if(indices, [&](EntityIndex index) { return is_locked(index); });
}

std::pair<std::int64_t, std::int64_t> Document::draw_orders() const {
    std::vector<std::pair<std::int64_t, std::int64_t>> of_pages(entities.page_count());
    // Each call writes only to the entry of its own page, so calls that run at the same time need
    // no lock. The entries are combined afterwards.
    tasks::for_each_index(of_pages.size(), [&](std::size_t number) {
        auto& [lowest, highest] = of_pages[number];
        for (const Entity& slot : entities.page(number)->slots) {
            if (!slot.live()) continue;
            lowest = std::min<std::int64_t>(lowest, slot.dorder);
            highest = std::max<std::int64_t>(highest, slot.dorder);
        }
    });
    // Both limits start at 0, here and for each page, so the range always includes 0. Orders 5 and
    // 9 give 0 and 9, and a document without entities gives 0 and 0.
    std::int64_t lowest = 0, highest = 0;
    for (const auto& page : of_pages) {
        lowest = std::min(lowest, page.first);
        highest = std::max(highest, page.second);
    }
    return {lowest, highest};
}

std::vector<std::string> Document::audit_report_lines(std::span<const AuditFinding> findings,
                                                      std::size_t limit) const {
    std::vector<std::string> lines;
    // `first` must not be asked for more elements than the span has, hence the smaller of the two
    // numbers. A finding whose slot is now empty is reported with id 0.
    for (const AuditFinding& finding : findings.first(std::min(limit, findings.size()))) {
        const Entity* found = entity(finding.index);
        lines.push_back(message("  Object {} {}.", found ? found->id : 0, finding.problem));
    }
    return lines;
}

LayoutNumber Layout::next_number() {
    static std::atomic<LayoutNumber> last = 0;
    // Numbers start at 1, and the atomic increment keeps them distinct even if several threads
    // create layouts.
    return ++last;
}

bool operator==(const Layout& a, const Layout& b) {
    const auto rest = [](const Layout& l) {
        // The tuple holds references, so nothing is copied. A new field of `Layout` has to be
        // added here, or layouts that differ only in it compare as equal.
        return std::tie(l.number, l.custom_size, l.name, l.paper, l.viewports, l.active_viewport,
                        l.kept, l.landscape);
    };
    return a.entities.same(b.entities) && rest(a) == rest(b);
}

// --- changes without undo ----------------------------------------------------

EntityIndex Document::push_entity(Entity entity) {
    // An id of 0 asks for a new one. An entity that brings its own id keeps it, and `next_id`
    // moves past it but never goes down.
    if (entity.id == 0) entity.id = next_id;
    next_id = std::max(next_id, number_after(entity.id));
    return entities.append(std::move(entity));
}

void Document::push_entities(std::vector<Entity> many) {
    // Unlike `push_entity`, this gives out no ids, so the entities must already have theirs. The
    // loop has to come before the move, which takes the entities away.
    for (const Entity& entity : many) next_id = std::max(next_id, number_after(entity.id));
    entities.append_all(std::move(many));
}

std::optional<Entity> Document::put_slot(std::size_t index, std::optional<Entity> entity) {
    return entities.put(index, std::move(entity));
}

std::uint32_t Document::layer_index_or_add(std::string_view name) {
    const auto found = std::find_if(layers.begin(), layers.end(),
                                    [name](const Layer& layer) { return layer.name == name; });
    // The index is taken before a layer is added, since adding can invalidate `found`. If no name
    // matches exactly, it equals the old number of layers, which is where the new layer goes.
    const auto index = static_cast<std::uint32_t>(found - layers.begin());
    if (found == layers.end()) layers.emplace_back().name = name;
    return index;
}

void Document::set_current_props(const NewCurrentProps& props) {
    const Json* present = kept.find("cur");
    // Works on a copy of the stored object, so properties that `props` leaves unset keep their
    // values. A stored value that isn't an object is replaced by a new one.
    Json current = present && present->is_object() ? *present : Json::object();
    if (props.color) current["color"] = props.color->to_json();
    if (props.lt) current["lt"] = linetype::name(*props.lt);
    if (props.lw) current["lw"] = lineweight::to_json(*props.lw);
    kept.set("cur", std::move(current));
}

}  // namespace quv
