#include "base/job.h"

#include <array>
#include <cstdio>
#include <exception>

#include "base/logging.h"

namespace quv {

void AnyJob::note_failure() const {
    const auto note = [this](const char* why) {
        std::array<char, 500> line;  // on the stack, since the memory may have run out
        std::snprintf(line.data(), line.size(), "\"%s\" failed: %s", label_.c_str(), why);
        logging::info(line.data());
    };
    try {
        throw;
    } catch (const std::exception& failure) {
        note(failure.what());
    } catch (...) {
        note("unknown reason");
    }
}

}  // namespace quv
