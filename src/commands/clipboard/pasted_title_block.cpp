/*
 * Sorts the title block texts on the clipboard into those that stay live and those that become
 * notes. The constructor compares the clipboard with the sheet that shows, `settle` adapts the
 * copies before they are stored, and `give_ids_back` runs afterwards. Both use a part's place on
 * the clipboard as an index, so copies and picks must keep that order without gaps.
 */
#include "commands/clipboard/pasted_title_block.h"

#include <set>

#include "model/layouts/layout.h"
#include "model/layouts/title_block.h"
#include "model/units.h"

namespace quv::commands {

std::optional<Layout> sheet_alone(const Answer& a) {
    const auto place = a.here().layout;
    if (!place) return {};
    Layout sheet = a.here().model->layouts[*place];
    sheet.entities = {};
    return sheet;
}

PastedTitleBlock::PastedTitleBlock(const Answer& a)
    : content_(a.here().memory.clipboard), drawing_(*a.here().model), sheet_(sheet_alone(a)) {
    const std::span<const Entity> objects = content_.objects();
    for (std::size_t i = 0; i < objects.size(); ++i) {
        if (layout::is_title_block_part(objects[i])) parts_.push_back({i, objects[i].id, false});
    }
    // Without a sheet, `is_whole_` and each `comes_back` stay false, so `settle` turns the parts
    // into notes.
    if (parts_.empty() || !sheet_) return;
    is_whole_ = layout::bring_title_block(objects, a.document().entities);
    if (content_.sheet && content_.sheet->number == sheet_->number)
        find_what_comes_back(a.document());
}

/// What was copied, or has been pasted before, is there already.
void PastedTitleBlock::find_what_comes_back(const Document& sheet) {
    std::set<std::uint64_t> present;
    sheet.entities.for_each([&](EntityIndex, const Entity& entity) { present.insert(entity.id); });
    // An id that is still on the sheet belongs to the original. Giving it back would leave two
    // objects with one id.
    for (Part& part : parts_) part.comes_back = !present.contains(part.id);
}

void PastedTitleBlock::settle(std::vector<Entity>& copies) const {
    const double unit = units::mm_per_unit(UnitFormat::from_settings(content_.settings).unit);
    for (const Part& part : parts_) {
        Entity& copy = copies[part.place];
        // These parts stay live. They follow the new place even on a sheet without viewports.
        const bool stays = is_whole_ || part.comes_back;
        // Without a viewport a sheet has no scale, but a note keeps its text.
        if (sheet_ && content_.sheet && (stays || !sheet_->viewports.empty())) {
            layout::follow_place(copy, {*content_.sheet, content_.drawing, unit},
                                 {*sheet_, drawing_.name, drawing_.unit_factor()});
        }
        if (!stays) layout::leave_title_block(copy);
    }
}

void PastedTitleBlock::give_ids_back(EditContext& edit, const Picks& pasted) const {
    for (const Part& part : parts_) {
        if (!part.comes_back) continue;
        // Works on a copy, which keeps everything but the new id from the paste.
        Entity entity = *edit.document().entity(pasted[part.place]);
        entity.id = part.id;
        edit.replace_entity(pasted[part.place], std::move(entity));
    }
}

}  // namespace quv::commands
