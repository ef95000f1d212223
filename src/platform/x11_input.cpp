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

static Window own_window = None;  // once it has had the keyboard
static bool window_is_destroyed = false;
/// The input method has ended. The toolkit doesn't notice that and goes on talking to it, and the
/// library would wait for answers.
static bool method_is_gone = false;

using Clock = std::chrono::steady_clock;

/// The toolkit talks to the input method by itself. What it calls for that is found here in place
/// of the X library's functions, so that we know of it.
static struct {
    XIC context = nullptr;
    XPoint place{};  // of the caret
    bool knows_place = true;
    XKeyEvent unanswered{};  // the last press that the input method has taken and not given back
    bool answers = true;     // since it was asked last
    Clock::time_point last_talk;

    /// What the pointer has done while `own_enter` is on its way.
    std::vector<XEvent> pointer;
    XKeyEvent own_enter{};
} composing;

template <class Function>
static Function* original(const char* name, Function*) {
    return reinterpret_cast<Function*>(dlsym(RTLD_NEXT, name));
}

/// GLFW 3.4 loads the X library by its name, and would find that library's functions only. Here it
/// gets all of the program's instead, among which ours come first.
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
    composing.knows_place = false;  // the window may have moved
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

/// Has been here before.
constexpr int is_heard = 2;

static void hear_pointer() {
    for (; !composing.pointer.empty(); composing.pointer.pop_back()) {
        XEvent& event = composing.pointer.back();
        event.xany.send_event = is_heard;
        XPutBackEvent(event.xany.display, &event);
    }
}

static void forget_input_method() {
    hear_pointer();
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

/// A click ends what the input method composes of the last keys, such as a Korean syllable, as
/// Enter would. What comes of it belongs before the click, which therefore waits for that Enter.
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

/// Before each event the toolkit asks whether the input method takes it. It reports a press all the
/// same, so Enter would come before the syllable that it completes, and Backspace would also erase
/// what was written before that. Such a press is hidden here. One that the input method gives back
/// comes as a new event. The toolkit also passes over the end of its window.
extern "C" int XFilterEvent(XEvent* event, Window window) {
    if (is_of_pointer(*event)) {
        if (std::exchange(event->xany.send_event, 0) == is_heard || !has_to_wait(*event)) return 0;
        composing.pointer.push_back(*event);
        event->type = 0;
        return 1;
    }
    if (event->type == FocusIn) own_window = event->xfocus.window;
    if (event->type == DestroyNotify) {
        // The library would free what belongs to an input method.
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
        hear_pointer();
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

/// While the library waits for an answer it turns round the order of the texts that come before it.
/// So the place is told when none are on their way. Where the program was busy, they may have
/// arrived long ago and not be read yet.
void settle_with_input_method() {
    constexpr std::chrono::milliseconds patience(300);
    if (!awaits_input_method() || Clock::now() - composing.last_talk < patience) return;
    if (XPending(XDisplayOfIM(XIMOfIC(composing.context))) > 0) return;
    composing.pointer.empty() ? tell_place() : hear_pointer();
}

void place_composition(int x, int y) {
    const XPoint place{saturate<short>(x), saturate<short>(y)};
    if (place.x == composing.place.x && place.y == composing.place.y) return;
    composing.place = place;
    composing.knows_place = false;
}

}  // namespace quv::platform
