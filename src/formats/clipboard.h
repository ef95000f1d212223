#pragma once

#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <vector>

#include "model/document.h"

namespace quv {

/// Copied objects with everything that they may refer to. One for all drawings of
/// the program; running copies of it exchange theirs as a text.
struct ClipboardContent {
    /// The serial of the drawing; absent when it is open in another program.
    std::optional<std::uint64_t> source;
    Shared<std::vector<Entity>> entities;  // perhaps a million, so nobody copies them
    std::vector<Layer> layers;
    BlockMap blocks;
    Props settings;
    /// Comes to lie on the point where the objects are inserted.
    P base;
    bool from_sheet = false;  // which counts in millimetres, whatever the unit

    std::span<const Entity> objects() const {
        return entities ? std::span<const Entity>(*entities) : std::span<const Entity>();
    }
    bool empty() const { return objects().empty(); }
};

namespace clipboard {

/// How the text of copied objects begins.
inline constexpr std::string_view tag = "quvCAD-clipboard:";
std::string write(const ClipboardContent& content);
/// By its first characters alone.
bool holds_objects(std::string_view text);
/// Nothing for every text but one that `write` has made and that holds objects.
std::optional<ClipboardContent> read(std::string_view text);
/// Their texts, a line each, for who pastes them into another text.
std::string words(const ClipboardContent& content);

}  // namespace clipboard
}  // namespace quv
