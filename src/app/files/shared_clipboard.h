#pragma once

#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>

namespace quv {

class App;

/// The connection to the system's clipboard, through which running copies of the program exchange
/// objects.
struct SharedClipboard {
    /// Functions of the window that read and write the clipboard. Without a window they are empty,
    /// and objects can be pasted only in this program.
    std::function<std::shared_ptr<const std::string>()> read;
    std::function<void(std::string beginning)> begin;
    std::function<void(std::string text)> finish;

    std::uint64_t copies = 0;  // how often objects have been copied
    /// The hash of the clipboard text that this program has read or written last.
    std::optional<std::size_t> known;
    /// The last text that was read. While this program owns the clipboard, reading returns the same
    /// string object again.
    std::weak_ptr<const std::string> last_text;
};

namespace shared_clipboard {

/// Puts the copied objects on the system's clipboard. A job writes them as text, since that may
/// take seconds.
void share(App& app);
/// Waits until the copied objects are written to the clipboard.
void finish(App& app);
/// Reads the system's clipboard. If another running copy of the program has put objects there, they
/// replace those in `App::memory`. Other text changes nothing. Returns false if the program that
/// owns the clipboard doesn't answer.
bool read_objects(App& app);
/// Returns the clipboard as text, for text fields and for prompts that take text. If it holds
/// copied objects, returns the texts among these.
std::string as_text(App& app);

}  // namespace shared_clipboard
}  // namespace quv
