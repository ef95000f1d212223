#include "app/app.h"

namespace quv {

std::optional<std::string> App::take_copied_text() {
    if (!std::exchange(copied, false)) return {};
    return clipboard::write(memory.clipboard);
}

void App::hear_system_clipboard() {
    if (auto content = clipboard::read(system_clipboard())) memory.clipboard = std::move(*content);
}

}  // namespace quv
