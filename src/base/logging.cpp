/*
 * Writes short reports to standard error, controlled by two flags of the whole process. `set_up`
 * derives both from the environment; until it has run, `info` drops every text.
 */
#include "base/logging.h"

#include <unistd.h>

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <iterator>

namespace quv::logging {
namespace {

bool is_shown = false, has_colours = false;

std::string_view setting(const char* name) {
    const char* value = std::getenv(name);
    // An unset variable counts as an empty one, because a string view must not be made from null.
    return value ? value : "";
}

}  // namespace

void set_up() {
    constexpr std::string_view levels_with_reports[]{"info", "debug", "trace"};
    is_shown = std::ranges::count(levels_with_reports, setting("QUVCAD_LOG")) > 0;
    const std::string_view style = setting("QUVCAD_LOG_STYLE");
    has_colours = style == "always" || (style != "never" && ::isatty(STDERR_FILENO));
}

void info(std::string_view text) {
    if (!is_shown) return;
    // The length is passed along because a string view needn't end with a zero byte.
    std::fprintf(stderr, "quvcad: %s %.*s\n", has_colours ? "\033[32minfo\033[0m" : "info",
                 static_cast<int>(text.size()), text.data());
}

void log_if_failed(const Outcome& outcome) {
    if (!outcome) info(outcome.reason());
}

}  // namespace quv::logging
