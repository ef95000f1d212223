/*
 * Keeps search results for each page of the model, for all sheets together, for each block, and
 * for the final list of layers. Queries fill in what is missing and reuse the rest. Most results
 * don't notice edits, so follow() must be called after each edit and before the next query. Only
 * the results for blocks are checked when they are used.
 */
#include "model/upkeep/usage.h"

#include <algorithm>
#include <set>

#include "base/tasks.h"

namespace quv {

void Usage::follow(const Changes& changes) {
    if (changes.everything) *this = {};
    for (const EntityIndex slot : changes.slots) {
        const std::size_t page = slot / EntityStore::page_size;
        // Slots beyond the known pages need nothing, since look_at_pages() adds those pages
        // without a result.
        if (page < pages_.size()) pages_[page].reset();
    }
    if (changes.layouts) sheets_.reset();
    // The stored blocks are left alone, as use_of_block() notices a replaced block by itself.
    if (!changes.slots.empty() || changes.layouts || changes.blocks || changes.layers) {
        layers_.reset();
    }
}

Usage::Use Usage::use_of(std::span<const Entity> entities) {
    Use use;
    const auto note = [](auto& list, const auto& value) {  // skips a value equal to the last one
        if (list.empty() || list.back() != value) list.emplace_back(value);
    };
    for (const Entity& entity : entities) {
        if (!entity.live()) continue;
        use.hidden += entity.hidden == Entity::Hidden;
        note(use.layers, entity.layer);
        if (const Insert* insert = entity.as<Insert>()) note(use.blocks, insert->name.view());
    }
    // std::unique drops only equal neighbours, so the list is sorted first: 2, 5, 2 becomes 2, 2,
    // 5 and then 2, 5.
    const auto keep_once = [](auto& list) {
        std::ranges::sort(list);
        list.erase(std::unique(list.begin(), list.end()), list.end());
    };
    keep_once(use.layers);
    keep_once(use.blocks);
    return use;
}

void Usage::look_at_pages(const Document& document) {
    const EntityStore& entities = document.entities;
    pages_.resize(entities.page_count());
    std::vector<std::size_t> unknown;
    for (std::size_t page = 0; page < pages_.size(); ++page) {
        if (!pages_[page]) unknown.push_back(page);
    }
    tasks::for_each_index(unknown.size(), [&](std::size_t i) {
        // Each call writes only to its own page. Afterwards each page has a result, so callers can
        // dereference them all.
        pages_[unknown[i]] = use_of(entities.page(unknown[i])->slots);
    });
}

const Usage::Use& Usage::use_of_sheets(const Document& document) {
    if (sheets_) return *sheets_;
    sheets_ = Use();
    for (const Layout& layout : document.layouts) {
        for (std::size_t page = 0; page < layout.entities.page_count(); ++page) {
            const Use use = use_of(layout.entities.page(page)->slots);
            // The joined lists can hold repeats from several pages, which layers() tolerates.
            // `hidden` stays 0 here, because hidden_objects() counts only in `pages_`.
            sheets_->layers.insert(sheets_->layers.end(), use.layers.begin(), use.layers.end());
            sheets_->blocks.insert(sheets_->blocks.end(), use.blocks.begin(), use.blocks.end());
        }
    }
    return *sheets_;
}

const Usage::Use& Usage::use_of_block(const Shared<Block>& block, const std::string& name) {
    BlockUse& known = blocks_[name];
    if (!known.block.same(block)) known = {block, use_of(block->entities)};
    return known.use;
}

std::size_t Usage::hidden_objects(const Document& document) {
    look_at_pages(document);
    std::size_t hidden = 0;
    for (const std::optional<Use>& page : pages_) hidden += page->hidden;
    return hidden;
}

const std::vector<bool>& Usage::layers(const Document& document) {
    if (layers_) return *layers_;
    look_at_pages(document);
    std::vector<bool>& used = layers_.emplace(document.layers.size());
    std::set<std::string> met;
    std::vector<std::string> waiting;
    const auto note = [&](const Use& use) {
        for (const std::uint32_t layer : use.layers) {
            // A layer index beyond the list has no flag, so it is passed over.
            if (layer < used.size()) used[layer] = true;
        }
        for (const std::string& name : use.blocks) {
            // `met` lets each block wait only once, so blocks that contain each other can't keep
            // the loop below running.
            if (met.insert(name).second) waiting.push_back(name);
        }
    };
    for (const std::optional<Use>& page : pages_) note(*page);
    note(use_of_sheets(document));
    while (!waiting.empty()) {
        const std::string name = std::move(waiting.back());
        waiting.pop_back();
        if (const Shared<Block>* block = document.blocks.shared(name))
            note(use_of_block(*block, name));
    }
    return used;
}

}  // namespace quv
