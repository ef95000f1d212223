#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace quv::icons {

/// One step of a path, with absolute coordinates. The last two numbers that its
/// command has are where it leads.
struct PathStep {
    char command;  // M, L, C, Q, A or Z
    std::array<float, 7> numbers{};
};
std::vector<PathStep> read_path(std::string_view data);
/// "3,13 12,17 21,13"
std::vector<PathStep> read_points(std::string_view points, bool closed);
std::string write_path(const std::vector<PathStep>& path);

/// How many numbers a command has.
std::size_t count_of(char command);

}  // namespace quv::icons
