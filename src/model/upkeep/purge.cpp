/*
 * Collects the references to blocks, layers or styles, and keeps what is still used or may not be
 * removed. Blocks need repeated steps, because removing one can leave the blocks inside it without
 * a user. For layers and styles, the uses are gathered once and then decide about each entry. Each
 * function edits the drawing only if it finds something to remove.
 */
#include "model/upkeep/purge.h"

#include <algorithm>
#include <map>
#include <set>

#include "base/json.h"
#include "base/letters.h"
#include "model/every_entity.h"
#include "model/layers/layer_use.h"

namespace quv::manage {
namespace {

using Names = std::set<std::string, std::less<>>;

void merge(Names& all, const std::vector<Names>& found) {
    for (const Names& names : found) all.insert(names.begin(), names.end());
}

// Doesn't look inside the blocks that it finds; remove_unused_blocks() follows those references
// itself.
Names directly_shown_blocks(std::span<const Entity> entities) {
    Names names;
    for (const Entity& entity : entities) {
        const Insert* insert = entity.live() ? entity.as<Insert>() : nullptr;
        if (insert && !names.contains(insert->name.view())) names.emplace(insert->name.view());
    }
    return names;
}

}  // namespace

// Suppose that nothing refers to block A, and only A refers to block B. Then A has no count and B
// has 1. The first pass finds A, whose removal lowers B to 0, so both go. If the model also shows
// B, its count drops from 2 to 1, and B stays.
std::size_t remove_unused_blocks(EditContext& edit, const CanRemove& can_remove) {
    const BlockMap blocks = edit.document().blocks;
    const std::vector<EntitySpan> spans = entity_spans(edit.document());
    std::vector<Names> shown(spans.size());
    tasks::for_each_index(
        spans.size(), [&](std::size_t i) { shown[i] = directly_shown_blocks(spans[i].entities); });
    // For each block: the number of ranges of entities (`EntitySpan`) that have a reference to it.
    // Such a range is a whole block, or a part of the model or of a sheet.
    std::map<std::string, std::size_t, std::less<>> users;
    std::map<std::string_view, const Names*> shown_by;  // blocks to which each block has references
    for (std::size_t i = 0; i < spans.size(); ++i) {
        for (const std::string& name : shown[i]) ++users[name];
        if (spans[i].in == EntitySpan::In::Block) shown_by[spans[i].name] = &shown[i];
    }
    std::vector<std::string_view> unused;
    const auto look_at = [&](std::string_view name) {
        const auto found = users.find(name);
        const bool used = found != users.end() && found->second > 0;
        const Block* block = blocks.find(name);
        if (!used && block && can_remove(name, *block)) unused.push_back(name);
    };
    for (const BlockMap::Entry& entry : blocks) look_at(entry.name);
    // look_at() appends to `unused` inside this loop, so the loop runs by index and also follows
    // the blocks that it adds. A block that can_remove() rejects is never followed, so its
    // references still count.
    for (std::size_t i = 0; i < unused.size(); ++i) {
        for (const std::string& name : *shown_by[unused[i]]) {
            if (--users[name] == 0) look_at(name);
        }
    }
    if (unused.empty()) return 0;
    const std::set<std::string_view> gone(unused.begin(), unused.end());
    BlockMap kept;
    for (const BlockMap::Entry& entry : blocks) {
        if (!gone.contains(entry.name)) kept.put(entry.name, entry.block);
    }
    edit.set_blocks(std::move(kept));
    return unused.size();
}

std::size_t purge_blocks(EditContext& edit) {
    return remove_unused_blocks(
        edit, [](std::string_view name, const Block&) { return !name.starts_with('*'); });
}

std::size_t purge_layers(EditContext& edit) {
    const std::vector<bool> used = layers_in_use(edit.document());
    const auto unused = static_cast<std::size_t>(std::ranges::count(used, false));
    // `used` has one flag for each layer, and false marks those to delete.
    if (unused > 0) delete_layers(edit, used);
    return unused;
}

std::size_t purge_styles(EditContext& edit, const StyleKind& kind) {
    return remove_unused_styles(edit, kind, [](std::string_view) { return true; });
}

// `kind` is compared by address below, so callers must pass text_style_kind itself, not a copy.
std::size_t remove_unused_styles(EditContext& edit, const StyleKind& kind,
                                 const std::function<bool(std::string_view name)>& can_remove) {
    const Document& document = edit.document();
    const Json* stored = document.settings.find(kind.records);
    if (!stored || !stored->is_object()) return 0;

    // Names are compared in folded form. "standard" is in the set from the start, so that style is
    // kept even if nothing refers to it.
    Names used{"standard"};
    const auto note = [&](Names& names, std::string_view name) { names.insert(folded(name)); };
    if (const auto current = document.settings.text(kind.current)) note(used, *current);
    const auto look = [&](const Entity& entity, const EntitySpan&, Names& names) {
        if (const auto own = entity.props.text(kind.current)) note(names, *own);
        const Dim* dim = entity.dim();
        if (dim && dim->style) note(names, dim->style->view());
    };
    merge(used, look_through<Names>(document, look));
    // Dimension styles refer to text styles by name. So a text style counts as used if its name
    // occurs anywhere in the records of dimension styles.
    const Json* dimensions =
        &kind == &text_style_kind ? document.settings.find(dim_style_kind.records) : nullptr;
    const std::string records = dimensions ? json_text(*dimensions) : std::string();

    Json kept = Json::object();
    for (const auto& [name, style] : stored->items()) {
        // A match inside a longer word is enough: the text style "Rom" stays if the records
        // contain "Romans".
        const bool is_used = used.contains(folded(name)) || records.find(name) != std::string::npos;
        if (is_used || !can_remove(name)) kept[name] = style;
    }
    const std::size_t removed = stored->size() - kept.size();
    if (removed > 0) edit.set_setting(kind.records, std::move(kept));
    return removed;
}

}  // namespace quv::manage
