#pragma once

#include <cstdint>
#include <filesystem>
#include <optional>
#include <string>
#include <vector>

namespace quv::ui {

/// What the arguments of the command line ask for.
struct StartOptions {
    /// The value of `--bench`: a number of objects or the path of a drawing. The program then
    /// measures its speed without opening a window.
    std::optional<std::string> benchmark;
    /// The value of `--stress`: the program opens a generated drawing with this many objects.
    std::optional<std::uint64_t> stress;
    /// The first argument that doesn't begin with "--" and names an existing file: the drawing to
    /// open.
    std::optional<std::filesystem::path> file;
};
StartOptions parse_arguments(const std::vector<std::string>& arguments);

}  // namespace quv::ui
