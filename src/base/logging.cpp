#include "base/logging.h"

#include <spdlog/sinks/stdout_color_sinks.h>
#include <spdlog/spdlog.h>

#include <cstdlib>

namespace quv::logging {
namespace {

std::string setting(const char* name) {
    const char* value = std::getenv(name);
    return value ? value : "";
}

}  // namespace

void set_up() {
    const std::string level = setting("QUVCAD_LOG"), style = setting("QUVCAD_LOG_STYLE");
    const auto colours = style == "always"  ? spdlog::color_mode::always
                         : style == "never" ? spdlog::color_mode::never
                                            : spdlog::color_mode::automatic;
    try {
        spdlog::set_default_logger(spdlog::stderr_color_mt("quvcad", colours));
        spdlog::set_level(level.empty() ? spdlog::level::err : spdlog::level::from_str(level));
    } catch (const spdlog::spdlog_ex&) {
        // The program works as well without a log.
    }
}

void error(std::string_view text) { spdlog::error("{}", text); }
void info(std::string_view text) { spdlog::info("{}", text); }

}  // namespace quv::logging
