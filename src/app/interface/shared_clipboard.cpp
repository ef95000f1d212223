#include "app/interface/shared_clipboard.h"

#include <new>

#include "app/app.h"
#include "platform/memory.h"

namespace quv::shared_clipboard {
namespace {

constexpr std::string_view label = "Sharing copied objects";

struct Written {
    std::string text;
    std::size_t hash;
};

void know(SharedClipboard& shared, const std::shared_ptr<const std::string>& text) {
    shared.heard = text;
    shared.known = std::hash<std::string>()(*text);
}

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
                if (copy != app.clipboard->copies) return;
                if (!written) {
                    // What stands there now is older than what was copied here.
                    know(*app.clipboard, app.clipboard->read());
                    return app.say(
                        "Other programs can't paste the copied objects: they need "
                        "more memory than there is.");
                }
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
    const auto before = shared.known;
    know(shared, text);
    if (shared.known == before) return;
    try {
        const platform::MemoryLimit limit;
        if (auto content = clipboard::read(*text)) app.memory.clipboard = std::move(*content);
    } catch (const std::bad_alloc&) {
        // What was copied earlier must not come in its place; the next PASTE tries again.
        app.memory.clipboard = {};
        shared.known.reset();
        shared.heard.reset();
        app.say(std::string(platform::not_enough_memory));
    }
}

}  // namespace quv::shared_clipboard
