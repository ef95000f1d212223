#pragma once

#include <cstdint>
#include <string>

namespace quv {

enum class Tone : std::uint8_t {
    Result,   // what a command has brought about
    Refusal,  // why something was not done
    Echo,     // what was asked or typed
};

/// Of the log that one reads above the command line.
struct LogLine {
    std::string text;
    Tone tone = Tone::Result;
};

}  // namespace quv
