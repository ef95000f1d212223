#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Annotative objects store their sizes, such as text heights, in millimetres of paper. They list
// the annotation scales at which they show. The setting "annoAll" shows them at all other scales,
// too.
namespace quv::annotate {

/// Whether two scales are equal except for rounding errors.
bool same_scale(double a, double b);

/// Whether an object is annotative, but doesn't list this scale.
bool lacks_scale(const Entity& entity, double scale);
/// Adds a scale to an annotative object that lacks it. Doesn't change any other object.
void add_scale(Entity& entity, double scale);

/// Sets the drawing's annotation scale. If the setting "annoAutoScale" is on, also adds the scale
/// to all annotative objects of the model and of the blocks that it shows.
void set_scale(EditContext& edit, double scale);
/// Adds a scale, such as that of a viewport, to all annotative objects of the model and of the
/// blocks that it shows. Does nothing if the setting "annoAutoScale" is off.
void add_scale_to_objects(EditContext& edit, double scale);
/// Whether the model shows annotative objects that lack this scale.
bool shows_objects_without(const Document& document, double scale);

/// Returns the objects among `indices` that `make_annotative` can change.
std::vector<EntityIndex> candidates(const Document& document,
                                    const std::vector<EntityIndex>& indices, bool annotative);

/// Returns a message such as "2 objects on locked layers were not changed."
std::string left_locked_message(std::size_t count);
/// Returns a message such as "2 objects that don't show are left out."
std::string left_hidden_message(std::size_t count);

struct Outcome {
    std::size_t changed = 0;
    std::vector<Result<std::string>> messages;  // what the user is told
};
/// Makes objects annotative at the current annotation scale, or turns them into ordinary objects
/// again. They stay as large as they show now. Objects on locked layers are not changed; a message
/// tells how many.
Outcome make_annotative(EditContext& edit, const std::vector<EntityIndex>& candidates,
                        bool annotative);

}  // namespace quv::annotate
