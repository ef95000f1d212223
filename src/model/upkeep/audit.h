#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Finds damaged objects, which the rest of the program can't handle. Repairs those in model space.
// For those on sheets and in blocks, gives only messages.
namespace quv::manage {

inline constexpr std::string_view stray_layer = "is on a layer that does not exist";

/// Returns the first error of an entity, such as "is empty text", which messages put behind the
/// name of the object. Returns nothing if the entity has no error.
std::optional<std::string_view> audit_entity(const Entity& entity, const Document& document);

struct Audit {
    std::vector<Document::AuditFinding> findings;  // errors of objects in the model
    std::vector<EntityIndex> doubles;  // objects whose id belongs to an earlier object, too
    bool current_layer_is_bad = false;
    // Messages about objects on sheets and in blocks. These objects aren't repaired.
    std::vector<std::string> elsewhere;

    std::size_t errors() const {
        return findings.size() + doubles.size() + current_layer_is_bad + elsewhere.size();
    }
};
/// Searches a drawing for errors. `edited_block` is the block that is open in the block editor.
/// `document` then has the objects of this block in its model space, as the user has edited them.
/// The definition of the block in `document.blocks` still has the older objects, so it isn't
/// searched.
Audit audit(const Document& document, std::optional<std::string_view> edited_block = {});

struct Repair {
    std::size_t fixed = 0, removed = 0;
};
Repair repair(EditContext& edit, const Audit& audit);

}  // namespace quv::manage
