#include <GLFW/glfw3.h>

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdlib>
#include <mutex>
#include <optional>
#include <string_view>
#include <utility>

#include "base/logging.h"
#include "base/text.h"
#include "platform/breakdown.h"
#include "platform/files.h"
#include "platform/glfw_keys.h"
#include "platform/process.h"
#include "platform/window.h"
#include "platform/x11_clipboard.h"
#include "platform/x11_input.h"
#include "platform/x11_keys.h"

// The real window, which the toolkit GLFW opens under X11.
namespace quv::platform {
namespace {

/// Locked while the window is opened or closed, since other threads must not wake it then.
std::mutex toolkit_in_use;
void wake_toolkit() {
    const std::scoped_lock lock(toolkit_in_use);
    glfwPostEmptyEvent();
}

/// Starts GLFW with X11, also on a Wayland desktop. Only X11 tells which keys are held
/// (x11_keys.h), and connects the input method (x11_input.h).
bool begin_with_x11() {
#ifdef GLFW_PLATFORM  // GLFW before 3.4 can't choose the platform
    glfwInitHint(GLFW_PLATFORM, GLFW_PLATFORM_X11);
#endif
    return glfwInit() == GLFW_TRUE;
}

/// Starts GLFW, and ends it when the object is destroyed. All windows and cursors must be gone by
/// then.
struct Toolkit {
    bool works = begin_with_x11();
    ~Toolkit() { glfwTerminate(); }
};

std::atomic<bool> end_requested = false;

/// Sets an environment variable as long as the object lives, unless the user has set it himself.
/// Graphics drivers read such variables when a window is opened. Programs that we start later must
/// not inherit them.
class ScopedVariable {
  public:
    ScopedVariable(const char* name, const char* value)
        : name_(std::getenv(name) ? nullptr : name) {
        if (name_) setenv(name_, value, 1);
    }
    ~ScopedVariable() {
        if (name_) unsetenv(name_);
    }
    ScopedVariable(const ScopedVariable&) = delete;
    ScopedVariable& operator=(const ScopedVariable&) = delete;

  private:
    const char* name_;
};

class GlfwWindow final : public Window {
  public:
    explicit GlfwWindow(const WindowOptions& options) : options_(options) { open(); }
    ~GlfwWindow() override { close(); }
    bool is_open() const { return window_ != nullptr; }
    Reopened reopen(bool on_graphics_card) override;

    std::vector<Event> events(double seconds) override {
        if (awaits_input_method()) seconds = std::min(seconds, 0.05);
        if (seconds > 0) {
            glfwWaitEventsTimeout(seconds);
        } else {
            glfwPollEvents();
        }
        settle_with_input_method();
        // GLFW doesn't report the release of a key that was pressed in another window. So the X
        // server is asked which of these keys are still held.
        if (held_elsewhere_.any()) held_elsewhere_ &= keys_held_now();
        if (held_without_keyboard_.any()) end_lost_drags();
        if (end_requested.exchange(false) || window_is_gone()) events_.push_back(EndRequest{});
        return std::exchange(events_, {});
    }
    void wake() override { wake_toolkit(); }

    Size size() const override {
        int width = options_.width, height = options_.height;
        if (!window_is_gone()) glfwGetFramebufferSize(window_, &width, &height);
        const float scale = pixels_per_point();
        return {static_cast<float>(width) / scale, static_cast<float>(height) / scale, scale};
    }
    Size screen() const override;
    bool begin_drawing() override {
        glfwMakeContextCurrent(window_);
        return true;
    }
    void present() override { glfwSwapBuffers(window_); }

    void set_title(const std::string& title) override {
        if (title == title_) return;
        title_ = title;
        glfwSetWindowTitle(window_, title.c_str());
    }
    std::shared_ptr<const std::string> ask_clipboard() override { return clipboard_.get(); }
    std::optional<std::string> glance_at_clipboard() override { return clipboard_.glance(); }
    void set_clipboard(std::string text) override { clipboard_.set(std::move(text)); }
    void begin_clipboard(std::string beginning) override { clipboard_.begin(std::move(beginning)); }
    void finish_clipboard(std::string text) override { clipboard_.finish(std::move(text)); }
    void leave(const std::function<void()>& finish) override {
        glfwHideWindow(window_);
        glfwPollEvents();  // sends the request to hide the window
        if (!clipboard_.can_outlive_program()) return;
        finish();
        clipboard_.hand_over();
    }
    void set_cursor(Cursor cursor) override;
    void set_caret(float x, float y) override {
        const float scale = pixels_per_point();
        place_composition(static_cast<int>(x * scale), static_cast<int>(y * scale));
    }

