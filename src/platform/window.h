#pragma once

#include <cstdint>
#include <filesystem>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <variant>
#include <vector>

// The window as the program needs it. There are two: a real one, and one that
// exists only in memory, for tests and for `quvcad-session`.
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

/// A key goes down, or repeats while held.
struct KeyPress {
    Key key = Key::None;
    Modifiers mods;
    bool repeat = false;
};
struct KeyRelease {
    Key key = Key::None;
    Modifiers mods;
};
/// Typed characters, UTF-8.
struct Typed {
    std::string text;
    bool by_decimal_key = false;  // of the number pad, which prints a comma on some layouts
};
/// Points from the window's upper left corner.
struct PointerMove {
    float x = 0, y = 0;
};
struct PointerLeave {};
struct PointerButton {
    Button button = Button::Left;
    bool down = false;
    Modifiers mods;
    bool is_lost = false;  // let go where the window can't hear it: what is dragged is dropped
};
struct Wheel {
    float x = 0, y = 0;  // steps; up is positive
    Modifiers mods;
};
struct FilesDropped {
    std::vector<std::filesystem::path> paths;
};
struct CloseRequest {};
/// The system ends the program, at logout for example, and waits for no answer.
struct EndRequest {};
/// The window has another size, or shows again what was covered.
struct Exposed {};
using Event = std::variant<KeyPress, KeyRelease, Typed, PointerMove, PointerLeave, PointerButton,
                           Wheel, FilesDropped, CloseRequest, EndRequest, Exposed>;

class Window {
  public:
    virtual ~Window() = default;

    /// Events since the last call, in order. Waits up to `seconds` for the first
    /// one; a background job that ends wakes it through `wake`.
    virtual std::vector<Event> events(double seconds) = 0;
    /// From any thread.
    virtual void wake() = 0;

    struct Size {
        float width = 1440, height = 900;  // points
        float pixels_per_point = 1;
    };
    virtual Size size() const = 0;
    /// Of the monitor that shows the window; empty when nobody knows.
    virtual Size screen() const = 0;
    /// Makes the GL context current, where there is one.
    virtual bool begin_drawing() = 0;
    virtual void present() = 0;

    enum class Reopened : std::uint8_t {
        Anew,
        AsBefore,  // with another context, but drawn as before
        Never      // there is no window any more
    };
    /// Opens the window anew, since it is bound to what draws it: the graphics card or the
    /// processor. Nothing that was made for its GL context may be left.
    virtual Reopened reopen(bool on_graphics_card) = 0;

    virtual void set_title(const std::string& title) = 0;
    /// What this program has put there stays the same text, however long. Null when the
    /// program that has it doesn't answer.
    virtual std::shared_ptr<const std::string> ask_clipboard() = 0;
    /// The same, but without an answer an empty text.
    std::shared_ptr<const std::string> clipboard() {
        const auto text = ask_clipboard();
        return text ? text : std::make_shared<const std::string>();
    }
    /// How that text begins, as far as it is known at once; nothing when the program that has
    /// it takes its time.
    virtual std::optional<std::string> glance_at_clipboard() = 0;
    virtual void set_clipboard(std::string text) = 0;
    /// Takes the clipboard at once for a text that is still being written; this is how it
    /// begins. Who asks for it meanwhile gets the text once it is finished.
    virtual void begin_clipboard(std::string beginning) = 0;
    /// Nothing comes of that when somebody else has taken the clipboard since.
    virtual void finish_clipboard(std::string text) = 0;

    /// The window disappears, and the program is about to end. What it has put into the
    /// clipboard stays there where the desktop can keep it; `finish` is called before that.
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
    /// The lower end of the line at which one writes: an input method shows there what it composes.
    virtual void set_caret(float x, float y) = 0;
};

struct WindowOptions {
    std::string title;
    int width = 1440, height = 900;
    int min_width = 900, min_height = 600;
    bool maximized = true;
    int samples = 4;
    bool on_graphics_card = true;  // else the processor draws
    struct Icon {
        int size;
        std::vector<std::uint8_t> rgba;
    };
    std::vector<Icon> icons;
};
/// The desktop's window; null with a sentence in `why` when there is no display.
std::unique_ptr<Window> open_window(const WindowOptions& options, std::string& why);

}  // namespace quv::platform
