#pragma once

#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "session/session.h"

namespace quv::random_interface {

/// A person who presses everything that the window shows, whatever the program is at.
class Presser {
  public:
    /// `watched`: prints what is done, and which presses bring nothing.
    Presser(std::uint64_t seed, bool watched);
    /// What went wrong first; empty when all went well.
    std::string run();

  private:
    std::size_t below(std::size_t count) { return random_() % count; }
    void hear(std::string_view line);
    void tell(std::string_view line) const;
    void fail(std::string what);

    void press_something();
    /// Twice now and then, and keys in between.
    void press(const ui::Widget& widget);
    void press_key(std::string_view key);
    /// What was pressed least so far.
    const ui::Widget* choose(const std::vector<ui::Widget>& widgets);
    void answer();
    void come_to_rest();
    /// The program takes a command, and the step can be undone.
    void check_it_goes_on();
    std::string picture() const;

    std::mt19937_64 random_;
    bool watched_;
    std::string_view situation_;
    std::string pressed_;
    bool pressing_ = false;
    std::string complaint_;
    std::map<std::string, int> presses_;
    std::vector<std::string> seen_;  // labels before the last press
    session::Session session_;
};

}  // namespace quv::random_interface
