#include "app/files/written_objects.h"

#include <algorithm>

#include "app/app.h"
#include "app/files/files.h"
#include "base/text.h"
#include "commands/drawing/drawing_unit.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/blocks/blocks.h"
#include "model/constraints/constraints.h"
#include "model/working_drawing.h"
#include "platform/files.h"

namespace quv::files {
namespace {

namespace fs = std::filesystem;

/// Converts the drawing `made` to millimetres, the unit of `objects`, which come from a sheet.
/// Returns the objects, adapted to the converted blocks and dimension styles.
std::vector<Entity> count_in_millimetres(Document& made, const std::vector<Entity>& objects) {
    // The conversion changes the coordinates in the model, but not those on sheets. So `objects`
    // are put on a sheet first.
    made.layouts.emplace_back().entities = EntityStore::of(objects);
    UnitFormat format = UnitFormat::from_settings(made.settings);
    format.unit = "mm";
    UndoRecord unneeded;
    EditContext edit(made, unneeded);
    drawing_unit::set(edit, format, true);
    std::vector<Entity> kept;
    made.layouts.front().entities.for_each(
        [&](EntityIndex, const Entity& entity) { kept.push_back(entity); });
    made.layouts.clear();
    return kept;
}

Document drawing_of(const Document& from, std::vector<Entity> objects, bool on_paper) {
    Document made = working_drawing::with_tables_of(from);
    if (on_paper && made.unit_factor() != 1) objects = count_in_millimetres(made, objects);
    // Constraints are stored with the ids of their objects. In the new drawing, other objects have
    // these ids.
    made.settings.erase(constraints::settings_key);
    for (Entity entity : objects) {
        entity.id = 0;
        made.push_entity(std::move(entity));
    }
    return made;
}

void write_to(App& app, const fs::path& target, const Document& drawing) {
    const auto done = std::make_shared<platform::Replacement>();
    app.jobs.start<Outcome>(
        {.label = "Writing objects", .grace = 60},
        [target, drawing, done, in_use = files_in_use(app)]() -> Outcome {
            // If the file belongs to an open drawing, the next save of that drawing would replace
            // the objects.
            if (drawing_with_file(target, in_use))
                return Failure{
                    message("{} is open in quvCAD. Choose another name.", target.string())};
            const bool dxf = outside::format_of(target) == outside::Format::Dxf;
            const auto content = [&](const platform::TakePiece& take) {
                dxf ? io_dxf::write_dxf_r12(drawing, take) : io_json::write_drawing(drawing, take);
            };
            return dxf ? replace_by_export(target, content, *done)
                       : platform::replace_file(target, content, {.backup = backup_of(target)});
        },
        [target, drawing, done](App& app, std::optional<Outcome> outcome) {
            if (outcome && *outcome) {
                const std::size_t count = drawing.entities.live_count();
                app.say(message("Saved {} object{} to {}.", count, plural(count), target.string()));
                tell_of_kept_version(app, *done);
                const bool dxf = outside::format_of(target) == outside::Format::Dxf;
                if (dxf && io_dxf::simplifies_hatches(drawing)) {
                    app.say("Hatches with too many lines were saved as plain fills.");
                }
                return;
            }
            app.say(Failure{message("Could not save: {}",
                                    outcome ? outcome->reason() : "writing was interrupted.")});
        });
}

}  // namespace

void write_objects(App& app, const WriteDrawing& wanted) {
    const Document& shown = app.space().doc;
    const Block* block = shown.blocks.find(wanted.name);  // null: writes selected objects, no block
    const bool on_paper = block ? blocks::is_for_paper(*block) : shown.paper_space;
    std::string name = block ? wanted.name : "block";
    std::ranges::replace(name, '/', '_');  // a "/" would name a folder
    ask(app,
        {.save = true,
         .title = "Write Block",
         .filters = {{"quvCAD drawing", {"quvcad"}}, {"DXF", {"dxf"}}},
         .folder = app.drawing().path.value_or(fs::path()).parent_path(),
         .name = name + ".quvcad"},
        [drawing = drawing_of(shown, wanted.entities, on_paper)](App& app, const fs::path& target) {
            write_to(app, target, drawing);
        });
}

}  // namespace quv::files
