/*
 * Shares copied objects with other programs as text on the system clipboard. One method turns a
 * new copy into text in a background job and returns the finished text on a later call. The other
 * reads the system's text back into `memory.clipboard`. Both set `known_clipboard_`, the hash by
 * which text that was already dealt with is recognized.
 */
#include "app/app.h"

namespace quv {
namespace {

constexpr std::string_view label = "Sharing copied objects";

struct Written {
    std::string text;
    std::size_t hash;
};

}  // namespace

std::optional<std::string> App::take_copied_text() {
    if (std::exchange(copied, false)) {
        jobs.start<Written>(
            {.label = std::string(label)},
            [content = memory.clipboard] {
                std::string text = clipboard::write(content);
                const std::size_t hash = std::hash<std::string>()(text);
                return Written{std::move(text), hash};
            },
            [copy = ++copies_](App& app, std::optional<Written> written) {
                if (!written || copy != app.copies_) return;
                app.copied_text_ = std::move(written->text);
                app.known_clipboard_ = written->hash;
            });
    }
    return std::exchange(copied_text_, std::nullopt);
}

void App::hear_system_clipboard() {
    if (copied || copied_text_ || jobs.running(label)) return;  // the newest stands here
    const std::string text = system_clipboard();
    // Mostly it is what was copied here: nothing new, and perhaps very long.
    const std::size_t hash = std::hash<std::string>()(text);
    // The hash is stored before the text is read, so text that holds no objects is tried only
    // once, too.
    if (std::exchange(known_clipboard_, hash) == hash) return;
    if (auto content = clipboard::read(text)) memory.clipboard = std::move(*content);
}

}  // namespace quv
