#include "display/tess/block_table.h"

#include <algorithm>

#include "base/tasks.h"
#include "display/hatch/hatch.h"
#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/blocks/blocks.h"

namespace quv {

TessCache::TessCache() : state_(std::make_unique<State>()) {}
TessCache::~TessCache() = default;
TessCache::TessCache(TessCache&&) noexcept = default;
TessCache& TessCache::operator=(TessCache&&) noexcept = default;

void TessCache::clear() {
    const std::lock_guard lock(state_->making);
    state_->current = nullptr;
    state_->tables.clear();
    state_->coming = nullptr;
    state_->recorded = 0;
}

void TessCache::clear_looks() {
    const std::lock_guard lock(state_->making);
    const tess::BlockTable* current = state_->current;
    std::erase_if(state_->tables, [&](const auto& table) { return table.get() != current; });
    if (current) current->forget_what_was_drawn();
    state_->recorded = 0;
}

namespace tess {
namespace {

/// For each block those that it shows, each once.
using ShownBlocks = std::vector<std::vector<std::size_t>>;
ShownBlocks blocks_shown_by_each(const std::vector<BlockMap::Entry>& entries) {
    std::unordered_map<std::string_view, std::size_t> places;
    for (std::size_t i = 0; i < entries.size(); ++i) places.emplace(entries[i].name, i);
    ShownBlocks shown(entries.size());
    std::vector<std::size_t> last_shown_by(entries.size(), entries.size());
    for (std::size_t i = 0; i < entries.size(); ++i) {
        for (const Entity& entity : entries[i].block->entities) {
            const Insert* insert = entity.as<Insert>();
            const auto place = insert ? places.find(insert->name.view()) : places.end();
            if (place != places.end() && std::exchange(last_shown_by[place->second], i) != i)
                shown[i].push_back(place->second);
        }
    }
    return shown;
}

/// The blocks in an order in which every block comes after those that it shows.
/// Where blocks show each other in a circle, it breaks at the block met first.
std::vector<std::size_t> inner_blocks_first(const ShownBlocks& shown) {
    struct Step {
        std::size_t block, next;
    };
    std::vector<std::size_t> order;
    std::vector<bool> met(shown.size());
    std::vector<Step> way;
    for (std::size_t root = 0; root < shown.size(); ++root) {
        if (met[root]) continue;
        met[root] = true;
        way.push_back({root, 0});
        while (!way.empty()) {
            Step& step = way.back();
            const std::vector<std::size_t>& inner = shown[step.block];
            while (step.next < inner.size() && met[inner[step.next]]) ++step.next;
            if (step.next < inner.size()) {
                met[inner[step.next]] = true;
                way.push_back({inner[step.next], 0});
            } else {
                order.push_back(step.block);
                way.pop_back();
            }
        }
    }
    return order;
}

}  // namespace

BlockTable::BlockTable(const StyleContext& styles) {
    if (!styles.blocks) return;
    blocks_ = *styles.blocks;
    const auto& entries = blocks_.entries();
    facts_.reserve(entries.size());
    const ShownBlocks shown = blocks_shown_by_each(entries);
    for (const std::size_t i : inner_blocks_first(shown)) {
        BlockFacts& facts = measure(entries[i], *BlockStyles(*entries[i].block, styles));
        for (const std::size_t inner : shown[i]) {
            const BlockFacts* of_inner = find(entries[inner].name);
            if (of_inner && of_inner != &facts) facts.shown.push_back(of_inner);
        }
    }
}

void BlockTable::forget_what_was_drawn() const {
    for (const auto& [name, facts] : facts_) {
        facts.recordings.clear();
        facts.labels.clear();
        facts.extents.clear();
        facts.portions.clear();
    }
}

void BlockMeasures::add(const BlockMeasures& more) {
    box.add(more.box);
    reach.add(more.reach);
    levels = std::max(levels, more.levels);
    nearest = std::min(nearest, more.nearest);
    annotation |= more.annotation;
    covers |= more.covers;
    annotative |= more.annotative;
    layers.add(more.layers);
    weight += more.weight;
    areas += more.areas;
    arrows |= more.arrows;
    lowest = std::min(lowest, more.lowest);
    highest = std::max(highest, more.highest);
    steps = std::max(steps, more.steps);
}

/// An attached plan is one block, so all cores share its objects.
BlockFacts& BlockTable::measure(const BlockMap::Entry& entry, const StyleContext& styles) {
    BlockFacts& facts = facts_[entry.name];
    facts.name = entry.name;
    facts.block = entry.block;
    facts.rank = facts_.size();
    const std::vector<Entity>& entities = facts.block->entities;
    constexpr std::size_t slice = 4096;
    std::vector<BlockMeasures> some((entities.size() + slice - 1) / slice);
    tasks::for_each_index(some.size(), [&](std::size_t k) {
        for (std::size_t i = k * slice; i < std::min((k + 1) * slice, entities.size()); ++i) {
            measure(entities[i], styles, facts, some[k]);
        }
    });
    for (const BlockMeasures& more : some) facts.add(more);
    find_depths(facts, styles);
    return facts;
}

void BlockTable::find_depths(BlockFacts& facts, const StyleContext& inside) const {
    if (!(facts.lowest < facts.highest) && facts.steps == 0) return;
    const Pile pile(*facts.block, inside,
                    [&](const Entity& entity) { return shown_by(entity, facts); });
    facts.depths = depths_of(pile.objects, pile.boxes, false);
    facts.steps = pile.steps(facts.depths);
}

/// Null for a block that shows itself.
const BlockFacts* BlockTable::shown_by(const Entity& entity, const BlockFacts& around) const {
    const Insert* insert = entity.as<Insert>();
    const BlockFacts* inner = insert ? find(insert->name.view()) : nullptr;
    return inner && inner->rank < around.rank ? inner : nullptr;
}

void BlockTable::measure(const Entity& entity, const StyleContext& styles, const BlockFacts& whole,
                         BlockMeasures& measured) const {
    measured.layers.add(entity.layer);
    const Insert* insert = entity.as<Insert>();
    const BlockFacts* inner = shown_by(entity, whole);
    measured.lowest = std::min(measured.lowest, entity.dorder);
    measured.highest = std::max(measured.highest, entity.dorder);
    if (!insert) {
        measured.nearest = 0;
        measured.covers |= covers(entity, nullptr);
        measured.annotative |= follows_annotation_scale(entity, nullptr);
        const double weight = weight_of(entity, nullptr, styles);
        measured.weight += weight;
        if (fills_area(entity, nullptr)) measured.areas += weight;
        const BBox box = bounds(entity, styles);
        measured.box.add(box);
        measured.reach.add(reach(entity, nullptr, styles, box));
        measured.annotation |= carries_text(entity.kind());
        measured.arrows |= has_arrows(entity, nullptr);
        return;
    }
    measured.annotative |= follows_annotation_scale(entity, inner);
    measured.weight += weight_of(entity, inner, styles);
    int below = 0;
    if (inner) {
        measured.areas += inner->areas;
        measured.steps = std::max(measured.steps, inner->steps);
        below = inner->levels;
        measured.nearest = std::min(measured.nearest, inner->nearest + 1);
        measured.annotation |= inner->annotation;
        measured.arrows |= inner->arrows;
        measured.covers |= inner->covers;
        measured.layers.add(inner->layers);
    }
    measured.levels = std::max(measured.levels, std::min(below + 1, deepest_reference + 1));
    if (const Shown shown(entity, styles); shown) {
        const BBox box = reference_box(*shown->as<Insert>(), inner);
        measured.box.add(box);
        measured.reach.add(reach(entity, inner, styles, box));
    }
}

bool shows_anything(const Insert& reference, const StyleContext& styles, int depth) {
    const BlockFacts* facts = block_table(styles).find(reference.name.view());
    return facts && depth + facts->nearest <= deepest_reference;
}

const BlockTable& block_table(const StyleContext& styles) {
    TessCache::State& state = styles.cache->state();
    const auto fits = [&](const BlockTable* table) {
        return table && (!styles.blocks || table->describes(*styles.blocks));
    };
    if (const BlockTable* table = state.current.load(std::memory_order_acquire); fits(table)) {
        return *table;
    }
    const std::lock_guard lock(state.making);
    if (const BlockTable* table = state.current.load(std::memory_order_relaxed); fits(table)) {
        return *table;
    }
    state.tables.push_back(styles.blocks && fits(state.coming.get())
                               ? std::move(state.coming)
                               : std::make_unique<const BlockTable>(styles));
    state.current.store(state.tables.back().get(), std::memory_order_release);
    return *state.tables.back();
}

}  // namespace tess
}  // namespace quv
