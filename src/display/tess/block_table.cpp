#include "display/tess/block_table.h"

#include <algorithm>
#include <unordered_set>

#include "base/tasks.h"
#include "display/tess/block.h"
#include "display/tess/parts.h"
#include "model/blocks/blocks.h"

// Measures the blocks of a drawing: their sizes, their layers, and other facts about them.
//
// The problem: this takes seconds for a large attached drawing. So after an edit, only those blocks
// may be measured again that have changed, or that contain a changed block.
//
// The steps, in the constructor of `BlockTable`:
// 1. For each block, list the blocks that it shows.
// 2. Sort the blocks, so that each block comes after those that it shows.
// 3. Go through the blocks in this order. The known facts about a block are still right if three
//    things are unchanged: the block itself, the numbers of the blocks that it shows, and the
//    styles on which sizes depend.
// 4. If one of them has changed, measure the block again. It then gets a new number. By this, the
//    blocks that contain it notice the change.
//
// An example: a house shows a room, and the room shows a door. The user edits the door. A tree,
// which stands elsewhere, isn't measured again.
//
//    block   shows   number before   number after
//    Door    -       1               5, since the door was edited
//    Room    Door    2               6, since Door has a new number
//    House   Room    3               7, since Room has a new number
//    Tree    -       4               4
namespace quv {

TessCache::TessCache() : state_(std::make_unique<State>()) {}
TessCache::~TessCache() = default;
TessCache::TessCache(TessCache&&) noexcept = default;
TessCache& TessCache::operator=(TessCache&&) noexcept = default;

void TessCache::clear_looks() {
    const std::lock_guard lock(state_->making);
    state_->described = nullptr;  // so the next use makes a new table, with the current styles
    state_->known.forget_what_was_drawn();
    state_->recorded = 0;
}

namespace tess {
namespace {

using Inner = std::vector<BlockFacts::Inner>;

/// Returns the names of the blocks that a block shows, each once.
Inner named_in(const Block& block) {
    std::unordered_set<std::string_view> names;
    Inner inner;
    for (const Entity& entity : block.entities) {
        const Insert* insert = entity.as<Insert>();
        if (insert && names.insert(insert->name.view()).second)
            inner.push_back({insert->name.view()});
    }
    return inner;
}

/// For each block, the indices of the blocks that it shows.
using ShownBlocks = std::vector<std::vector<std::size_t>>;
ShownBlocks places_of(std::span<const Inner> named, const std::vector<BlockMap::Entry>& entries) {
    std::unordered_map<std::string_view, std::size_t> places;
    for (std::size_t i = 0; i < entries.size(); ++i) places.emplace(entries[i].name, i);
    ShownBlocks shown(entries.size());
    for (std::size_t i = 0; i < entries.size(); ++i) {
        for (const BlockFacts::Inner& inner : named[i]) {
            const auto place = places.find(inner.name);
            if (place != places.end()) shown[i].push_back(place->second);
        }
    }
    return shown;
}

/// Returns the indices of all blocks, so that each block comes after those that it shows. If blocks
/// show each other in a circle, the one that was found first comes last.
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

const BlockMap& blocks_of(const StyleContext& styles) {
    static const BlockMap none;
    return styles.blocks ? *styles.blocks : none;
}

}  // namespace

SizeStyles::SizeStyles(const StyleContext& styles)
    : current_dim_style(styles.current_dim_style),
      dim_styles(styles.dim_styles),
      current_font(styles.current_font),
      text_fonts(styles.text_fonts),
      unit_factor(styles.drawing_unit_factor) {}

void BlockFacts::forget_what_was_drawn() const {
    recordings.clear();
    labels.clear();
    extents.clear();
    portions.clear();
}

std::shared_ptr<BlockFacts> KnownBlocks::find(const Shared<Block>& block) const {
    const auto known = known_.find(block.get());
    return known == known_.end() ? nullptr : known->second.facts;
}

void KnownBlocks::put(std::shared_ptr<BlockFacts> facts) {
    Known& known = known_[facts->block.get()];
    known.facts = std::move(facts);
}

void KnownBlocks::learn_from(const KnownBlocks& others) {
    for (const auto& [block, known] : others.known_) {
        const MeasuredBlock& measured = *known.facts;
        const auto own = find(measured.block);
        if (!own || own->number != measured.number) put(std::make_shared<BlockFacts>(measured));
    }
}

void KnownBlocks::forget_what_was_drawn() const {
    for (const auto& [block, known] : known_) known.facts->forget_what_was_drawn();
}

void KnownBlocks::forget_old(const BlockMap& now) {
    constexpr int most_changes = 20;
    for (const BlockMap::Entry& entry : now) known_[entry.block.get()].changes_ago = -1;
    for (auto& [block, known] : known_) {
        if (++known.changes_ago == 1) known.facts->forget_what_was_drawn();
    }
    std::erase_if(known_, [&](const auto& one) { return one.second.changes_ago > most_changes; });
}

BlockTable::BlockTable(const StyleContext& styles, KnownBlocks& known)
    : blocks_(blocks_of(styles)) {
    const auto& entries = blocks_.entries();
    facts_.reserve(entries.size());
    std::vector<Inner> named;
    for (const BlockMap::Entry& entry : entries) {
        const auto facts = known.find(entry.block);
        named.push_back(facts ? facts->inner : named_in(*entry.block));
    }
    const auto sizes = std::make_shared<const SizeStyles>(styles);
    const AnnotationScale annotation_scale{styles.anno_scale, styles.all_anno_scales};
    const auto is_as_large = [&](const BlockFacts& facts) {
        return (facts.sizes == sizes || *facts.sizes == *sizes) &&
               (!facts.annotative || facts.annotation_scale == annotation_scale);
    };
    for (const std::size_t i : inner_blocks_first(places_of(named, entries))) {
        for (BlockFacts::Inner& inner : named[i]) {
            const BlockFacts* there = find(inner.name);
            inner.number = there ? there->number : 0;
        }
        std::shared_ptr<BlockFacts> facts = known.find(entries[i].block);
        if (!facts || facts->inner != named[i] || !is_as_large(*facts))
            known.put(facts = measure(entries[i].block, std::move(named[i]), styles));
        facts->sizes = sizes;
        facts->annotation_scale = annotation_scale;
        facts_.emplace(entries[i].name, std::move(facts));
    }
}

void BlockMeasures::add(const BlockMeasures& more) {
    box.add(more.box);
    reach.add(more.reach);
    levels = std::max(levels, more.levels);
    nearest = std::min(nearest, more.nearest);
    has_texts |= more.has_texts;
    text_reach = std::max(text_reach, more.text_reach);
    slanted_text_reach = std::max(slanted_text_reach, more.slanted_text_reach);
    has_wipeout |= more.has_wipeout;
    annotative |= more.annotative;
    layers.add(more.layers);
    weight += more.weight;
    areas += more.areas;
    arrows |= more.arrows;
    lowest = std::min(lowest, more.lowest);
    highest = std::max(highest, more.highest);
    max_depth = std::max(max_depth, more.max_depth);
}

/// Measures a block. Uses all cores, because a large attached drawing is a single block.
std::shared_ptr<BlockFacts> BlockTable::measure(const Shared<Block>& block,
                                                std::vector<BlockFacts::Inner> inner,
                                                const StyleContext& around) const {
    static std::atomic<std::uint64_t> last_number = 0;
    const BlockStyles inside(*block, around);
    const StyleContext& styles = *inside;
    auto measured = std::make_shared<BlockFacts>();
    BlockFacts& facts = *measured;
    facts.block = block;
    facts.number = ++last_number;
    for (const BlockFacts::Inner& shown : inner) {
        if (shown.number > 0) facts.rank = std::max(facts.rank, find(shown.name)->rank + 1);
    }
    facts.inner = std::move(inner);
    const std::vector<Entity>& entities = block->entities;
    constexpr std::size_t slice = 4096;
    std::vector<BlockMeasures> some((entities.size() + slice - 1) / slice);
    tasks::for_each_index(some.size(), [&](std::size_t k) {
        for (std::size_t i = k * slice; i < std::min((k + 1) * slice, entities.size()); ++i) {
            measure(entities[i], styles, facts, some[k]);
        }
    });
    for (const BlockMeasures& more : some) facts.add(more);
    find_depths(facts, styles);
    return measured;
}

void BlockTable::find_depths(BlockFacts& facts, const StyleContext& inside) const {
    if (!(facts.lowest < facts.highest) && facts.max_depth == 0) return;
    const DepthInput depth_input(*facts.block, inside,
                                 [&](const Entity& entity) { return shown_by(entity, facts); });
    std::vector<Depth>& depths = facts.objects->depths;
    depths = depths_of(depth_input.objects, depth_input.boxes, false);
    facts.max_depth = depth_input.max_depth(depths);
}

/// Returns the block that an entity in the block `around` shows. Returns null if the entity isn't a
/// block reference, or if its block contains `around`.
const BlockFacts* BlockTable::shown_by(const Entity& entity, const BlockFacts& around) const {
    const Insert* insert = entity.as<Insert>();
    const BlockFacts* inner = insert ? find(insert->name.view()) : nullptr;
    return inner && inner->rank < around.rank ? inner : nullptr;
}

namespace {

bool runs_aslant(double angle) { return std::abs(std::remainder(angle, pi / 2)) > 1e-9; }

void measure_text_reach(const Entity& entity, const StyleContext& styles, BlockMeasures& measured) {
    if (!carries_text(entity.kind()) || entity.table()) return;
    std::vector<TextLabel> labels;
    collect_labels(entity, styles, 0, labels);
    for (const TextLabel& label : labels) {
        const auto more_lines = static_cast<double>(std::ranges::count(label.text.view(), '\n'));
        const double height = label.height * (1 + Text::line_pitch * more_lines);
        const double reach = height + distance(label.p, label.anchor.value_or(label.p));
        measured.text_reach = std::max(measured.text_reach, reach);
        if (runs_aslant(label.rotation))
            measured.slanted_text_reach = std::max(measured.slanted_text_reach, reach);
    }
}

void measure_text_reach(const Insert& insert, const BlockFacts* inner, BlockMeasures& measured) {
    if (!inner) return;
    const double growth = std::sqrt(std::abs(insert.sx * insert.sy));
    const bool turns = insert.arr || runs_aslant(insert.rot);
    measured.text_reach = std::max(measured.text_reach, growth * inner->text_reach);
    measured.slanted_text_reach =
        std::max(measured.slanted_text_reach,
                 growth * (turns ? inner->text_reach : inner->slanted_text_reach));
}

}  // namespace

void BlockTable::measure(const Entity& entity, const StyleContext& styles, const BlockFacts& whole,
                         BlockMeasures& measured) const {
    measured.layers.add(entity.layer);
    const Insert* insert = entity.as<Insert>();
    const BlockFacts* inner = shown_by(entity, whole);
    measured.lowest = std::min(measured.lowest, entity.dorder);
    measured.highest = std::max(measured.highest, entity.dorder);
    if (!insert) {
        measured.nearest = 0;
        measured.has_wipeout |= is_or_has_wipeout(entity, nullptr);
        measured.annotative |= follows_annotation_scale(entity, nullptr);
        const double weight = weight_of(entity, nullptr, styles);
        measured.weight += weight;
        if (fills_area(entity, nullptr)) measured.areas += weight;
        const BBox box = bounds(entity, styles);
        measured.box.add(box);
        measured.reach.add(reach(entity, nullptr, styles, box));
        measured.has_texts |= carries_text(entity.kind());
        measure_text_reach(entity, styles, measured);
        measured.arrows |= has_arrows(entity, nullptr);
        return;
    }
    measured.annotative |= follows_annotation_scale(entity, inner);
    measured.weight += weight_of(entity, inner, styles);
    int below = 0;
    if (inner) {
        measured.areas += inner->areas;
        measured.max_depth = std::max(measured.max_depth, inner->max_depth);
        below = inner->levels;
        measured.nearest = std::min(measured.nearest, inner->nearest + 1);
        measured.has_texts |= inner->has_texts;
        measured.arrows |= inner->arrows;
        measured.has_wipeout |= inner->has_wipeout;
        measured.layers.add(inner->layers);
    }
    measured.levels = std::max(measured.levels, std::min(below + 1, deepest_reference + 1));
    if (const Shown shown(entity, styles); shown) {
        const BBox box = reference_box(*shown->as<Insert>(), inner);
        measure_text_reach(*shown->as<Insert>(), inner, measured);
        measured.box.add(box);
        measured.reach.add(reach(entity, inner, styles, box));
    }
}

bool shows_anything(const Insert& reference, const StyleContext& styles, int depth) {
    const BlockFacts* facts = block_table(styles).find(reference.name.view());
    return facts && depth + facts->nearest <= deepest_reference;
}

const std::shared_ptr<const BlockTable>& shared_block_table(const StyleContext& styles) {
    TessCache::State& state = styles.cache->state();
    const BlockMap& blocks = blocks_of(styles);
    const void* place = &blocks.entries();
    if (state.described.load(std::memory_order_acquire) == place) return state.table;
    const std::lock_guard lock(state.making);
    if (state.described.load(std::memory_order_relaxed) == place) return state.table;
    auto table = std::make_shared<const BlockTable>(styles, state.known);
    if (!state.table || !state.table->blocks().same(blocks)) state.known.forget_old(blocks);
    state.table = std::move(table);
    state.described.store(place, std::memory_order_release);
    return state.table;
}

void learn_blocks(TessCache& cache, TessCache& from) {
    cache.state().known.learn_from(from.state().known);
}

const BlockTable& block_table(const StyleContext& styles) { return *shared_block_table(styles); }

const BlockFacts* shown_block(const Entity& entity, const StyleContext& styles) {
    const Insert* insert = entity.as<Insert>();
    return insert ? block_table(styles).find(insert->name.view()) : nullptr;
}

}  // namespace tess
}  // namespace quv
