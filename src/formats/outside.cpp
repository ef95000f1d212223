#include "formats/outside.h"

#include <algorithm>

#include "base/text.h"
#include "formats/dxf/dxf.h"
#include "formats/native/native.h"
#include "formats/older_blocks.h"
#include "formats/older_drawings.h"
#include "model/blocks/blocks.h"
#include "model/blocks/shown_blocks.h"
#include "model/every_entity.h"
#include "model/layouts/title_block.h"
#include "platform/files.h"

namespace quv::outside {
namespace {

/// Keys of values that a drawing has only while it is open in this program, and that no file may
/// set. `_quvNativeRecoveryPath` names the recovery file, which the program deletes after saving
/// the drawing. If a file from elsewhere could set this value, the program could be made to delete
/// any file of the user.
constexpr std::string_view own_entries[] = {"_quvNativeRecoveryPath"};

void drop_own_entries(Document& document) {
    for (const std::string_view key : own_entries) {
        if (document.kept.has(key)) document.kept.erase(key);
    }
}

void repair_layers(Document& document) {
    if (document.layers.empty()) document.layers.emplace_back().name = "0";
    const std::size_t count = document.layers.size();
    if (document.current_layer >= count) document.current_layer = 0;

    UndoRecord unneeded;
    EditContext edit(document, unneeded);
    change_everywhere(
        edit, [&](const Entity& entity) { return entity.layer >= count; },
        [](Entity& entity) { entity.layer = 0; });
}

/// Gives an id to each object of the model that has none, as in files of other programs.
/// Constraints refer to objects by their ids.
void give_missing_ids(Document& document) {
    const std::vector<EntityIndex> slots =
        document.entities.indices_where([](const Entity& entity) { return entity.id == 0; });
    const std::uint64_t first = document.next_id;
    if (slots.empty() || first + slots.back() + 1 < first) return;  // ids would overflow
    document.entities.edit_all(slots,
                               [&](EntityIndex i, Entity& entity) { entity.id = first + i; });
    document.next_id = first + slots.back() + 1;
}

std::string repair_blocks(Document& document) {
    const std::vector<std::string> names = document.remove_self_references();
    if (names.empty()) return {};
    return message("Removed references that made block{} {} contain itself.", plural(names.size()),
                   join(names, ", "));
}

std::string tell_hidden_blocks(const Document& document) {
    constexpr std::size_t most_names = 10;
    std::vector<std::string> off = layers_hiding_blocks(document);
    if (off.empty()) return {};
    const bool is_one = off.size() == 1;
    const std::size_t more = off.size() - std::min(off.size(), most_names);
    off.resize(off.size() - more);
    return message(
        "{}{} {} off, so blocks on {} are hidden, including their parts on other layers.",
        join(off, ", "), more > 0 ? message(" and {} more", more) : "", is_one ? "is" : "are",
        is_one ? "it" : "them");
}

}  // namespace

std::optional<std::filesystem::path> original_of_backup(const std::filesystem::path& file) {
    const std::string extension = file.extension().string();
    constexpr std::string_view mark = ".bak", digits = "0123456789";
    if (!extension.starts_with(mark) ||
        extension.find_first_not_of(digits, mark.size()) != extension.npos) {
        return {};
    }
    return file.parent_path() / file.stem();
}

Format format_of(const std::filesystem::path& file) {
    const std::string extension = original_of_backup(file).value_or(file).extension().string();
    return equal_ignoring_case(extension, ".dxf") ? Format::Dxf : Format::Native;
}

Result<Loaded> load(std::string_view bytes, Format format) {
    Result<Document> document =
        format == Format::Dxf ? io_dxf::read_dxf(bytes) : io_json::read_drawing(bytes);
    if (!document) return Failure{document.reason()};

    Loaded loaded{std::move(*document), {}};
    drop_own_entries(loaded.document);
    repair_layers(loaded.document);
    give_missing_ids(loaded.document);
    // Title blocks of older files don't say which texts in their cells come from the program and
    // which from the user. `update_cells` finds this out by comparing the texts with the present
    // values, such as the name of the drawing. So it is called before anything changes these
    // values.
    layout::update_cells(loaded.document.layouts, loaded.document);
    std::vector<std::string> notes;
    if (const auto warnings = loaded.document.kept.text(io_dxf::import_warnings_key)) {
        notes.emplace_back(*warnings);
    }
    if (std::string repaired = repair_blocks(loaded.document); !repaired.empty()) {
        notes.push_back(std::move(repaired));
    }
    if (format == Format::Dxf) {
        if (std::string hidden = tell_hidden_blocks(loaded.document); !hidden.empty())
            notes.push_back(std::move(hidden));
    }
    complete_older_drawing(loaded.document);
    // `modernize_blocks` measures the objects of blocks. So it needs to know whether their
    // coordinates are drawing units or millimetres of paper, which `complete_older_drawing` has
    // just stored in each block.
    modernize_blocks(loaded.document);
    loaded.notes = join(notes, " ");
    return loaded;
}

Result<Loaded> load_file(const std::filesystem::path& file) {
    const Result<std::string> bytes = platform::read_file(file);
    if (!bytes) return Failure{message("Could not read {}: {}", file.string(), bytes.reason())};
    return load(*bytes, format_of(file));
}

}  // namespace quv::outside
