#include "app/app.h"

namespace quv {

std::optional<std::string> App::take_copied_text() {
    if (!std::exchange(copied, false)) return {};
    return clipboard::write(memory.clipboard);
}

void App::hear_pasted_text(std::string_view text) {
    if (auto content = clipboard::read(text)) memory.clipboard = std::move(*content);
}

}  // namespace quv
