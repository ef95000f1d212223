#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace quv {

class App;

/// The clipboard of the system, by which running copies of the program share objects.
struct SharedClipboard {
    std::function<std::shared_ptr<const std::string>()> read = [] {  // asks the window
        return std::make_shared<const std::string>();
    };
    bool copied = false;  // objects, since the system heard of it
    std::uint64_t copies = 0;
    std::optional<std::string> text;  // of the newest copy, until the window takes it
    /// The hash of the system's text for which `App::memory` holds the objects.
    std::optional<std::size_t> known;
    std::weak_ptr<const std::string> heard;  // the last text, while it stands there
};

namespace shared_clipboard {

/// What stands for the copied objects there; once for each copy. Written in the
/// background, since it may take a second.
std::optional<std::string> take_text(App& app);
/// Objects that another running copy has put there; other text changes nothing.
void hear(App& app);

}  // namespace shared_clipboard
}  // namespace quv
