#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/result.h"

namespace quv {

/// The build number of this program. A program with the number 0 looks for updates only if the
/// environment variable QUVCAD_UPDATE_URL has an address.
#ifndef QUVCAD_BUILD_NUMBER
#define QUVCAD_BUILD_NUMBER 28
#endif
inline constexpr std::uint64_t build_number = QUVCAD_BUILD_NUMBER;

/// What the web server says about the newest build.
struct Update {
    std::uint64_t build = 0;
    std::string version, notes;
    std::string url;  // address of the program file
    std::string sha256;
    std::uint64_t size = 0;
    std::string released;  // date such as "2026-03-05"
};

namespace updater {

/// Reads the server's answer: a JSON object with the members of `Update`, or a list of their values
/// in this order. Unknown members are ignored, but `build` and `url` are required.
Result<Update> parse_manifest(std::string_view text);

/// Formats a date for the user: "2026-03-05" gives "March 5, 2026". Returns an empty text if the
/// input is no date.
std::string format_release_date(std::string_view released);

}  // namespace updater
}  // namespace quv
