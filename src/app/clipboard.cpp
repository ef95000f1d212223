#include "app/app.h"

namespace quv {

std::optional<std::string> App::take_copied_text() {
    if (!std::exchange(copied, false)) return {};
    std::string text = clipboard::write(memory.clipboard);
    known_clipboard_ = std::hash<std::string>()(text);
    return text;
}

void App::hear_system_clipboard() {
    if (copied) return;  // the newest stands here
    const std::string text = system_clipboard();
    // Mostly it is what was copied here: nothing new, and perhaps very long.
    const std::size_t hash = std::hash<std::string>()(text);
    if (std::exchange(known_clipboard_, hash) == hash) return;
    if (auto content = clipboard::read(text)) memory.clipboard = std::move(*content);
}

}  // namespace quv
