#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

namespace quv {

/// Copied objects, with the layers, blocks and settings that they may refer to. All drawings of the
/// program share one clipboard. Programs that run at the same time exchange its content as text.
struct ClipboardContent {
    /// Serial number of the drawing from which the objects come. Absent if another program has
    /// copied them.
    std::optional<std::uint64_t> source;
    Shared<std::vector<Entity>> entities;  // copies share the list, which may be very long
    std::vector<Layer> layers;
    BlockMap blocks;
    Props settings;
    /// Base point of the copied objects. Pasting puts this point where the user inserts them.
    P base;
    bool from_sheet = false;  // true for objects of a layout, which count in millimetres

    std::span<const Entity> objects() const {
        return entities ? std::span<const Entity>(*entities) : std::span<const Entity>();
    }
    bool empty() const { return objects().empty(); }
};

namespace clipboard {

/// The beginning of every clipboard text that holds copied objects.
inline constexpr std::string_view tag = "quvCAD-clipboard:";
std::string write(const ClipboardContent& content);
/// Whether a text seems to hold copied objects. Only its first characters are examined.
bool holds_objects(std::string_view text);
/// Returns the content from a text that `write` has made. Returns nothing for any other text, and
/// for content without objects.
std::optional<ClipboardContent> read(std::string_view text);
/// Returns the texts of the copied objects, one on each line, for pasting them into a text field.
std::string texts_as_lines(const ClipboardContent& content);

}  // namespace clipboard
}  // namespace quv
