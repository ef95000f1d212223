#include "app/online/installation.h"

#include "app/interface/web_pages.h"
#include "base/text.h"
#include "platform/digest.h"
#include "platform/files.h"
#include "platform/memory.h"
#include "platform/process.h"
#include "platform/web.h"

namespace quv::updater {
namespace {

namespace fs = std::filesystem;

/// Downloads a file from our own web server. Fails if the address, or one to which it redirects,
/// belongs to another server.
Result<std::string> download(const std::string& address) {
    const std::string origin = message("https://{}/", web_host);
    const Failure foreign{message("Updates only come from {}.", web_host)};
    if (!address.starts_with(origin)) return foreign;
    constexpr std::size_t most_bytes = 400 << 20;
    Result<platform::WebAnswer> answer =
        platform::ask_web({.address = address, .seconds = 600, .most_bytes = most_bytes});
    if (!answer) return Failure{answer.reason()};
    if (!answer->address.starts_with(origin)) return foreign;
    if (answer->status >= 400) {
        return Failure{message("{}: status code {}", answer->address, answer->status)};
    }
    return std::move(answer->content);
}

Outcome check(const Update& update, std::string_view content) {
    constexpr std::size_t least_bytes = 100'000, digest_length = 64;
    if (content.size() < least_bytes || !platform::is_program(content)) {
        return Failure{"The download was not a valid program."};
    }
    if (update.sha256.size() != digest_length || content.size() != update.size) {
        return Failure{
            "The update manifest or download is incomplete. Please download the current installer "
            "from the website."};
    }
    if (!equal_ignoring_case(platform::sha256(content), update.sha256)) {
        return Failure{
            "The update checksum did not match. Your installed copy has not been changed."};
    }
    return Done{};
}

}  // namespace

fs::path previous_program(fs::path program) { return program.replace_extension("old"); }

void remove_leftovers(const fs::path& program) {
    platform::remove_temporary_files(program);
    const fs::path previous = previous_program(program);
    std::error_code ignored;
    // If the user has started "quvcad.old" itself, that is the running program and must stay.
    if (previous != program && fs::is_regular_file(previous, ignored))
        fs::remove(previous, ignored);
}

Outcome install_program(const Update& update, std::string_view content, const fs::path& program) {
    if (Outcome checked = check(update, content); !checked) return checked;
    std::error_code error;
    if (!fs::is_regular_file(program, error)) {
        return Failure{message("Could not replace quvCAD: {} no longer exists.", program.string())};
    }
    platform::ReplaceOptions options;
    // If the user has started "quvcad.old" itself, that is the running program, and it can't be its
    // own backup.
    if (const fs::path previous = previous_program(program); previous != program)
        options.backup = previous;
    const Outcome replaced = platform::replace_file(program, content, options);
    if (!replaced) return Failure{message("Could not replace quvCAD: {}", replaced.reason())};
    return Done{};
}

/// Whether the file of the program already has the version of this update. Another running copy or
/// the system may have installed it.
bool is_installed(const Update& update, const fs::path& program) {
    std::error_code error;
    if (fs::file_size(program, error) != update.size || error) return false;
    const Result<std::string> content = platform::read_file(program);
    return content && equal_ignoring_case(platform::sha256(*content), update.sha256);
}

Result<fs::path> download_and_install(const Update& update) {
    const platform::MemoryLimit limit;
    const fs::path program = platform::own_program();
    if (is_installed(update, program)) return program;
    const Result<std::string> content = download(update.url);
    if (!content) return Failure{content.reason()};
    const Outcome installed = install_program(update, *content, program);
    if (!installed) return Failure{installed.reason()};
    return program;
}

}  // namespace quv::updater
