#include "app/files/shared_clipboard.h"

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

}  // namespace

void share(App& app) {
    SharedClipboard& shared = *app.clipboard;
    if (!shared.begin) return;
    shared.begin(std::string(clipboard::tag));
    app.jobs.start<Written>(
        {.label = std::string(label)},
        [content = app.memory.clipboard] {
            std::string text = clipboard::write(content);
            const std::size_t hash = std::hash<std::string>()(text);
            return Written{std::move(text), hash};
        },
        [copy = ++shared.copies](App& app, std::optional<Written> written) {
            SharedClipboard& shared = *app.clipboard;
            if (copy != shared.copies) return;
            if (written) {
                shared.known = written->hash;
                return shared.finish(std::move(written->text));
            }
            shared.finish({});
            app.say(Failure{
                "There is not enough memory to share the copied objects with other programs."});
        });
}

void finish(App& app) { app.jobs.finish(app, label); }

bool read_objects(App& app) {
    SharedClipboard& shared = *app.clipboard;
    if (!shared.read) return true;
    const std::shared_ptr<const std::string> text = shared.read();
    if (!text) return false;
    // Usually the clipboard has the text that this program has copied itself. Then `read` returns
    // the same string object again, so that a very long text isn't hashed each time.
    if (text == shared.last_text.lock()) return true;
    shared.last_text = text;
    const std::size_t hash = std::hash<std::string>()(*text);
    if (std::exchange(shared.known, hash) == hash) return true;
    try {
        const platform::MemoryLimit limit;
        if (auto content = clipboard::read(*text)) app.memory.clipboard = std::move(*content);
    } catch (const std::bad_alloc&) {
        // There was not enough memory to read the clipboard. The objects in `memory` were copied
        // before those in the clipboard, so PASTE must not insert them. The next PASTE reads the
        // clipboard again.
        app.memory.clipboard = {};
        shared.known.reset();
        shared.last_text.reset();
        app.say(Failure{std::string(platform::not_enough_memory)});
    }
    return true;
}

std::string as_text(App& app) {
    if (!app.clipboard->read) return {};
    const std::shared_ptr<const std::string> text = app.clipboard->read();
    if (!text) return {};
    if (!clipboard::holds_objects(*text)) return *text;
    read_objects(app);
    return clipboard::texts_as_lines(app.memory.clipboard);
}

}  // namespace quv::shared_clipboard
