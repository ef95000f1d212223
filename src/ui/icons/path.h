#pragma once

#include <array>
#include <string>
#include <string_view>
#include <vector>

namespace quv::icons {

/// One step of a path: a command with its numbers, such as "L 3 4" for a line to 3,4. All
/// coordinates are absolute. The last two numbers of a command are the point to which it leads.
struct PathStep {
    char command;  // M, L, C, Q, A or Z
    std::array<float, 7> numbers{};
};
std::vector<PathStep> read_path(std::string_view data);
/// Reads a list of points such as "3,13 12,17 21,13" as a path of straight lines.
std::vector<PathStep> read_points(std::string_view points, bool closed);
std::string write_path(const std::vector<PathStep>& path);

/// Returns how many numbers a command has: 2 for L, 7 for A.
std::size_t count_of(char command);

}  // namespace quv::icons
