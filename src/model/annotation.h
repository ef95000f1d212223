#pragma once

#include <optional>
#include <string>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

// Annotative objects keep their size on paper at every scale. They store sizes such as text heights
// in millimetres of paper, and list the annotation scales at which they are visible. With the
// setting "annoAll" they are visible at all other scales, too.
namespace quv::annotate {

/// Whether two scales are equal except for rounding errors.
bool same_scale(double a, double b);

/// Whether an object is annotative, but its list of annotation scales lacks `scale`.
bool lacks_scale(const Entity& entity, double scale);
/// Adds a scale to the list of an annotative object, unless the list has it. Doesn't change an
/// object that isn't annotative.
void add_scale(Entity& entity, double scale);

/// Sets the drawing's annotation scale. If the setting "annoAutoScale" is on, also adds the scale
/// to all annotative objects of the model, and of the blocks that are used there.
void set_scale(EditContext& edit, double scale);
/// Adds a scale, such as that of a viewport, to all annotative objects of the model, and of the
/// blocks that are used there. Does nothing if the setting "annoAutoScale" is off.
void add_scale_to_objects(EditContext& edit, double scale);
/// Whether the model, or a block that is used there, has annotative objects that lack this scale.
bool shows_objects_without(const Document& document, double scale);

/// Returns the objects at `indices` that `make_annotative` can change. If `annotative` is true,
/// these are the texts, leaders, hatches and dimensions that aren't annotative yet. If it is false,
/// these are the annotative ones, which can become ordinary objects again.
std::vector<EntityIndex> candidates(const Document& document,
                                    const std::vector<EntityIndex>& indices, bool annotative);

/// Returns a message such as "2 objects on locked layers were not changed."
std::string left_locked_message(std::size_t count);
/// Returns a message such as "2 hidden objects were skipped."
std::string left_hidden_message(std::size_t count);

struct Outcome {
    std::size_t changed = 0;
    std::vector<Result<std::string>> messages;  // messages for the user
};
/// Makes objects annotative at the current annotation scale. If `annotative` is false, turns
/// annotative objects into ordinary ones again. The objects keep their present size on the screen.
/// Objects on locked layers don't change, and a message tells how many there are.
Outcome make_annotative(EditContext& edit, const std::vector<EntityIndex>& candidates,
                        bool annotative);

}  // namespace quv::annotate
