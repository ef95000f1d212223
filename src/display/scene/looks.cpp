#include <algorithm>

#include "display/scene/state.h"
#include "model/settings.h"

// Lets several scenes show one drawing with different hidden layers and annotation scales, as
// viewports do. If a chunk would look the same in two scenes, both scenes share it.
namespace quv {
namespace {

/// Returns a chunk with the same entities for other settings of a view. The new chunk is
/// tessellated when it comes into view.
std::shared_ptr<SceneChunk> blank_copy(const SceneChunk& chunk, SceneLook look) {
    auto copy = std::make_shared<SceneChunk>(chunk);
    copy->id = next_render_serial();
    copy->version = copy->content_version = 0;
    make_blank(*copy);
    copy->look = std::move(look);
    // Annotative objects may have another size with the new settings, so the old bounds may be too
    // small.
    if (copy->annotative) copy->bounds = everywhere;
    return copy;
}

}  // namespace

SceneLook SceneLook::of(const Document& document) {
    return {document.hidden_layers, document.annotation_scale(),
            setting::flag(document.settings, "annoAll"), document.viewport_anno_scale.has_value()};
}

Scene::SharedChunk Scene::State::in_look(const State& model, std::size_t place,
                                         const SceneLook& wanted,
                                         std::span<const Scene* const> relatives) const {
    const SceneChunk& shown = *model.chunks[place];
    SceneLook look = shown.part_of(wanted);
    const auto has_it = [&](const State& scene) {
        return place < scene.chunks.size() && scene.chunks[place]->state == shown.state &&
               scene.chunks[place]->look == look;
    };
    if (has_it(model)) return model.chunks[place];
    SharedChunk known;
    if (has_it(*this)) known = chunks[place];
    for (const Scene* relative : relatives) {
        if (!known && has_it(*relative->state_)) known = relative->state_->chunks[place];
    }
    if (!known) return blank_copy(shown, std::move(look));
    known->place = shown.place;  // an edit may have changed the order of painting
    return known;
}

void Scene::show_as(const Scene& model, const SceneLook& look,
                    std::span<const Scene* const> relatives) {
    State& own = *state_;
    const State& from = *model.state_;
    if (own.followed == from.generation && own.look == look) return;
    if (own.cache_version != from.cache_version || own.look != look) {
        own.cache.clear_looks();
        tess::learn_blocks(own.cache, from.cache);
    }
    own.cache_version = from.cache_version;
    std::vector<SharedChunk> chunks;
    chunks.reserve(from.chunks.size());
    for (std::size_t i = 0; i < from.chunks.size(); ++i) {
        chunks.push_back(own.in_look(from, i, look, relatives));
    }
    own.chunks = std::move(chunks);
    own.look = look;
    own.of_viewport = true;
    own.parts = from.parts;
    own.reference_budget = from.reference_budget;
    own.tolerance = from.tolerance;
    own.overview = from.overview;
    own.followed = from.generation;
    own.generation = next_render_serial();
}

const SceneLook& Scene::look() const { return state_->look; }

bool Scene::shares_all_with(const Scene& other) const {
    return state_->chunks == other.state_->chunks;
}

void Scene::change_look(const Document& document, std::span<const Scene* const> relatives,
                        DisplayToggles toggles) {
    state_->take_look(document, relatives, toggles);
}

void Scene::State::take_look(const Document& document, std::span<const Scene* const> relatives,
                             DisplayToggles toggles) {
    const SceneLook now = SceneLook::of(document);
    if (now == look) return;
    const bool rescaled =
        now.anno_scale != look.anno_scale || now.all_anno_scales != look.all_anno_scales;
    look = now;
    clear_looks();
    for (std::size_t i = 0; i < chunks.size(); ++i) chunks[i] = in_look(*this, i, now, relatives);
    generation = next_render_serial();
    if (!rescaled) return;

    std::vector<EntityIndex> resized;
    for (std::size_t slot = 0; slot < marks.size(); ++slot) {
        if (marks[slot] & Annotative) resized.push_back(static_cast<EntityIndex>(slot));
    }
    if (resized.empty()) return;
    const StyleContext& context = styles(document, toggles);
    const std::vector<EntityIndex> moved = place(document, context, resized);
    raise_parts(moved);
    regroup(document, moved);
    follow_parts(document, context, resized);
    std::vector<SceneChunk*> unmeasured;
    for (const SharedChunk& chunk : chunks) {
        if (chunk->dirty || (chunk->blank && chunk->annotative)) unmeasured.push_back(chunk.get());
    }
    tessellate(document, context, unmeasured);
}

}  // namespace quv
