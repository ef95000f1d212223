/*
 * Converts annotative objects between their stored paper sizes and the sizes at which they are
 * drawn, and maintains their lists of scales. For display, `StyleContext` derives a factor from
 * the list and the current scale, and `annotative_variant` applies it to a copy, so the stored
 * object stays as it is. The functions in `annotate` change the document itself through an
 * `EditContext`. Both sides use the same scaling helpers, and `make_annotative` applies the
 * inverse of the display factor so that objects keep their visible size.
 */
#include "model/annotation.h"

#include <algorithm>
#include <cmath>

#include "base/json.h"
#include "base/numbers.h"
#include "base/text.h"
#include "model/blocks/annotated_blocks.h"
#include "model/layouts/layout.h"
#include "model/settings.h"
#include "model/styles/styles.h"

namespace quv {
namespace {

double factor_at(double annotation_scale, const StyleContext& styles) {
    // With a scale of 0.02 and a unit factor of 1 the result is 50, so a text of 2.5 mm is drawn
    // 125 units high. The lower bound prevents a division by zero.
    return 1 / std::max(annotation_scale * styles.unit_factor, 1e-12);
}

Entity scaled(const Entity& entity, double factor, double height_factor) {
    Entity copy = entity;
    // The copy already has its final size. Without a list it counts as an ordinary object, so
    // `annotation_factor` returns 1 for it and it isn't scaled twice.
    copy.set_anno_scales(std::nullopt);
    scale_annotation(copy.geom, factor);
    scale_own_height(copy.geom, height_factor);
    return copy;
}

}  // namespace

void scale_annotation(Geom& geom, double factor) {
    if (Text* text = std::get_if<Text>(&geom)) {
        text->h *= factor;
        text->mw *= factor;
    } else if (Leader* leader = std::get_if<Leader>(&geom)) {
        leader->h *= factor;
    } else if (auto* hatch = std::get_if<Shared<Hatch>>(&geom)) {
        Hatch& own = hatch->edit();
        own.scale *= factor;
        own.spacing *= factor;
    } else if (auto* dim = std::get_if<Shared<Dim>>(&geom)) {
        dim->edit().k *= factor;
    }
}

void scale_own_height(Geom& geom, double factor) {
    auto* dim = std::get_if<Shared<Dim>>(&geom);
    if (dim && *dim && (*dim)->text_h) *dim->edit().text_h *= factor;
}

// A dimension's own text height refers to the first scale in its list, whatever scale is shown.
// That is why it needs another factor than the other sizes.
double StyleContext::stored_height_factor(const Entity& entity) const {
    const auto scales = entity.anno_scales();
    if (!scales) return 1;
    return std::max((scales->empty() ? anno_scale : scales->front()) * unit_factor, 1e-12);
}

std::optional<double> StyleContext::annotation_factor(const Entity& entity) const {
    // An empty list still means annotative. Only a missing list marks an ordinary object.
    const auto scales = entity.anno_scales();
    if (!scales) return 1;

    double shown_at = anno_scale;
    const bool listed = std::any_of(scales->begin(), scales->end(), [this](double scale) {
        return annotate::same_scale(scale, anno_scale);
    });
    if (!listed) {
        if (!all_anno_scales) return {};
        // An object shown at a scale it doesn't list keeps the size of its first one. With the
        // list {0.02}, a current scale of 0.01 and a unit factor of 1, the factor is 50, not 100.
        if (!scales->empty()) shown_at = scales->front();
    }
    return factor_at(shown_at, *this);
}

void StyleContext::annotative_variant(const Entity& entity, Variant& variant) const {
    variant.copy.reset();
    const auto factor = annotation_factor(entity);
    variant.entity = factor ? &entity : nullptr;
    if (!factor) return;
    const bool has_own_height = entity.dim() && entity.dim()->text_h;
    const double height_factor = has_own_height ? 1 / stored_height_factor(entity) : 1;
    // Avoids copying the entity when nothing would change. `variant.entity` then still points to
    // the caller's entity, which must outlive its use.
    if (std::abs(*factor - 1) < 1e-12 && std::abs(height_factor - 1) < 1e-12) return;

    // The pointer leads into `variant` itself, so it becomes invalid with the next call for the
    // same variant.
    variant.entity = &variant.copy.emplace(scaled(entity, *factor, height_factor));
}

// Doesn't check whether the object lists `scale`, or whether it is annotative at all. An ordinary
// object would be scaled, too.
Entity StyleContext::shown_at(const Entity& entity, double scale) const {
    return scaled(entity, factor_at(scale, *this), 1 / stored_height_factor(entity));
}

namespace annotate {

// The tolerance is relative to `wanted`, which must be positive: 0.02 and 0.02000001 differ by
// 5e-7 of it and count as equal.
bool same_scale(double scale, double wanted) { return std::abs(scale - wanted) / wanted < 1e-6; }

bool lacks_scale(const Entity& entity, double scale) {
    const auto scales = entity.anno_scales();
    return scales &&
           std::ranges::none_of(*scales, [scale](double own) { return same_scale(own, scale); });
}

void add_scale(Entity& entity, double scale) {
    if (!lacks_scale(entity, scale)) return;
    std::vector<double> scales = *entity.anno_scales();
    // New scales go to the end, because `stored_height_factor` and `annotation_factor` rely on the
    // first one.
    scales.push_back(scale);
    entity.set_anno_scales(scales);
}

void set_scale(EditContext& edit, double scale) {
    setting::set(edit, "annoScale", scale);
    add_scale_to_objects(edit, scale);
}

void add_scale_to_objects(EditContext& edit, double scale) {
    if (!setting::flag(edit.document().settings, "annoAutoScale")) return;
    const auto lacks = [scale](const Entity& entity) { return lacks_scale(entity, scale); };
    edit.change_entities(edit.document().indices_matching(lacks),
                         [scale](Entity& entity) { add_scale(entity, scale); });
    add_scale_to_shown_blocks(edit, scale);
}

bool shows_objects_without(const Document& document, double scale) {
    const auto lacks = [scale](const Entity& entity) { return lacks_scale(entity, scale); };
    return !document.indices_matching(lacks).empty() ||
           !shown_blocks_without(document, scale).empty();
}

std::vector<EntityIndex> candidates(const Document& document,
                                    const std::vector<EntityIndex>& indices, bool annotative) {
    std::vector<EntityIndex> found;
    for (const EntityIndex index : indices) {
        const Entity* entity = document.entity(index);
        if (!entity) continue;
        const bool scalable =
            entity->as<Text>() || entity->hatch() || entity->as<Leader>() || entity->dim();
        if (scalable && entity->anno_scales().has_value() != annotative) found.push_back(index);
    }
    return found;
}

std::string left_hidden_message(std::size_t count) {
    return count == 1 ? "1 hidden object was skipped."
                      : message("{} hidden objects were skipped.", fmt_thousands(count));
}

std::string left_locked_message(std::size_t count) {
    return message("{} object{} on locked layers {} not changed.", count, plural(count),
                   count == 1 ? "was" : "were");
}

// `candidates` must come from the function of that name, called with the same `annotative`. An
// object that is already annotative would otherwise be scaled down a second time.
Outcome make_annotative(EditContext& edit, const std::vector<EntityIndex>& candidates,
                        bool annotative) {
    const Document& document = edit.document();
    Outcome outcome;
    if (candidates.empty()) {
        outcome.messages.push_back(Failure{
            annotative ? "Pick text, dimensions, leaders or hatches that are not annotative yet."
                       : "None of the selected objects are annotative."});
        return outcome;
    }
    // With these styles, no annotative object counts as hidden, so `annotation_factor` has a result
    // for each of them.
    StyleContext styles;
    styles.anno_scale = document.annotation_scale();
    styles.unit_factor = document.unit_factor();
    const double factor = styles.anno_scale * styles.unit_factor;
    const std::vector<EntityIndex> open = document.unlocked_only(candidates);
    edit.change_entities(open, [&](Entity& entity) {
        // Both factors depend on the list of scales, so they are read before the list changes. At
        // a factor of 0.02, a dimension's own height of 125 has the height factor 1 before and
        // 0.02 after, and becomes 2.5. On the way back the quotient is 1 / 0.02 = 50, which
        // restores 125.
        const double height_before = styles.stored_height_factor(entity);
        scale_annotation(entity.geom, annotative ? factor : *styles.annotation_factor(entity));
        entity.set_anno_scales(annotative ? std::optional(std::vector{styles.anno_scale})
                                          : std::nullopt);
        scale_own_height(entity.geom, styles.stored_height_factor(entity) / height_before);
    });
    outcome.changed = open.size();
    if (const std::size_t skipped = candidates.size() - open.size()) {
        outcome.messages.push_back(Failure{left_locked_message(skipped)});
    }
    outcome.messages.push_back(message("{} object{} {} annotative.", open.size(),
                                       plural(open.size()), annotative ? "made" : "no longer"));
    return outcome;
}

}  // namespace annotate
}  // namespace quv
