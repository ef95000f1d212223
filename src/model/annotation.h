#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Annotative objects keep their sizes in paper terms and list the annotation
// scales at which they show.
namespace quv::annotate {

/// Equal but for rounding.
bool same_scale(double a, double b);

/// Whether an object is annotative, but not at this scale.
bool lacks_scale(const Entity& entity, double scale);
/// To such an object; all others stay as they are.
void add_scale(Entity& entity, double scale);

/// Sets the drawing's annotation scale and adds it to the annotative objects, also to those in
/// the blocks that the model shows, when the drawing wants that ("annoAutoScale").
void set_scale(EditContext& edit, double scale);
/// Only the second half, for the scale of a viewport.
void add_scale_to_objects(EditContext& edit, double scale);
/// Whether the model shows annotative objects that aren't made for this scale.
bool shows_objects_without(const Document& document, double scale);

/// The objects among these that `make_annotative` would change.
std::vector<EntityIndex> candidates(const Document& document,
                                    const std::vector<EntityIndex>& indices, bool annotative);

/// What is said of objects that a change has left alone.
std::string left_locked_message(std::size_t count);
/// "2 objects that don't show are left out."
std::string left_hidden_message(std::size_t count);

struct Outcome {
    std::size_t changed = 0;
    std::vector<Result<std::string>> messages;  // for the user
};
/// Makes the candidates annotative at the current scale, or plain again; they stay as large as
/// they show. Objects on locked layers stay as they are; the messages count them.
Outcome make_annotative(EditContext& edit, const std::vector<EntityIndex>& candidates,
                        bool annotative);

}  // namespace quv::annotate
