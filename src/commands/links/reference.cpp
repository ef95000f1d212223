#include "commands/links/reference.h"

#include <algorithm>

#include "base/json.h"
#include "base/letters.h"
#include "base/text.h"
#include "commands/awaited_task.h"
#include "commands/clipboard/bring_objects.h"
#include "commands/drawing/unit_conversion.h"
#include "commands/links/attached_files.h"
#include "commands/links/leftovers.h"
#include "commands/links/reference_loops.h"
#include "display/scene/scene.h"
#include "display/tess/block_table.h"
#include "display/tess/unit.h"
#include "model/annotation.h"
#include "model/blocks/annotated_blocks.h"
#include "model/blocks/blocks.h"
#include "model/every_entity.h"
#include "model/stored_names.h"
#include "model/styles/dim_style.h"
#include "model/styles/dim_style_units.h"
#include "model/styles/style_records.h"
#include "model/units.h"
#include "platform/digest.h"
#include "platform/files.h"

namespace quv::commands {
namespace {

Result<Referenced> read(const std::filesystem::path& file,
                        const std::optional<std::filesystem::path>& edited) {
    if (!valid_utf8(file.string())) {
        return Failure{
            "The path contains characters that cannot be stored. Rename the file or folder first."};
    }
    // Gets the stamp before the file is read. If the file changes in the meantime, the stamp is
    // older than the file, and so the change is noticed later.
    std::string stamp = attached::stamp_of(file);
    const Result<std::string> bytes = platform::read_file(file);
    if (!bytes) {
        return Failure{message("{}: {}. Cached geometry retained. Use ChangePath to relink.",
                               file.string(), bytes.reason())};
    }
    Result<outside::Loaded> loaded = outside::load(*bytes, outside::format_of(file));
    if (!loaded) return Failure{loaded.reason()};
    std::string left_out = leave_out_loops(loaded->document, file, edited);
    if (loaded->document.entities.live_count() == 0) {
        if (!left_out.empty()) left_out += ' ';
        return Failure{left_out + "The reference has no model objects."};
    }
    return Referenced{file.string(),
                      std::move(loaded->document),
                      std::move(loaded->notes),
                      std::move(left_out),
                      std::move(stamp),
                      platform::sha256(*bytes)};
}

/// Returns the unit of the drawing in millimetres, such as 25.4 for inches. Returns nothing if the
/// drawing has no unit.
std::optional<double> millimetres_per_unit(const Document& document) {
    const std::string unit = UnitFormat::from_settings(document.settings).unit;
    const std::string_view known = units::short_name(unit);
    return known.empty() ? std::nullopt : std::optional(units::mm_per_unit(known));
}

std::vector<Entity> objects_of(const Document& drawing) {
    std::vector<Entity> objects;
    objects.reserve(drawing.entities.live_count());
    drawing.entities.for_each(
        [&](EntityIndex, const Entity& entity) { objects.push_back(entity); });
    return objects;
}

/// Returns the drawing with complete dimension styles: each style stores all its values, and the
/// units in which it measures. So the dimensions look and measure as before after the drawing is
/// attached to a drawing with other settings.
Document with_own_dim_styles(Document drawing) {
    const StyleKind& kind = dim_style_kind;
    const Props& settings = drawing.settings;
    const auto used = dim_styles::used_in(entity_spans(drawing), drawing.blocks, settings);
    const Json own{{"units", UnitFormat::from_settings(settings).to_json()}, {"factor", 1.0}};
    const Json* present = settings.find(kind.records);
    Json records = present && present->is_object() ? *present : Json::object();
    for (const dim_styles::Names* names : {&used.on_paper, &used.elsewhere}) {
        for (const std::string& name : *names) {
            Json record = kind.shown(settings, name);
            const std::string origin(attached_units_key);
            if (!record.contains(origin)) record[origin] = own;
            records[name] = std::move(record);
        }
    }
    if (!records.empty()) drawing.settings.set(kind.records, std::move(records));
    return drawing;
}

/// Returns the drawing with these annotation scales added to all its annotative objects.
Document with_scales(Document drawing, const std::vector<double>& scales) {
    UndoRecord unneeded;
    EditContext edit(drawing, unneeded);
    for (const double scale : scales) {
        change_everywhere(
            edit, [scale](const Entity& entity) { return annotate::lacks_scale(entity, scale); },
            [scale](Entity& entity) { annotate::add_scale(entity, scale); });
    }
    return drawing;
}

/// Returns the block name and the scale of the first block reference in a list of objects. If
/// `block` is given, returns the first reference to this block.
std::optional<std::pair<std::string, double>> first_reference(std::span<const Entity> objects,
                                                              std::string_view block = {}) {
    for (const Entity& entity : objects) {
        const Insert* insert = entity.as<Insert>();
        if (insert && (block.empty() || insert->name.view() == block))
            return std::pair(insert->name.str(), insert->sx);
    }
    return {};
}

bool is_ratio_of_units(double ratio) {
    constexpr const char* units[]{"mm", "cm", "m", "km", "in", "ft", "mi"};
    return std::ranges::any_of(units, [&](const char* from) {
        return std::ranges::any_of(units, [&](const char* to) {
            return std::abs(*units::conversion(from, to) / ratio - 1) < 1e-9;
        });
    });
}

/// Adapts the scale of block references after a Reload has changed the unit of their blocks.
///
/// The problem: some older files store the blocks of an attached drawing in the unit of the
/// attached file. The references to these blocks have a scale that makes up for it, such as 25.4. A
/// Reload converts the blocks to the unit of this drawing, and replaces the references inside the
/// attached drawing. All other references to these blocks would then show them 25.4 times too
/// large.
///
/// So this function divides the scale of these other references by 25.4.
void rescale_references(EditContext& edit, const std::string& name, const Document& drawing,
                        std::span<const Entity> objects) {
    const std::string start = name + "|";
    const Block* present = edit.document().blocks.find(name);
    const auto before = present ? first_reference(present->entities) : std::nullopt;
    if (!before || !before->first.starts_with(start)) return;
    const std::string shown = before->first.substr(start.size());
    const Block* there = drawing.blocks.find(shown);
    // The lengths of a block that was made on a sheet are in millimetres of paper. A Reload doesn't
    // convert them to the unit of the drawing.
    if (there && blocks::is_for_paper(*there)) return;
    const auto now = first_reference(objects, shown);
    const double growth = now ? before->second / now->second : 1;
    if (std::abs(growth - 1) < 1e-9 || !is_ratio_of_units(growth)) return;
    change_everywhere(
        edit,
        [&](const Entity& entity) {
            const Insert* insert = entity.as<Insert>();
            return insert && insert->name.view().starts_with(start) &&
                   drawing.blocks.find(insert->name.view().substr(start.size()));
        },
        [growth](Entity& entity) {
            UnitConversion::keep_size(std::get<Insert>(entity.geom), 1, growth);
        });
}

using EditBlocks = std::function<void(EditContext&)>;
/// Calls `change` to edit the blocks of the drawing in which the command runs. `change` works on a
/// copy, and on another thread if the blocks have many objects. The result is then copied into the
/// drawing.
Talk<> edit_blocks(Answer& a, std::size_t coming_objects, EditBlocks& change) {
    struct Changed {
        Document document;
        UndoRecord step;
    };
    auto shown = std::make_shared<TessCache>();
    tess::learn_blocks(*shown, a.here().scene.cache());
    auto work = [before = a.document(), change, shown] {
        Changed changed{before, {}};
        EditContext edit(changed.document, changed.step);
        change(edit);
        tess::look_through_blocks(StyleContext::from_document(changed.document, shown.get()));
        return changed;
    };
    std::size_t objects = coming_objects;
    for (const BlockMap::Entry& entry : a.document().blocks) {
        objects += entry.block->entities.size();
    }
    Changed changed = co_await in_background_if_many("Copying objects", objects, work);
    tess::learn_blocks(a.here().scene.cache(), *shown);
    Document& document = changed.document;
    a.edit().layers_mut() = std::move(document.layers);
    a.edit().set_blocks(std::move(document.blocks));
    a.edit().set_settings(std::move(document.settings));
    if (changed.step.layouts) a.edit().layouts_mut() = std::move(document.layouts);
    changed.step.before.for_each([&](std::size_t index, const Entity*) {
        a.edit().replace_entity(index, *document.entity(index));
    });
}

}  // namespace

Talk<Result<Referenced>> read_referenced(std::filesystem::path& file, Answer& a) {
    auto work = [file, edited = a.here().file] { return read(file, edited); };
    Result<Referenced> found = co_await in_background("Reading drawing", work);
    if (found) a.ask_app(TellUnsaved{file});
    co_return found;
}

void say_notes(const Answer& a, const Referenced& from) {
    if (!from.notes.empty()) a.say(from.notes);
    if (!from.left_out.empty()) a.say(Failure{from.left_out});
}

Prompt ask_referenced() {
    return ask::file({.title = "Attach drawing", .filters = {{"Drawing", {"quvcad", "dxf"}}}});
}

std::string free_reference_name(const Document& document, const std::filesystem::path& file) {
    const auto is_taken = [&](const std::string& name) {
        const std::string start = folded(name + "|");
        const auto stands_under = [&](std::string_view other) {
            return folded(other).starts_with(start);
        };
        return std::ranges::any_of(document.layers, stands_under, &Layer::name) ||
               std::ranges::any_of(document.blocks, [&](const BlockMap::Entry& entry) {
                   return same_name(entry.name, name) || stands_under(entry.name);
               });
    };
    const std::string name = clean_utf8(file.stem().string());
    return is_taken(name) ? next_free_name(name + "_", is_taken) : name;
}

void store_attached_drawing(EditContext& edit, const std::string& name, const Referenced& from,
                            const Document* whole) {
    const Props settings = edit.document().settings;
    const std::vector<double> scales = annotate::scales_for_attached(edit.document(), name);
    const Document drawing = with_scales(with_own_dim_styles(from.drawing), scales);
    std::vector<Entity> objects = objects_of(drawing);
    rescale_references(edit, name, drawing, objects);
    adapt_to_drawing(edit, objects,
                     {.layers = drawing.layers,
                      .blocks = drawing.blocks,
                      .settings = drawing.settings,
                      .attached_as = name});

    Block block;
    blocks::set_objects(block, std::move(objects));
    block.kept.set_text(stored::xref_path, from.path);
    block.kept.set(annotate::added_scales, scales);
    if (!from.stamp.empty()) block.kept.set_text(attached::stamp_key, from.stamp);
    block.kept.set_text(attached::checksum_key, from.checksum);
    edit.put_block(name, std::move(block));
    remove_leftovers(edit, name, drawing.blocks, settings, whole);
}

Talk<> store_attached_drawing_in_background(Answer& a, std::string& name, Referenced& from) {
    EditBlocks keep = [name, from, whole = *a.here().whole_drawing](EditContext& edit) {
        store_attached_drawing(edit, name, from, &whole);
    };
    co_await edit_blocks(a, from.drawing.entities.live_count(), keep);
}

void bind_reference(EditContext& edit, const std::string& name) {
    Block block = *edit.document().blocks.find(name);
    block.kept.erase(stored::xref_path);
    block.kept.set_text("xrefParent", "");  // marks a block that was attached
    block.kept.set_flag("xrefBound", true);
    edit.put_block(name, std::move(block));
    // Other drawings may be attached to this attached drawing. The stored paths of their files are
    // removed, too.
    const BlockMap blocks = edit.document().blocks;
    for (const BlockMap::Entry& entry : blocks) {
        if (entry.block->kept.text("xrefParent") != name || !entry.block->kept.has("xrefFile"))
            continue;
        Block inner = *entry.block;
        inner.kept.erase("xrefFile");
        inner.kept.set_flag("xrefBound", true);
        edit.put_block(entry.name, std::move(inner));
    }
}

Talk<> bind_reference_in_background(Answer& a, std::string& name) {
    EditBlocks bind = [name](EditContext& edit) { bind_reference(edit, name); };
    co_await edit_blocks(a, 0, bind);
}

double reference_scale(const Document& here, const Document& from) {
    const auto ours = millimetres_per_unit(here);
    return here.paper_space && ours && millimetres_per_unit(from) ? *ours : 1;
}

}  // namespace quv::commands
