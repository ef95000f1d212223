#include "platform/x11_input.h"

#include <X11/Xlib.h>
#include <X11/Xutil.h>
#include <X11/keysym.h>
#include <dlfcn.h>

#include <chrono>
#include <string_view>
#include <utility>
#include <vector>

#include "base/numbers.h"

// The window toolkit lets the input method look at each key press first. But it makes mistakes:
//
// - It reports a key press even if the input method has taken it. So Enter would arrive before the
//   syllable that it completes.
// - It leaves composed text with the input method when the user clicks. So the text would arrive
//   after the click.
// - It doesn't tell where the text caret is, beside which the input method shows its text.
// - It doesn't notice that the input method has ended, and waits for its answers.
//
// This file therefore has its own versions of the functions of the X library that the toolkit calls
// for input methods, such as XFilterEvent. The toolkit finds these first, and they call the
// original functions.
//
// Example: the user presses the keys of the Korean syllable "한" and then clicks on a button.
//
// 1. The input method takes the key presses, and the toolkit doesn't see them.
// 2. The click is held back, and the input method gets an Enter in its place.
// 3. The input method sends "한" and gives back the Enter.
// 4. The Enter is dropped, and the toolkit gets the click.

static Window own_window = None;  // our window; None until it first has the keyboard
static bool window_is_destroyed = false;
/// Whether the input method has ended. Calls to it must then be left out, since the X library would
/// wait for its answers.
static bool method_is_gone = false;

using Clock = std::chrono::steady_clock;

/// The state of the input method: where it shows its text, the last key press, and the events that
/// wait for it.
static struct {
    XIC context = nullptr;
    XPoint place{};  // position of the text caret, in pixels of the window
    bool knows_place = true;
    XKeyEvent unanswered{};  // the last key press that the input method hasn't given back
    bool answers = true;     // whether the input method has answered the last key press
    Clock::time_point last_talk;

    /// Events of the pointer that are held back after a click while the input method composes a
    /// text. The text belongs before the click, so the input method must complete it first. To
    /// achieve this, the program sends it a simulated Enter key, `own_enter`. When the input method
    /// gives this Enter back, the text is complete, and the events are released.
    std::vector<XEvent> pointer;
    XKeyEvent own_enter{};
} composing;

template <class Function>
static Function* original(const char* name, Function*) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

/// Makes GLFW, the window toolkit, find our versions of functions of the X library. GLFW 3.4 opens
/// this library by its name, and would look for functions only there. So it gets the whole program
/// instead of the library. The program has our versions, and they are found first.
extern "C" void* dlopen(const char* name, int mode) noexcept {
    static const auto open = original("dlopen", dlopen);
    const bool is_x11 = name && std::string_view(name) == "libX11.so.6";
    return open(is_x11 ? nullptr : name, mode);
}

static void tell_place() {
    const XVaNestedList place = XVaCreateNestedList(0, XNSpotLocation, &composing.place, nullptr);
    XSetICValues(composing.context, XNPreeditAttributes, place, nullptr);
    XFree(place);
    composing.knows_place = true;
}

extern "C" void XSetICFocus(XIC context) {
    static const auto focus = original("XSetICFocus", XSetICFocus);
    if (method_is_gone) return;
    focus(context);
    composing.context = context;
    composing.knows_place = false;  // the text caret may have moved with the window
}

extern "C" void XUnsetICFocus(XIC context) {
    static const auto leave = original("XUnsetICFocus", XUnsetICFocus);
    if (!method_is_gone) leave(context);
}

static int ask_input_method(XEvent* event, Window window) {
    static const auto filter = original("XFilterEvent", XFilterEvent);
    return filter(event, window);
}

static bool is_of_pointer(const XEvent& event) {
    return event.type == ButtonPress || event.type == ButtonRelease || event.type == MotionNotify ||
           event.type == EnterNotify || event.type == LeaveNotify;
}

/// Marks, in `send_event`, a pointer event that was held back until the input method was ready.
/// Such an event isn't held back a second time.
constexpr int was_held_back = 2;

/// Puts the events of the pointer that have waited for the input method back into the event queue.
static void release_pointer_events() {
    for (; !composing.pointer.empty(); composing.pointer.pop_back()) {
        XEvent& event = composing.pointer.back();
        event.xany.send_event = was_held_back;
        XPutBackEvent(event.xany.display, &event);
    }
}

static void forget_input_method() {
    release_pointer_events();
    composing = {};
}

