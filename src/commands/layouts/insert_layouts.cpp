/*
 * Copies each chosen layout, adapts the copy to the receiving drawing and adds it there. The
 * objects are taken out of the copy's store, adapted as a list and put into a new store before the
 * layout is handed over. The source drawing is only read.
 */
#include "commands/layouts/insert_layouts.h"

#include <algorithm>

#include "base/text.h"
#include "commands/clipboard/bring_objects.h"
#include "commands/drawing/unit_conversion.h"
#include "model/layouts/layout.h"
#include "model/layouts/title_block.h"

namespace quv::commands {
namespace {

/// Returns a free name for a layout: "Plan", or the first free one of "Plan (2)", "Plan (3)" …
std::string name_here(const std::vector<Layout>& layouts, const std::string& name) {
    std::string free = name;
    // The number is added to the full original name, so a taken "Plan (2)" becomes "Plan (2) (2)".
    for (std::size_t n = 2; layout::is_taken(layouts, free); ++n)
        free = message("{} ({})", name, n);
    return free;
}

}  // namespace

InsertedLayouts insert_layouts(EditContext& edit, const Document& from,
                               const std::vector<std::size_t>& chosen) {
    const Origin origin{.layers = from.layers,
                        .blocks = from.blocks,
                        .settings = from.settings,
                        .is_template = true,
                        .on_paper = true};
    const auto conversion = UnitConversion::between(from.settings, edit.document().settings);
    InsertedLayouts inserted;
    for (const std::size_t place : chosen) {
        // This is a copy, so the changes below don't touch `from`. Each `place` must be a valid
        // index.
        Layout layout = from.layouts[place];
        layout.number = Layout::next_number();
        // The list is read again for each layout and includes those just added, so two chosen
        // layouts with the same name get different names.
        layout.name = name_here(edit.document().layouts, layout.name);
        std::vector<Entity> objects;
        layout.entities.for_each(
            [&](EntityIndex, const Entity& entity) { objects.push_back(entity); });
        inserted.renamed_blocks += adapt_to_drawing(edit, objects, origin).new_blocks.size();
        // Viewports are stored apart from the layout's entities, so they need a conversion of
        // their own.
        for (Viewport& viewport : layout.viewports) conversion.convert(viewport);
        std::ranges::for_each(objects, layout::take_today);
        layout.entities = EntityStore::of(std::move(objects));
        edit.add_layout(std::move(layout));
        ++inserted.layouts;
    }
    return inserted;
}

}  // namespace quv::commands
