#pragma once

#include <future>
#include <memory>
#include <optional>
#include <string>

namespace quv::platform {

/// The clipboard that all programs on an X11 desktop share. Long texts are sent and received in
/// parts: the X server refuses a request of more than about 16 MB, and ends the program that has
/// sent it.
class X11Clipboard {
  public:
    /// Without a display, or without a thread to answer other programs, the clipboard works only
    /// within this program.
    X11Clipboard();
    ~X11Clipboard();

    void set(std::string text);
    /// Makes this program the owner of the clipboard before the text for it is complete.
    /// `beginning` is the start of the text. Other programs that ask for the text wait until
    /// `finish` is called.
    void begin(std::string beginning);
    void finish(std::string text);
    /// Returns the text in the clipboard, or null if the program that owns it doesn't answer.
    std::shared_ptr<const std::string> get() const;
    /// Returns the beginning of the text in the clipboard, or nothing if the program that owns the
    /// text doesn't answer at once.
    std::optional<std::string> glance();

    /// Whether the clipboard has a text of this program, and the desktop can keep it when the
    /// program ends.
    bool can_outlive_program() const;
    /// Hands the text to the desktop's clipboard manager. Waits until the manager has all of it or
    /// stops asking.
    void hand_over();

  private:
    class Owner;
    std::unique_ptr<Owner> owner_;
    /// The answer that `glance` still awaits from another program.
    std::future<std::optional<std::string>> glance_;
    std::shared_ptr<const std::string> own_text_ = std::make_shared<const std::string>();
};

}  // namespace quv::platform
