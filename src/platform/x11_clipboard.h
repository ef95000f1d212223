#pragma once

#include <future>
#include <memory>
#include <optional>
#include <string>

namespace quv::platform {

/// The clipboard shared with other programs under X11. Large texts go out and come
/// in by parts: the server refuses a request above some 16 MB and ends the program
/// that sent it.
class X11Clipboard {
  public:
    /// Without a display, or without a thread to answer others, the text stays in
    /// this program.
    X11Clipboard();
    ~X11Clipboard();

    void set(std::string text);
    /// Takes the clipboard for a text that is still being written and begins like this;
    /// others wait for its end.
    void begin(std::string beginning);
    void finish(std::string text);
    /// Asks the program that owns the clipboard; null when it does not answer.
    std::shared_ptr<const std::string> get() const;
    /// How the text begins, without waiting for a program that takes its time: then nothing.
    std::optional<std::string> glance();

    /// Whether our text would be lost with this program, and the desktop can keep it.
    bool has_heir() const;
    /// Gives it away, as long as the desktop goes on taking it.
    void hand_over();

  private:
    class Owner;
    std::unique_ptr<Owner> owner_;
    std::future<std::optional<std::string>> glance_;  // an answer that is still on its way
    std::shared_ptr<const std::string> own_text_ = std::make_shared<const std::string>();
};

}  // namespace quv::platform
