/*
 * Finds the annotation scale to show, and sets it either for the drawing or for the viewport that
 * is being edited.
 */
#include "app/sheets/annotation_scale.h"

#include "app/app.h"
#include "app/sheets/viewport_editing.h"
#include "commands/layouts/missing_scale.h"
#include "model/annotation.h"

namespace quv::annotate {

double shown_scale(const App& app) {
    const Drawing& on = app.drawing();
    // On paper, the scale comes from the model's document, not from that of the sheet.
    const Document& doc = (on.on_paper() ? on.model : on.space()).doc;
    const auto zoomed = sheets::changed_view(on);
    // The scale of a zoomed view includes the drawing's unit factor, which is divided out: 20 with
    // a factor of 1000 gives 0.02.
    return zoomed ? zoomed->scale / doc.unit_factor() : doc.annotation_scale();
}

void viewport_anno_scale(App& app, double scale) {
    constexpr std::string_view label = "Annotation scale";
    const Viewport* viewport =
        app.drawing().in_viewport() ? app.drawing().edited_viewport() : nullptr;
    if (!viewport) {
        app.edit_drawing(std::string(label), [=](EditContext& edit) { set_scale(edit, scale); });
        return;
    }
    // A locked viewport is refused before anything changes, so its objects don't get the new scale
    // either.
    if (viewport->locked) {
        return app.say(
            Failure{"This viewport is locked, so its scale cannot change. Unlock it first."});
    }
    sheets::scale_edited_viewport(app, scale);
    app.edit_drawing(std::string(label),
                     [=](EditContext& edit) { add_scale_to_objects(edit, scale); });
    const Drawing& on = app.drawing();
    if (const auto missing = commands::missing_scale_message(on.model.doc, *on.edited_viewport()))
        app.say(*missing);
}

}  // namespace quv::annotate
