#include "app/interface/shared_clipboard.h"

#include "app/app.h"

namespace quv::shared_clipboard {
namespace {

constexpr std::string_view label = "Sharing copied objects";

struct Written {
    std::string text;
    std::size_t hash;
};

}  // namespace

std::optional<std::string> take_text(App& app) {
    SharedClipboard& shared = *app.clipboard;
    if (std::exchange(shared.copied, false)) {
        app.jobs.start<Written>(
            {.label = std::string(label)},
            [content = app.memory.clipboard] {
                std::string text = clipboard::write(content);
                const std::size_t hash = std::hash<std::string>()(text);
                return Written{std::move(text), hash};
            },
            [copy = ++shared.copies](App& app, std::optional<Written> written) {
                if (!written || copy != app.clipboard->copies) return;
                app.clipboard->text = std::move(written->text);
                app.clipboard->known = written->hash;
            });
    }
    return std::exchange(shared.text, std::nullopt);
}

void hear(App& app) {
    SharedClipboard& shared = *app.clipboard;
    if (shared.copied || shared.text || app.jobs.running(label)) return;  // the newest stands here
    const std::shared_ptr<const std::string> text = shared.read();
    // Mostly it is what was copied here: nothing new, and perhaps very long.
    if (text == shared.heard.lock()) return;
    shared.heard = text;
    const std::size_t hash = std::hash<std::string>()(*text);
    if (std::exchange(shared.known, hash) == hash) return;
    if (auto content = clipboard::read(*text)) app.memory.clipboard = std::move(*content);
}

}  // namespace quv::shared_clipboard
