/*
 * Turns a GLFW key into a `Key` by trying sources in a fixed order, where the first match wins.
 * Two tables and the function keys come first, since their meaning doesn't depend on the layout.
 * Then the character that the layout prints on the key decides, and last the key's place on a US
 * keyboard. A key that none of these knows becomes `Key::None`.
 */
#include "platform/glfw_keys.h"

#include <GLFW/glfw3.h>

#include <utility>

namespace quv::platform {
namespace {

// Works only while `Key` lists A to Z, Num0 to Num9 and F1 to F12 each in unbroken order. For
// example, 'c' is 2 after 'a', so it gives `Key::A` + 2.
Key offset(Key first, int by) { return static_cast<Key>(static_cast<int>(first) + by); }

Key key_of_character(char c) {
    if (c >= 'a' && c <= 'z') return offset(Key::A, c - 'a');
    if (c >= 'A' && c <= 'Z') return offset(Key::A, c - 'A');
    if (c >= '0' && c <= '9') return offset(Key::Num0, c - '0');
    switch (c) {
        case '+':
        // On a US keyboard, + is typed with Shift on the = key, so both count as Plus.
        case '=':
            return Key::Plus;
        case '-':
            return Key::Minus;
        case ',':
            return Key::Comma;
        case '.':
            return Key::Period;
        case '/':
            return Key::Slash;
        default:
            return Key::None;
    }
}

/// What the keys of the number pad mean without Num Lock.
constexpr std::pair<int, Key> number_pad[] = {
    {GLFW_KEY_KP_0, Key::Insert},   {GLFW_KEY_KP_1, Key::End},          {GLFW_KEY_KP_2, Key::Down},
    {GLFW_KEY_KP_3, Key::PageDown}, {GLFW_KEY_KP_4, Key::Left},         {GLFW_KEY_KP_5, Key::None},
    {GLFW_KEY_KP_6, Key::Right},    {GLFW_KEY_KP_7, Key::Home},         {GLFW_KEY_KP_8, Key::Up},
    {GLFW_KEY_KP_9, Key::PageUp},   {GLFW_KEY_KP_DECIMAL, Key::Delete},
};

constexpr std::pair<int, Key> named_keys[] = {
    {GLFW_KEY_ESCAPE, Key::Escape},
    {GLFW_KEY_ENTER, Key::Enter},
    {GLFW_KEY_KP_ENTER, Key::Enter},
    {GLFW_KEY_TAB, Key::Tab},
    {GLFW_KEY_BACKSPACE, Key::Backspace},
    {GLFW_KEY_DELETE, Key::Delete},
    {GLFW_KEY_INSERT, Key::Insert},
    {GLFW_KEY_SPACE, Key::Space},
    {GLFW_KEY_LEFT, Key::Left},
    {GLFW_KEY_RIGHT, Key::Right},
    {GLFW_KEY_UP, Key::Up},
    {GLFW_KEY_DOWN, Key::Down},
    {GLFW_KEY_HOME, Key::Home},
    {GLFW_KEY_END, Key::End},
    {GLFW_KEY_PAGE_UP, Key::PageUp},
    {GLFW_KEY_PAGE_DOWN, Key::PageDown},
    {GLFW_KEY_KP_ADD, Key::Plus},
    {GLFW_KEY_KP_SUBTRACT, Key::Minus},
    {GLFW_KEY_KP_DIVIDE, Key::Slash},
};

}  // namespace

Key key_of(int glfw_key, int scancode, bool num_lock) {
    // A match ends the search even if it is `Key::None`. Otherwise the 5 of the number pad could
    // still become a digit below.
    if (!num_lock) {
        for (const auto& [key, meaning] : number_pad) {
            if (key == glfw_key) return meaning;
        }
    }
    for (const auto& [key, meaning] : named_keys) {
        if (key == glfw_key) return meaning;
    }
    if (glfw_key >= GLFW_KEY_F1 && glfw_key <= GLFW_KEY_F12) {
        return offset(Key::F1, glfw_key - GLFW_KEY_F1);
    }
    // Letters outside ASCII take several bytes in UTF-8, so they fail the test for a single
    // character. A character without a `Key` also goes on to the US keyboard: the French key that
    // prints "&" is GLFW_KEY_1, which gives Num1.
    if (const char* printed = glfwGetKeyName(glfw_key, scancode); printed && !printed[1]) {
        if (const Key key = key_of_character(printed[0]); key != Key::None) return key;
    }
    // On layouts without Latin letters, such as Greek, a key means the letter that it has on a US
    // keyboard.
    return glfw_key > 0 && glfw_key < 128 ? key_of_character(static_cast<char>(glfw_key))
                                          : Key::None;
}

}  // namespace quv::platform
