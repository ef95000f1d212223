#pragma once

#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "session/session.h"

namespace quv::random_interface {

/// Simulates a user who presses everything that the window shows, in many situations.
class Presser {
  public:
    /// If `watched`, prints everything that happens, and also which presses change nothing.
    Presser(std::uint64_t seed, bool watched);
    /// Returns the first fault, or an empty text if there is none.
    std::string run();

  private:
    std::size_t below(std::size_t count) { return random_() % count; }
    void hear(std::string_view line);
    void tell(std::string_view line) const;
    void fail(std::string what);

    void press_something();
    /// Clicks on a widget, sometimes twice. Sometimes presses a few keys afterwards.
    void press(const ui::Widget& widget);
    void press_key(std::string_view key);
    /// Returns the widget that was pressed least often so far, or null if none can be pressed.
    const ui::Widget* choose(const std::vector<ui::Widget>& widgets);
    void answer();
    void come_to_rest();
    /// Checks that the program still starts a command.
    void check_it_goes_on();
    std::string picture() const;

    std::mt19937_64 random_;
    bool watched_;
    std::string_view situation_;
    std::string pressed_;
    bool pressing_ = false;
    std::string complaint_;
    std::map<std::string, int> presses_;
    std::vector<std::string> seen_;  // labels of all widgets before the last press
    session::ScriptSession session_;
};

}  // namespace quv::random_interface