  private:
    void open();
    void close();
    static GLFWwindow* create(const WindowOptions& options);
    void listen();
    void load_cursors();
    void set_icons(const std::vector<WindowOptions::Icon>& icons);
    GLFWmonitor* monitor() const;
    void limit_size();

    float pixels_per_point() const {
        float x = 1, y = 1;
        glfwGetWindowContentScale(window_, &x, &y);
        return std::max(x, 0.5f);
    }
    /// Converts a position from GLFW's units to points. On some systems GLFW's units are pixels.
    PointerMove in_points(double x, double y) const {
        int width = 1, height = 1;
        glfwGetWindowSize(window_, &width, &height);
        const Size points = size();
        return {static_cast<float>(x) * points.width / static_cast<float>(std::max(width, 1)),
                static_cast<float>(y) * points.height / static_cast<float>(std::max(height, 1))};
    }
    /// Stores and returns the modifier keys that were held during an event. The press and release
    /// events of these keys are not enough to know them, since the window manager may keep a
    /// release to itself.
    Modifiers note_modifiers(int mods) {
        modifiers_ = {(mods & GLFW_MOD_CONTROL) != 0, (mods & GLFW_MOD_SHIFT) != 0,
                      (mods & GLFW_MOD_ALT) != 0};
        return modifiers_;
    }
    void move_pointer(double x, double y) {
        pointer_ = in_points(x, y);
        events_.push_back(pointer_);
    }

    void note_held_keys() { held_elsewhere_ = keys_held_now(); }
    void note_held_buttons() {
        for (std::size_t button = 0; button < called_released_.size(); ++button) {
            called_released_[button] =
                glfwGetMouseButton(window_, static_cast<int>(button)) == GLFW_PRESS;
        }
        held_without_keyboard_ |= called_released_;
    }

    void key(int key, int scancode, int action, int mods);
    void button(int button, int action, int mods);
    void end_lost_drags();
    void drop(int count, const char** paths);

    static GlfwWindow& of(GLFWwindow* window) {
        return *static_cast<GlfwWindow*>(glfwGetWindowUserPointer(window));
    }

