/*
 * Answers questions about single blocks, and prepares blocks and names for new ones. Facts about a
 * block beyond its objects, such as its link to an attached file or its paper flag, are values in
 * `kept`, and many of the tests differ only in the keys they look for. Names carry meaning too:
 * the part before a '|' can be the name of an attached drawing. To find a free name, the names in
 * use are gathered first, and then candidates are compared with them.
 */
#include "model/blocks/blocks.h"

#include <algorithm>
#include <set>

#include "base/letters.h"
#include "base/text.h"
#include "model/every_entity.h"
#include "model/stored_names.h"

namespace quv::blocks {

bool is_listed(std::string_view name) {
    // Without a '|', `rfind` returns npos. Adding 1 wraps this to 0, so the whole name stays.
    name.remove_prefix(name.rfind('|') + 1);  // "plan|*A1" counts as "*A1"
    return !name.starts_with('*') && !name.starts_with("A$C");
}

std::vector<std::string> listed_names(const BlockMap& blocks) {
    std::vector<std::string> names;
    for (const BlockMap::Entry& entry : blocks) {
        if (is_listed(entry.name)) names.push_back(entry.name);
    }
    return names;
}

const BlockMap::Entry* find_typed(const BlockMap& blocks, std::string_view typed) {
    // Spaces are trimmed only if no block has the typed name as it stands, so a block whose name
    // really begins or ends with a space can still be found.
    const std::string_view name = blocks.find(typed) ? typed : trim(typed);
    const std::vector<BlockMap::Entry>& entries = blocks.entries();
    const auto found = find_name(entries, name, &BlockMap::Entry::name);
    return found == entries.end() ? nullptr : &*found;
}

namespace {
constexpr std::string_view for_paper_key = "forPaper";
}

Block made_in(const Document& place) {
    Block block;
    store_paper_flag(block, place.paper_space);
    return block;
}

bool is_for_paper(const Block& block) { return block.kept.is_true(for_paper_key); }

bool stores_paper_flag(const Block& block) { return block.kept.has(for_paper_key); }

void store_paper_flag(Block& block, bool for_paper) {
    block.kept.set_flag(for_paper_key, for_paper);
}

bool is_of_attached(const Block& block) {
    return block.kept.has(stored::xref_path) || block.kept.has("xrefParent");
}

bool is_attached_drawing(const Block& block) {
    // A block is an attached drawing if it has one of three properties. `xref_path` is the path of
    // the attached file. "xrefFile" is this path for a drawing that is itself attached to an
    // attached drawing. "xrefBound" marks a drawing that was attached, and then bound.
    return block.kept.has(stored::xref_path) || block.kept.has("xrefFile") ||
           block.kept.has("xrefBound");
}

bool is_locked_plan(const Document& document, EntityIndex index) {
    const Entity* entity = document.entity(index);
    const Insert* insert = entity ? entity->as<Insert>() : nullptr;
    // A missing object, an object of another type and an unknown block name all end up as null
    // here, and so give false.
    const Block* block = insert ? document.blocks.find(insert->name) : nullptr;
    return block && block->kept.has(stored::xref_path) && document.is_locked(index);
}

bool is_still_attached(const BlockMap& blocks, const Block& block) {
    if (block.kept.has(stored::xref_path)) return true;
    // A block that came with an attached drawing names it in "xrefParent". That value alone
    // doesn't show whether the drawing was bound since, so the path of the parent decides.
    const Block* attached = blocks.find(block.kept.text("xrefParent").value_or(""));
    return attached && attached->kept.has(stored::xref_path);
}

bool is_still_attached(const BlockMap& blocks, const Layer& layer) {
    const std::string_view name = layer.name;  // such as "plan|Walls" from the attached "plan"
    // Attached drawings can be nested, so each part that ends before a '|' is tried: for
    // "a|b|Walls" first "a", then "a|b".
    for (std::size_t end = name.find('|'); end != name.npos; end = name.find('|', end + 1)) {
        const Block* attached = blocks.find(name.substr(0, end));
        if (attached && attached->kept.has(stored::xref_path)) return true;
    }
    return false;
}

std::string free_name(const Document& document, std::span<const Entity> objects,
                      std::string_view start, std::size_t first) {
    using Names = std::set<std::string, std::less<>>;
    const auto note = [&](const Entity& entity, Names& names) {
        const Insert* insert = entity.as<Insert>();
        // Other names can't clash with the series, so they aren't collected.
        if (insert && insert->name.view().starts_with(start)) names.insert(insert->name.str());
    };
    std::vector<Names> taken = look_through<Names>(
        document,
        [&](const Entity& entity, const EntitySpan&, Names& names) { note(entity, names); });
    // The given objects may not be in the drawing yet, so their names go into one more set beside
    // those from the drawing.
    Names& more = taken.emplace_back();
    for (const Entity& entity : objects) note(entity, more);
    return next_free_name(
        start,
        [&](const std::string& name) {
            return document.blocks.find(name) ||
                   std::ranges::any_of(taken,
                                       [&](const Names& names) { return names.contains(name); });
        },
        first);
}

void set_objects(Block& block, std::vector<Entity> objects) {
    // In most blocks all objects have the same draw order, and need no sorting.
    if (!std::ranges::is_sorted(objects, {}, &Entity::dorder)) {
        // The sort must be stable: objects with equal draw order keep the sequence in which they
        // were passed.
        std::ranges::stable_sort(objects, {}, &Entity::dorder);
    }
    for (Entity& entity : objects) entity.hidden = Entity::Shown;
    block.entities = std::move(objects);
}

// Answers are kept by name and not updated, so an instance must not be used any more once the
// blocks have changed. It holds only a reference to the map and a view of the target name, and
// both must outlive it.
bool ShowsBlock::operator()(const Entity& entity) {
    const Insert* insert = entity.as<Insert>();
    if (!insert) return false;
    const auto [known, is_new] = known_.try_emplace(insert->name.str());
    if (is_new) known->second = block_reaches(blocks_, insert->name, target_);
    return known->second;
}

}  // namespace quv::blocks
