/*
 * Translates between the text of a path and a list of steps with absolute coordinates. `read_path`
 * takes letters and numbers from a Reader and tracks the current point, so that relative,
 * horizontal and vertical commands become plain steps. `read_points` reuses it for lists of
 * points, and `write_path` turns steps back into text.
 */
#include "ui/icons/path.h"

#include <charconv>
#include <optional>

#include "base/numbers.h"

namespace quv::icons {
namespace {

/// Reads letters and numbers from the path data of an icon. Only spaces and commas may separate
/// them, which is enough for the icons of this program.
class Reader {
  public:
    explicit Reader(std::string_view text) : at_(text.data()), end_(at_ + text.size()) {}

    std::optional<float> number() {
        skip();
        float value = 0;
        const auto [stop, error] = std::from_chars(at_, end_, value);
        // The position stays at the character that isn't a number, so `letter` can read it as the
        // next command.
        if (error != std::errc()) return std::nullopt;
        at_ = stop;
        return value;
    }
    /// Returns the next letter; 0 at the end of the text.
    char letter() {
        skip();
        return at_ < end_ ? *at_++ : '\0';
    }

  private:
    void skip() {
        while (at_ < end_ && (*at_ == ' ' || *at_ == ',')) ++at_;
    }
    const char *at_, *end_;
};

}  // namespace

// H and V are missing because `read_path` turns them into L. A result of 0 means Z or an unknown
// command.
std::size_t count_of(char command) {
    switch (command) {
        case 'M':
        case 'L':
            return 2;
        case 'Q':
            return 4;
        case 'C':
            return 6;
        case 'A':
            return 7;
        default:
            return 0;
    }
}

std::vector<PathStep> read_path(std::string_view data) {
    std::vector<PathStep> path;
    Reader reader(data);
    float x = 0, y = 0, start_x = 0, start_y = 0;
    while (const char letter = reader.letter()) {
        const bool relative = letter >= 'a';
        char command = static_cast<char>(relative ? letter - 'a' + 'A' : letter);
        if (command == 'Z') {
            path.push_back({'Z'});
            x = start_x;
            y = start_y;
            continue;
        }
        // A factor that adds the current point for relative commands and nothing for absolute
        // ones. After "M5 3", both "h4" and "H9" become L 9 3.
        const float from_x = relative ? 1.0f : 0.0f;
        while (std::optional<float> first = reader.number()) {
            PathStep step{command == 'H' || command == 'V' ? 'L' : command};
            const float base_x = from_x * x, base_y = from_x * y;
            if (command == 'H') {
                step.numbers = {base_x + *first, y};
            } else if (command == 'V') {
                step.numbers = {x, base_y + *first};
            } else {
                step.numbers[0] = *first;
                const std::size_t count = count_of(command);
                // Numbers missing at the end of a command count as 0.
                for (std::size_t i = 1; i < count; ++i)
                    step.numbers[i] = reader.number().value_or(0);
                for (std::size_t i = command == 'A' ? 5 : 0; i < count; i += 2) {
                    step.numbers[i] += base_x;
                    step.numbers[i + 1] += base_y;
                }
            }
            const std::size_t end = count_of(step.command);
            // Numbers after an unknown command can't be interpreted, so reading ends here with the
            // steps found so far.
            if (end == 0) return path;
            x = step.numbers[end - 2];
            y = step.numbers[end - 1];
            if (command == 'M') {
                start_x = x;
                start_y = y;
            }
            path.push_back(step);
            if (command == 'M') command = 'L';  // "M 1 1 2 2" means "M 1 1 L 2 2"
        }
    }
    return path;
}

std::vector<PathStep> read_points(std::string_view points, bool closed) {
    // The M takes the first point, and `read_path` treats the pairs after it as lines.
    std::vector<PathStep> path = read_path('M' + std::string(points));
    if (closed) path.push_back({'Z'});
    return path;
}

std::string write_path(const std::vector<PathStep>& path) {
    std::string out;
    for (const PathStep& step : path) {
        out += step.command;
        // The space after each number keeps neighbours apart: a line to 9,3 becomes "L9 3 ".
        for (std::size_t i = 0; i < count_of(step.command); ++i)
            out += format_shortest_single(step.numbers[i]) + " ";
    }
    return out;
}

}  // namespace quv::icons
