#include "commands/layouts/missing_scale.h"

#include "base/text.h"
#include "display/tess/tess.h"
#include "model/annotation.h"
#include "model/layouts/layout.h"

namespace quv::commands {
namespace {

BBox part_shown_by(const Viewport& viewport) {
    const P middle{viewport.cx, viewport.cy};
    const P half{std::abs(viewport.x2 - viewport.x1) / (2 * viewport.scale),
                 std::abs(viewport.y2 - viewport.y1) / (2 * viewport.scale)};
    return {middle - half, middle + half};
}

/// Returns a copy of the drawing that has only the annotative objects and block references in a
/// viewport.
Document objects_shown_by(const Viewport& viewport, const Document& document) {
    Document seen = document;
    seen.hidden_layers = layers_named(document.layers, viewport.frozen_layers);
    TessCache cache;
    const StyleContext styles = StyleContext::from_document(document, &cache);
    const BBox part = part_shown_by(viewport);
    std::vector<Entity> objects;
    document.entities.for_each([&](EntityIndex, const Entity& entity) {
        const bool is_annotative = entity.anno_scales().has_value();
        if (!(is_annotative || entity.as<Insert>()) || !seen.is_visible(entity)) return;
        // Removes the annotation scales, because `bounds` returns an empty box for an object that
        // lacks the current scale.
        Entity plain = entity;
        if (is_annotative) plain.set_anno_scales({});
        if (tess::bounds(plain, styles).meets(part)) objects.push_back(entity);
    });
    seen.entities = EntityStore();
    seen.entities.append_all(std::move(objects));
    return seen;
}

}  // namespace

std::optional<std::string> missing_scale_message(const Document& document,
                                                 const Viewport& viewport) {
    const double scale = viewport.scale / document.unit_factor();
    // Searches the whole drawing first, which is fast. Mostly all objects have the scale, and the
    // slower search in the viewport isn't needed.
    if (!annotate::shows_objects_without(document, scale) ||
        !annotate::shows_objects_without(objects_shown_by(viewport, document), scale)) {
        return {};
    }
    return message(
        "Some annotative objects do not have the scale {}. Turn on AutoScale and set the scale "
        "again to add it.",
        layout::scale_label(scale));
}

}  // namespace quv::commands
