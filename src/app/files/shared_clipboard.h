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
    /// These ask the window; without one the objects stay in this program.
    std::function<std::shared_ptr<const std::string>()> read;
    std::function<void(std::string beginning)> begin;
    std::function<void(std::string text)> finish;

    std::uint64_t copies = 0;
    /// The hash of the system's text for which `App::memory` holds the objects.
    std::optional<std::size_t> known;
    std::weak_ptr<const std::string> heard;  // the last text, while it stands there
};

namespace shared_clipboard {

/// Takes the clipboard for the copied objects. The text that stands for them there is written
/// in the background, since it may take seconds.
void share(App& app);
/// Waits until that is done.
void finish(App& app);
/// Objects that another running copy has put there; other text changes nothing. False when
/// the program that has the clipboard doesn't answer.
bool hear(App& app);
/// What fields and prompts for a text take: any text as it is, and of copied objects their texts.
std::string words(App& app);

}  // namespace shared_clipboard
}  // namespace quv
