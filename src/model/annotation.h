#pragma once

#include <string>
#include <vector>

#include "model/edit.h"

// Annotative objects keep their sizes in paper terms and list the annotation
// scales at which they show.
namespace quv::annotate {

/// Equal but for rounding.
bool same_scale(double a, double b);

/// Sets the drawing's annotation scale and adds it to the annotative objects
/// when the drawing wants that ("annoAutoScale").
void set_scale(EditContext& edit, double scale);
/// Only the second half, for the scale of a viewport.
void add_scale_to_objects(EditContext& edit, double scale);

/// The objects among these that `make_annotative` would change.
std::vector<EntityIndex> candidates(const Document& document,
                                    const std::vector<EntityIndex>& indices, bool annotative);

/// What is said of objects that a change has left alone.
std::string left_locked_message(std::size_t count);

struct Outcome {
    std::size_t changed = 0;
    std::vector<std::string> messages;  // for the user
};
/// Makes the candidates annotative at the current scale, or plain again. Objects
/// on locked layers stay as they are; the messages count them.
Outcome make_annotative(EditContext& edit, const std::vector<EntityIndex>& candidates,
                        bool annotative);

}  // namespace quv::annotate
