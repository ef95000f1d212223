#include "commands/links/leftovers.h"

#include <algorithm>
#include <set>

#include "base/json.h"
#include "model/styles/style_records.h"
#include "model/upkeep/purge.h"

namespace quv::commands {
namespace {

using Names = std::set<std::string, std::less<>>;

/// The setting that has the names of all styles from attached drawings. It has one list for each
/// kind of style.
constexpr std::string_view attached_styles = "attachedStyles";

Names noted_styles(const Props& settings, const StyleKind& kind) {
    Names names;
    const Json* noted = json_member(settings.find(attached_styles), kind.records);
    if (!noted || !noted->is_array()) return names;
    for (const Json& name : *noted) {
        if (const auto text = json_as_text(&name)) names.emplace(*text);
    }
    return names;
}

void remove_old_blocks(EditContext& edit, const std::string& name, const BlockMap& brought) {
    const auto is_old = [&](std::string_view block_name, const Block& block) {
        return block.kept.text("xrefParent") == name &&
               !brought.find(block_name.substr(std::min(name.size() + 1, block_name.size())));
    };
    const BlockMap& blocks = edit.document().blocks;
    const bool any = std::ranges::any_of(
        blocks, [&](const BlockMap::Entry& entry) { return is_old(entry.name, *entry.block); });
    if (any) manage::remove_unused_blocks(edit, is_old);
}

/// Removes all unused styles that came from attached drawings. Stores the names of those that are
/// still in use, so that a later Reload can remove them. `before` are the settings before the new
/// version of the attached drawing was added.
void remove_old_styles(EditContext& edit, const Props& before) {
    Json noted = Json::object();
    for (const StyleKind* kind : {&dim_style_kind, &text_style_kind}) {
        const Props& settings = edit.document().settings;
        Names came = noted_styles(before, *kind);
        const Json* records = settings.find(kind->records);
        if (!records || !records->is_object()) continue;
        for (const auto& [name, record] : records->items()) {
            if (!styles::record(before, *kind, name)) came.insert(name);
        }
        if (came.empty()) continue;
        manage::remove_unused_styles(edit, *kind,
                                     [&](std::string_view name) { return came.contains(name); });
        std::erase_if(came, [&](const std::string& name) {
            return !styles::record(edit.document().settings, *kind, name);
        });
        noted[std::string(kind->records)] = came;
    }
    const Json* present = before.find(attached_styles);
    if (!noted.empty() && !(present && *present == noted)) {
        edit.set_setting(attached_styles, std::move(noted));
    }
}

}  // namespace

void remove_leftovers(EditContext& edit, const std::string& name, const BlockMap& brought,
                      const Props& before, const Document* whole) {
    const Document& edited = edit.document();
    if (edited.paper_space && !whole) return;
    Document drawing = edited.paper_space ? *whole : edited;
    drawing.blocks = edited.blocks;
    drawing.settings = edited.settings;
    UndoRecord unneeded;
    EditContext cleaning(drawing, unneeded);
    remove_old_blocks(cleaning, name, brought);
    remove_old_styles(cleaning, before);
    if (!drawing.blocks.same(edited.blocks)) edit.set_blocks(drawing.blocks);
    if (!drawing.settings.same(edited.settings)) edit.set_settings(drawing.settings);
}

}  // namespace quv::commands
