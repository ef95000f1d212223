#include "app/drawings/drawing.h"

#include <atomic>

#include "base/json.h"
#include "model/working_drawing.h"

namespace quv {

Drawing::Drawing(Document document) {
    model.tiles = TileCameras::take_from(document.settings);
    model.doc = std::move(document);
}

std::uint64_t Drawing::next_serial() {
    static std::atomic<std::uint64_t> next = 1;
    return next.fetch_add(1);
}

Space& Drawing::space() {
    switch (shown) {
        case Shown::Sheet:
            return *sheet;
        case Shown::Block:
            return *block;
        case Shown::Model:
            break;
    }
    return model;
}

std::optional<std::size_t> Drawing::shown_layout() const {
    if (shown != Shown::Sheet) return {};
    return sheet->layout;
}

Document Drawing::snapshot() const {
    Document whole = model.doc;
    if (sheet) {
        working_drawing::restore_from(whole, sheet->doc, sheet->layout);
        whole.kept.set("space", Json(sheet->layout));
    }
    if (block) whole = working_drawing::snapshot_document(whole, block->doc, block->name);
    model.tiles.write_to(whole.settings);
    return whole;
}

}  // namespace quv
