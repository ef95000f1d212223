#pragma once

#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "model/edit.h"

// Finds objects that the rest of the program can't handle, and repairs the model.
namespace quv::manage {

inline constexpr std::string_view stray_layer = "is on a layer that does not exist";

/// The first thing that is wrong with an entity, as the end of a sentence.
std::optional<std::string_view> audit_entity(const Entity& entity, const Document& document);

struct Audit {
    std::vector<Document::AuditFinding> findings;  // in the model
    std::vector<EntityIndex> doubles;              // their id belongs to an earlier object
    bool current_layer_is_bad = false;
    std::vector<std::string> elsewhere;  // sentences on sheets and blocks, which stay

    std::size_t errors() const {
        return findings.size() + doubles.size() + current_layer_is_bad + elsewhere.size();
    }
};
/// The definition of an edited block is old: its objects are the document's own.
Audit audit(const Document& document, std::optional<std::string_view> edited_block = {});

struct Repair {
    std::size_t fixed = 0, removed = 0;
};
Repair repair(EditContext& edit, const Audit& audit);

}  // namespace quv::manage
