#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// The interface between the program and its window. There are two kinds of windows: a real one, and
// one that exists only in memory, for tests and for `quvcad-session`.
namespace quv::platform {

// clang-format off
enum class Key : std::uint8_t {
    None, Escape, Enter, Tab, Backspace, Delete, Insert, Space,
    Left, Right, Up, Down, Home, End, PageUp, PageDown,
    F1, F2, F3, F4, F5, F6, F7, F8, F9, F10, F11, F12,
    A, B, C, D, E, F, G, H, I, J, K, L, M, N, O, P, Q, R, S, T, U, V, W, X, Y, Z,
    Num0, Num1, Num2, Num3, Num4, Num5, Num6, Num7, Num8, Num9,
    Plus, Minus, Comma, Period, Slash
};
// clang-format on

struct Modifiers {
    bool ctrl = false, shift = false, alt = false;
    friend bool operator==(const Modifiers&, const Modifiers&) = default;
};

enum class Button : std::uint8_t { Left, Right, Middle };

/// A key has gone down, or it is held and repeats.
struct KeyPress {
    Key key = Key::None;
    Modifiers mods;
    bool repeat = false;
};
struct KeyRelease {
    Key key = Key::None;
    Modifiers mods;
};
/// Characters from the keyboard or an input method, in UTF-8.
struct Typed {
    std::string text;
    /// Whether the text comes from the decimal key of the number pad. On some layouts this types a
    /// comma.
    bool by_decimal_key = false;
};
/// The new position of the pointer, in points from the window's upper left corner.
struct PointerMove {
    float x = 0, y = 0;
};
struct PointerLeave {};
struct PointerButton {
    Button button = Button::Left;
    bool down = false;
    Modifiers mods;
    /// Whether the button was released where the window could not notice it. The drag is then
    /// cancelled.
    bool is_lost = false;
};
struct Wheel {
    float x = 0, y = 0;  // steps of the wheel; up is positive
    Modifiers mods;
};
struct FilesDropped {
    std::vector<std::filesystem::path> paths;
};
struct CloseRequest {};
/// The system ends the program, for example at logout, so there is no time to ask the user
/// anything.
struct EndRequest {};
/// The window must be drawn again: it has another size, or a covered part of it shows again.
struct Exposed {};
using Event = std::variant<KeyPress, KeyRelease, Typed, PointerMove, PointerLeave, PointerButton,
                           Wheel, FilesDropped, CloseRequest, EndRequest, Exposed>;

class Window {
  public:
    virtual ~Window() = default;

    /// Returns the events since the last call, in their order. Waits up to `seconds` for the first
    /// one. `wake` ends the waiting, for example when a background job has finished.
    virtual std::vector<Event> events(double seconds) = 0;
    /// Makes `events` return without waiting any longer. May be called from any thread.
    virtual void wake() = 0;

    struct Size {
        float width = 1440, height = 900;  // points
        float pixels_per_point = 1;
    };
    virtual Size size() const = 0;
    /// Returns the size of the monitor that shows the window. Width and height are 0 if it isn't
    /// known.
    virtual Size screen() const = 0;
    /// Prepares the window for drawing by OpenGL. Returns false if it has no OpenGL.
    virtual bool begin_drawing() = 0;
    virtual void present() = 0;

    enum class Reopened : std::uint8_t {
        Anew,
        AsBefore,  // changing between graphics card and processor has failed
        Never      // the old window was closed, but no new one could be opened
    };
    /// Closes the window and opens a new one, which is drawn by the graphics card or by the
    /// processor. An open window can't change between the two. All objects of the old OpenGL
    /// context must be deleted before.
    virtual Reopened reopen(bool on_graphics_card) = 0;

    virtual void set_title(const std::string& title) = 0;
    /// Returns the text in the clipboard, or null if the program that owns it doesn't answer. A
    /// text from this program is returned without a copy, however long it is.
    virtual std::shared_ptr<const std::string> ask_clipboard() = 0;
    /// Returns the text in the clipboard, or an empty text if the program that owns it doesn't
    /// answer.
    std::shared_ptr<const std::string> clipboard() {
        const auto text = ask_clipboard();
        return text ? text : std::make_shared<const std::string>();
    }
    /// Returns the beginning of the text in the clipboard, or nothing if the program that owns the
    /// text doesn't answer at once.
    virtual std::optional<std::string> glance_at_clipboard() = 0;
    virtual void set_clipboard(std::string text) = 0;
    /// Makes this program the owner of the clipboard before the text for it is complete.
    /// `beginning` is the start of the text. Programs that ask for the text wait until
    /// `finish_clipboard` is called.
    virtual void begin_clipboard(std::string beginning) = 0;
    /// Completes the text of which `begin_clipboard` has put only the beginning into the clipboard.
    /// `text` is the whole text. Does nothing if another text is in the clipboard by now.
    virtual void finish_clipboard(std::string text) = 0;

    /// Hides the window, since the program is about to end.
    ///
    /// If the desktop can keep the text that this program has put into the clipboard, passes the
    /// text to the desktop. Calls `finish` before that. If only the beginning of the text is in the
    /// clipboard (`begin_clipboard`), `finish` must pass the whole text to `finish_clipboard`.
    virtual void leave(const std::function<void()>& finish) = 0;

    enum class Cursor : std::uint8_t {
        Arrow,
        Hidden,
        Text,
        Hand,
        Move,
        SizeHorizontal,
        SizeVertical
    };
    virtual void set_cursor(Cursor cursor) = 0;
    /// Sets the position of the text caret's lower end. An input method shows there the text that
    /// it composes.
    virtual void set_caret(float x, float y) = 0;
};

struct WindowOptions {
    std::string title;
    int width = 1440, height = 900;
    int min_width = 900, min_height = 600;
    bool maximized = true;
    int samples = 4;
    bool on_graphics_card = true;  // otherwise the processor draws
    struct Icon {
        int size;
        std::vector<std::uint8_t> rgba;
    };
    std::vector<Icon> icons;
};
/// Opens a window on the desktop. Returns null if that fails, with a sentence for the user in
/// `why`.
std::unique_ptr<Window> open_window(const WindowOptions& options, std::string& why);

}  // namespace quv::platform
