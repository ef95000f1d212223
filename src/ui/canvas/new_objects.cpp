/*
 * Builds a small separate space for the preview and keeps it until the command's object list, the
 * scene generation or the current layer changes. The space belongs to `NewObjects`, so a returned
 * pointer is good only until a later call rebuilds it.
 */
#include "ui/canvas/new_objects.h"

#include "model/blocks/annotated_blocks.h"
#include "model/blocks/shown_blocks.h"

namespace quv::ui {

Space* NewObjects::of(const App& app) {
    const Prompt* prompt = app.active ? &app.active->command.prompt() : nullptr;
    auto objects =
        prompt && prompt->new_objects ? prompt->new_objects() : Shared<std::vector<Entity>>();
    const Space& drawing = app.space();
    const std::uint64_t generation = drawing.scene.generation();
    const std::uint32_t layer = drawing.doc.current_layer;
    if (objects_.same(objects) && generation_ == generation && layer_ == layer) return space_.get();
    objects_ = std::move(objects);
    generation_ = generation;
    layer_ = layer;
    // The old space goes before the test for emptiness. As the keys are already stored, later
    // calls with the same empty list return null at the early exit.
    space_.reset();
    if (!objects_ || objects_->empty()) return nullptr;

    space_ = std::make_unique<Space>();
    Document& own = space_->doc;
    own = drawing.doc;  // copies the drawing's layers, blocks and styles
    own.entities = {};
    UndoRecord unneeded;
    EditContext edit(own, unneeded);
    annotate::add_scale_to_new_blocks(edit, app.drawing().model.doc, *objects_);
    own.blocks = blocks_shown_by({*objects_}, own.blocks);
    // Copies each entity, as the list is shared and must keep its own layers.
    for (Entity entity : *objects_) {
        // The current layer may have changed since the command made the object.
        entity.layer = layer;
        own.push_entity(std::move(entity));
    }
    space_->scene.rebuild(own, {.fixed_tolerance = drawing.scene.tolerance()}, app.toggles);
    space_->scene.lie_among(own, drawing.scene);
    return space_.get();
}

}  // namespace quv::ui
