#include "app/drawings/drawing.h"

#include "base/json.h"
#include "model/working_drawing.h"

namespace quv {

bool Drawing::has_unsaved_changes() const {
    return doc.modified || edited_block || (behind_layout && behind_layout->doc.modified) ||
           (behind_block && behind_block->doc.modified);
}

Document Drawing::snapshot() const {
    Document whole = doc;
    if (behind_block) {
        whole = working_drawing::snapshot_document(behind_block->doc, whole, *edited_block);
    }
    if (behind_layout) {
        Document model = behind_layout->doc;
        working_drawing::restore_from(model, whole, *layout);
        model.kept.set("space", Json(*layout));
        whole = std::move(model);
    }
    return whole;
}

void Drawing::mark_saved() {
    doc.modified = false;
    if (behind_block) behind_block->doc.modified = false;
    if (behind_layout) behind_layout->doc.modified = false;
}

}  // namespace quv
