/*
 * Copies tables and objects between the open sheet and its layout in the model's document, away
 * from whichever space was edited.
 */
#include "app/drawings/carry_over.h"

#include "app/drawings/drawing.h"
#include "model/working_drawing.h"

namespace quv {

CarriedOver carry_over(Drawing& drawing, const Space& edited) {
    if (!drawing.sheet || (drawing.block && &edited == &*drawing.block)) return {};
    Document &model = drawing.model.doc, &sheet = drawing.sheet->doc;
    const auto place = layout::find(model.layouts, drawing.sheet->layout);
    if (!place) return {};  // the layout was deleted, and its sheet will be closed
    EntityStore& stored = model.layouts[*place].entities;
    if (&edited == &drawing.model) {
        Changes changes = working_drawing::take_tables(sheet, model);
        // Must run before the assignment below, after which the two lists are equal and no changed
        // slots would be found.
        changes.slots = stored.slots_that_may_differ(sheet.entities);
        sheet.entities = stored;
        return {&*drawing.sheet, std::move(changes)};
    }
    Changes changes = working_drawing::take_tables(model, sheet);
    // Sheet slots don't number the model's own objects, so only a flag is reported.
    changes.layouts = !stored.same(sheet.entities);
    stored = sheet.entities;
    return {&drawing.model, std::move(changes)};
}

}  // namespace quv