    WindowOptions options_;
    std::optional<Toolkit> toolkit_;
    GLFWwindow* window_ = nullptr;
    X11Clipboard clipboard_;
    std::vector<Event> events_;
    /// The position of the pointer at the last event that was read. A click in the queue happened
    /// at this position. GLFW can only tell where the pointer is now.
    PointerMove pointer_;
    Modifiers modifiers_;
    int last_key_ = GLFW_KEY_UNKNOWN;  // the key that was pressed last
    /// Keys that were pressed in another window and are still held, such as the Enter that has
    /// closed a file dialog. Here they only repeat, so they don't count as new presses.
    HeldKeys held_elsewhere_;
    /// Mouse buttons that the user held when another window took the keyboard.
    /// `held_without_keyboard_` has those that the user still holds. `called_released_` has those
    /// that GLFW is about to report as released. This report is wrong, and is ignored.
    HeldButtons held_without_keyboard_, called_released_;
    struct PixelSize {
        int width = 0, height = 0;
        friend bool operator==(const PixelSize&, const PixelSize&) = default;
    } least_;
    std::string title_;
    std::array<GLFWcursor*, 7> cursors_{};
    Cursor cursor_ = Cursor::Arrow;
};

void GlfwWindow::open() {
    std::optional<ScopedVariable> no_card, common_library;
    if (!options_.on_graphics_card) {
        no_card.emplace("LIBGL_ALWAYS_SOFTWARE", "1");
        // LIBGL_ALWAYS_SOFTWARE has no effect on drivers with an OpenGL library of their own. This
        // variable selects the common OpenGL library instead.
        common_library.emplace("__GLX_VENDOR_LIBRARY_NAME", "mesa");
    }
    // By default, drivers keep compiled shaders in the home folder, and read them even while the
    // window is being drawn. If the folder is on a network disk that stops answering, the window
    // would hang. So the shaders go to a folder on this machine.
    std::optional<ScopedVariable> shaders, other_shaders;
    if (const auto folder = private_folder(temporary_folder() / "quvCAD-shaders")) {
        shaders.emplace("MESA_SHADER_CACHE_DIR", folder->c_str());
        other_shaders.emplace("__GL_SHADER_DISK_CACHE_PATH", folder->c_str());
    }
    const std::scoped_lock lock(toolkit_in_use);
    if (toolkit_.emplace().works) window_ = create(options_);
    if (!window_) return;
    go_on_after_refused_requests();
    glfwSetWindowUserPointer(window_, this);
    listen();
    load_cursors();
    set_icons(options_.icons);
    least_ = {};
    limit_size();
    // Lets events tell whether Num Lock is on, which changes the keys of the number pad.
    glfwSetInputMode(window_, GLFW_LOCK_KEY_MODS, GLFW_TRUE);
    if (begin_drawing()) glfwSwapInterval(1);
}

void GlfwWindow::close() {
    const std::scoped_lock lock(toolkit_in_use);
    for (GLFWcursor*& cursor : cursors_) {
        if (cursor) glfwDestroyCursor(std::exchange(cursor, nullptr));
    }
    if (window_) glfwDestroyWindow(std::exchange(window_, nullptr));
    toolkit_.reset();
}

Window::Reopened GlfwWindow::reopen(bool on_graphics_card) {
    int x = 0, y = 0, width = 0, height = 0;
    options_.maximized = glfwGetWindowAttrib(window_, GLFW_MAXIMIZED);
    glfwGetWindowPos(window_, &x, &y);
    glfwGetWindowSize(window_, &width, &height);
    if (!title_.empty()) options_.title = title_;
    close();
    const bool before = std::exchange(options_.on_graphics_card, on_graphics_card);
    open();
    const bool works = is_open();
    if (!works) {
        options_.on_graphics_card = before;
        open();
    }
    if (!is_open()) return Reopened::Never;
    if (!options_.maximized) {
        glfwSetWindowPos(window_, x, y);
        glfwSetWindowSize(window_, width, height);
    }
    cursor_ = Cursor::Arrow;
    modifiers_ = {};
    return works ? Reopened::Anew : Reopened::AsBefore;
}

GLFWwindow* GlfwWindow::create(const WindowOptions& options) {
    glfwWindowHint(GLFW_CONTEXT_VERSION_MAJOR, 3);
    glfwWindowHint(GLFW_CONTEXT_VERSION_MINOR, 3);
    glfwWindowHint(GLFW_OPENGL_PROFILE, GLFW_OPENGL_CORE_PROFILE);
    glfwWindowHint(GLFW_SAMPLES, options.samples);
    glfwWindowHint(GLFW_MAXIMIZED, options.maximized);
    glfwWindowHint(GLFW_SCALE_TO_MONITOR, GLFW_TRUE);
    glfwWindowHintString(GLFW_X11_CLASS_NAME, "quvCAD");
    glfwWindowHintString(GLFW_X11_INSTANCE_NAME, "quvcad");
    return glfwCreateWindow(options.width, options.height, options.title.c_str(), nullptr, nullptr);
}

/// Returns the monitor that shows the middle of the window, or null if there is none.
GLFWmonitor* GlfwWindow::monitor() const {
    int x = 0, y = 0, width = 0, height = 0, count = 0;
    glfwGetWindowPos(window_, &x, &y);
    glfwGetWindowSize(window_, &width, &height);
    x += width / 2;
    y += height / 2;
    GLFWmonitor** const monitors = glfwGetMonitors(&count);
    for (int i = 0; i < count; ++i) {
        int left = 0, top = 0;
        glfwGetMonitorPos(monitors[i], &left, &top);
        const GLFWvidmode* const mode = glfwGetVideoMode(monitors[i]);
        if (mode && x >= left && y >= top && x < left + mode->width && y < top + mode->height)
            return monitors[i];
    }
    return nullptr;
}

Window::Size GlfwWindow::screen() const {
    const float scale = pixels_per_point();
    GLFWmonitor* const shown_on = monitor();
    const GLFWvidmode* const mode = shown_on ? glfwGetVideoMode(shown_on) : nullptr;
    if (!mode) return {0, 0, scale};
    return {static_cast<float>(mode->width) / scale, static_cast<float>(mode->height) / scale,
            scale};
}

void GlfwWindow::listen() {
    glfwSetKeyCallback(window_, [](GLFWwindow* w, int key, int scancode, int action, int mods) {
        of(w).key(key, scancode, action, mods);
    });
    glfwSetCharCallback(window_, [](GLFWwindow* w, unsigned character) {
        Typed typed{.by_decimal_key = of(w).last_key_ == GLFW_KEY_KP_DECIMAL};
        append_utf8(typed.text, character);
        of(w).events_.push_back(std::move(typed));
    });
    glfwSetCursorPosCallback(window_,
                             [](GLFWwindow* w, double x, double y) { of(w).move_pointer(x, y); });
    glfwSetCursorEnterCallback(window_, [](GLFWwindow* w, int entered) {
        // The pointer may come back at the place where it has left the window. GLFW reports no move
        // then, so the last position is sent again.
        of(w).events_.push_back(entered ? Event(of(w).pointer_) : Event(PointerLeave{}));
    });
    glfwSetWindowFocusCallback(window_, [](GLFWwindow* w, int focused) {
        of(w).modifiers_ = {};
        focused ? of(w).note_held_keys() : of(w).note_held_buttons();
    });
    glfwSetMouseButtonCallback(window_, [](GLFWwindow* w, int button, int action, int mods) {
        of(w).button(button, action, mods);
    });
    glfwSetScrollCallback(window_, [](GLFWwindow* w, double x, double y) {
        of(w).events_.push_back(
            Wheel{static_cast<float>(x), static_cast<float>(y), of(w).modifiers_});
    });
    glfwSetDropCallback(
        window_, [](GLFWwindow* w, int count, const char** paths) { of(w).drop(count, paths); });
    glfwSetWindowCloseCallback(window_, [](GLFWwindow* w) {
        glfwSetWindowShouldClose(w, GLFW_FALSE);  // the program decides whether the window closes
        of(w).events_.push_back(CloseRequest{});
    });
    glfwSetWindowRefreshCallback(window_,
                                 [](GLFWwindow* w) { of(w).events_.push_back(Exposed{}); });
    glfwSetFramebufferSizeCallback(window_, [](GLFWwindow* w, int, int) {
        of(w).limit_size();
        of(w).events_.push_back(Exposed{});
    });
    // The least size depends on the monitor, and on the window's frame, which is known only when
    // the window is shown. So it is set anew after each move.
    glfwSetWindowPosCallback(window_, [](GLFWwindow* w, int, int) { of(w).limit_size(); });
    glfwSetWindowContentScaleCallback(window_,
                                      [](GLFWwindow* w, float, float) { of(w).limit_size(); });
}

/// Sets the least size of the window. On a small monitor it is less than usual, so that the monitor
/// can always show the whole window.
void GlfwWindow::limit_size() {
    const float scale = pixels_per_point();
    PixelSize least{static_cast<int>(static_cast<float>(options_.min_width) * scale),
                    static_cast<int>(static_cast<float>(options_.min_height) * scale)};
    if (GLFWmonitor* const shown_on = monitor()) {
        int x = 0, y = 0, width = 0, height = 0, left = 0, top = 0, right = 0, bottom = 0;
        glfwGetMonitorWorkarea(shown_on, &x, &y, &width, &height);
        glfwGetWindowFrameSize(window_, &left, &top, &right, &bottom);
        least.width = std::min(least.width, width - left - right);
        least.height = std::min(least.height, height - top - bottom);
    }
    if (least == std::exchange(least_, least)) return;
    glfwSetWindowSizeLimits(window_, least.width, least.height, GLFW_DONT_CARE, GLFW_DONT_CARE);
}

void GlfwWindow::set_icons(const std::vector<WindowOptions::Icon>& icons) {
    std::vector<GLFWimage> images;
    for (const auto& icon : icons) {
        images.push_back({icon.size, icon.size, const_cast<unsigned char*>(icon.rgba.data())});
    }
    if (!images.empty()) glfwSetWindowIcon(window_, static_cast<int>(images.size()), images.data());
}

void GlfwWindow::key(int key, int scancode, int action, int mods) {
    // `mods` tells the modifier keys before this event. If the key is a modifier itself, it is
    // added or removed here.
    const auto set = [&](int bit) { mods = action == GLFW_RELEASE ? mods & ~bit : mods | bit; };
    if (key == GLFW_KEY_LEFT_CONTROL || key == GLFW_KEY_RIGHT_CONTROL) set(GLFW_MOD_CONTROL);
    if (key == GLFW_KEY_LEFT_SHIFT || key == GLFW_KEY_RIGHT_SHIFT) set(GLFW_MOD_SHIFT);
    if (key == GLFW_KEY_LEFT_ALT || key == GLFW_KEY_RIGHT_ALT) set(GLFW_MOD_ALT);
    const Modifiers held = note_modifiers(mods);
    const Key name = key_of(key, scancode, mods & GLFW_MOD_NUM_LOCK);
    const auto code = static_cast<std::size_t>(scancode) % held_elsewhere_.size();
    if (action == GLFW_RELEASE) {
        events_.push_back(KeyRelease{name, held});
    } else {
        last_key_ = key;
        events_.push_back(KeyPress{name, held, action == GLFW_REPEAT || held_elsewhere_[code]});
    }
}

void GlfwWindow::button(int button, int action, int mods) {
    if (button > GLFW_MOUSE_BUTTON_MIDDLE) return;
    const auto index = static_cast<std::size_t>(button);
    const bool is_down = action == GLFW_PRESS;
    if (!is_down && called_released_[index]) {
        called_released_[index] = false;
        return;
    }
    held_without_keyboard_[index] = false;
    // GLFW numbers the buttons in the order of `Button`: left, right, middle.
    events_.push_back(PointerButton{static_cast<Button>(button), is_down, note_modifiers(mods)});
}

/// Ends drags whose button was released where the window could not notice it, for example after the
/// user has changed to another desktop.
void GlfwWindow::end_lost_drags() {
    const HeldButtons lost = held_without_keyboard_ & ~buttons_held_now();
    if (lost.none()) return;
    glfwPollEvents();  // a release that GLFW reports now is not lost
    for (std::size_t button = 0; button < lost.size(); ++button) {
        if (!lost[button] || !held_without_keyboard_[button]) continue;
        held_without_keyboard_[button] = false;
        events_.push_back(PointerButton{.button = static_cast<Button>(button), .is_lost = true});
    }
}

void GlfwWindow::drop(int count, const char** paths) {
    events_.push_back(FilesDropped{{paths, paths + count}});
}

/// Returns an invisible cursor. GLFW can also hide the pointer by itself, but then loses a move
/// that is still in the queue.
GLFWcursor* empty_cursor() {
    constexpr int size = 16;
    std::array<unsigned char, 4 * size * size> clear{};
    const GLFWimage image{size, size, clear.data()};
    return glfwCreateCursor(&image, 0, 0);
}

/// Loads all cursors when the window is opened. Their pictures may come from the home folder. If
/// that is on a network disk that stops answering, loading them later would make the window hang.
void GlfwWindow::load_cursors() {
    constexpr int shapes[] = {GLFW_ARROW_CURSOR,  0,
                              GLFW_IBEAM_CURSOR,  GLFW_HAND_CURSOR,
                              GLFW_HAND_CURSOR,   GLFW_HRESIZE_CURSOR,
                              GLFW_VRESIZE_CURSOR};
    std::ranges::transform(shapes, cursors_.begin(), [](int shape) {
        return shape ? glfwCreateStandardCursor(shape) : empty_cursor();
    });
}

void GlfwWindow::set_cursor(Cursor cursor) {
    if (cursor == cursor_) return;
    cursor_ = cursor;
    glfwSetCursor(window_, cursors_[static_cast<std::size_t>(cursor)]);
}

}  // namespace

std::unique_ptr<Window> open_window(const WindowOptions& options, std::string& why) {
    static std::string last_error;
    glfwSetErrorCallback([](int, const char* text) {
        last_error = text;
        logging::info(text);
    });
    when_asked_to_end([] {
        end_requested = true;
        wake_toolkit();
    });
    auto window = std::make_unique<GlfwWindow>(options);
    if (window->is_open()) return window;
    why = std::getenv("DISPLAY")
              ? message("quvCAD cannot open its window: {}.", last_error)
              : "quvCAD needs a display for its window, and there is none (DISPLAY is not set).";
    return nullptr;
}

}  // namespace quv::platform
