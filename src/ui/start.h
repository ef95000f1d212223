#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace quv::ui {

/// What the program's arguments ask for.
struct StartOptions {
    /// `--bench`, with an object count or a drawing's path: no window opens.
    std::optional<std::string> benchmark;
    /// `--stress`: a generated drawing of so many objects.
    std::optional<std::uint64_t> stress;
    /// The first other argument that names something existing.
    std::optional<std::filesystem::path> file;
};
StartOptions parse_arguments(const std::vector<std::string>& arguments);

}  // namespace quv::ui