extern "C" void XDestroyIC(XIC context) {
    static const auto destroy = original("XDestroyIC", XDestroyIC);
    if (composing.context == context) forget_input_method();
    if (!method_is_gone) destroy(context);
}

extern "C" int XCloseIM(XIM method) {
    static const auto close = original("XCloseIM", XCloseIM);
    return std::exchange(method_is_gone, false) ? 0 : close(method);
}

/// Whether an event of the pointer must be held back. A click ends the text that the input method
/// composes, such as a Korean syllable, and this text belongs before the click. So for the first
/// click, this function sends an Enter to the input method, which completes the text. The click
/// waits until the input method gives the Enter back.
static bool has_to_wait(const XEvent& event) {
    if (!composing.pointer.empty()) return true;
    const bool is_click = event.type == ButtonPress && event.xbutton.button <= Button3;
    if (!is_click || composing.unanswered.type == 0) return false;
    XEvent enter{};
    enter.xkey = std::exchange(composing.unanswered, {});
    enter.xkey.keycode = XKeysymToKeycode(event.xany.display, XK_Return);
    enter.xkey.time = event.xbutton.time;
    enter.xkey.state = 0;
    composing.own_enter = enter.xkey;
    composing.last_talk = Clock::now();
    return ask_input_method(&enter, None);
}

/// GLFW, the window toolkit, calls this function for each event. Returns whether the input method
/// takes the event.
///
/// - If the input method takes a key press, the event gets the type 0. Otherwise GLFW would report
///   the key press as well. Backspace, for example, would erase a part of the composed syllable and
///   also the character before it.
/// - If the input method gives a key press back later, it comes as a new event.
/// - This function also notes that the window was destroyed, since GLFW ignores that event.
extern "C" int XFilterEvent(XEvent* event, Window window) {
    if (is_of_pointer(*event)) {
        if (std::exchange(event->xany.send_event, 0) == was_held_back || !has_to_wait(*event))
            return 0;
        composing.pointer.push_back(*event);
        event->type = 0;
        return 1;
    }
    if (event->type == FocusIn) own_window = event->xfocus.window;
    if (event->type == DestroyNotify) {
        // This event isn't passed on to the X library. The library would delete the data of the
        // input method, which GLFW still uses.
        const bool is_own = own_window == None || event->xdestroywindow.window == own_window;
        (is_own ? window_is_destroyed : method_is_gone) = true;
        if (!is_own) forget_input_method();
        return 0;
    }
    if (method_is_gone) return 0;
    const XEvent before = *event;
    const int taken = ask_input_method(event, window);
    if (taken) composing.last_talk = Clock::now();
    if (before.type == ClientMessage && taken) composing.answers = true;
    if (before.type != KeyPress) return taken;
    XKeyEvent key = before.xkey;
    const XKeyEvent& enter = composing.own_enter;
    if (taken) {
        event->type = 0;
        composing.answers = false;
        if (!IsModifierKey(XLookupKeysym(&key, 0))) composing.unanswered = key;
    } else if (enter.type != 0 && key.keycode == enter.keycode && key.time == enter.time) {
        event->type = 0;
        release_pointer_events();
    } else if (key.keycode == composing.unanswered.keycode) {
        composing.unanswered = {};
    }
    return taken;
}

namespace quv::platform {

bool window_is_gone() { return window_is_destroyed; }

bool awaits_input_method() {
    return !composing.pointer.empty() ||
           (composing.context && composing.answers && !composing.knows_place);
}

/// Does nothing until the input method has been quiet for 0.3 seconds and all events that have
/// arrived were read. Then releases the pointer events that were held back. If there are none,
/// tells the input method the new position of the text caret.
///
/// The pause is for the new position: texts that arrive from the input method while it gets the
/// position would be in the wrong order.
void settle_with_input_method() {
    constexpr std::chrono::milliseconds patience(300);
    if (!awaits_input_method() || Clock::now() - composing.last_talk < patience) return;
    if (XPending(XDisplayOfIM(XIMOfIC(composing.context))) > 0) return;
    composing.pointer.empty() ? tell_place() : release_pointer_events();
}

void place_composition(int x, int y) {
    const XPoint place{saturate<short>(x), saturate<short>(y)};
    if (place.x == composing.place.x && place.y == composing.place.y) return;
    composing.place = place;
    composing.knows_place = false;
}

}  // namespace quv::platform
