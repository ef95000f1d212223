#pragma once

#include <cstdint>
#include <string>

namespace quv {

enum class Tone : std::uint8_t {
    Result,   // what a command has done
    Refusal,  // why something was not done
    Echo,     // a prompt, or input of the user
};

/// A line of the log above the command line.
struct LogLine {
    std::string text;
    Tone tone = Tone::Result;
};

}  // namespace quv
