#pragma once

#include <cstdint>
#include <string>
#include <string_view>

#include "base/result.h"

namespace quv {

/// The number of this program's build. A build may have another one; 0 never looks
/// for updates.
#ifndef QUVCAD_BUILD_NUMBER
#define QUVCAD_BUILD_NUMBER 28
#endif
inline constexpr std::uint64_t build_number = QUVCAD_BUILD_NUMBER;

/// What the web server tells of the newest build.
struct Update {
    std::uint64_t build = 0;
    std::string version, notes;
    std::string url;  // of the program file
    std::string sha256;
    std::uint64_t size = 0;
    std::string released;  // "2026-03-05"
};

namespace updater {

/// An object with the members of `Update`, or a list of them in their order. Others are
/// passed over; `build` and `url` must be there.
Result<Update> parse_manifest(std::string_view text);

/// "March 5, 2026"; empty for what is no date.
std::string format_release_date(std::string_view released);

}  // namespace updater
}  // namespace quv
