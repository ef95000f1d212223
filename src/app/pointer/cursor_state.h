#pragma once

#include <optional>
#include <vector>

#include "app/pointer/block_contents.h"
#include "app/pointer/cursor.h"
#include "app/pointer/grips.h"

namespace quv {

/// What the main button does on the canvas; the kind of the prompt decides.
enum class PointerTask : std::uint8_t {
    Select,      // picks and windows change the selection
    PickObject,  // the command gets the object under the pointer
    GivePoint    // the command gets the point to which the pointer leads
};

/// Where the pointer leads in the present frame.
struct Cursor {
    PointerTask task = PointerTask::Select;
    CursorPoint point;
    std::optional<EntityIndex> hovered;  // what a click would pick
    std::optional<Grip> grip;            // or stretch, without Shift
    TrackingState tracking;
    Grips grips;

    /// What the answers above were found for: they are looked for anew only when
    /// something of it has changed.
    struct Asked {
        PointerTask task = PointerTask::Select;
        CursorQuestion question;
        KindFilter filter = 0;
        Space::Moment moment;
        friend bool operator==(const Asked&, const Asked&) = default;
    };
    std::optional<Asked> asked;
    BlockContents blocks;
};

/// Several objects lie under a click: the user chooses one from a list.
struct SelectionCycling {
    std::vector<EntityIndex> candidates;  // the nearest first
    ScreenPoint opened_at;
    P at;
    PointerTask task = PointerTask::Select;
    bool shift = false;
    std::optional<EntityIndex> hovered;  // the row under the pointer
};

}  // namespace quv
