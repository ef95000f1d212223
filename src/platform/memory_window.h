/*
 * Stands in for a real window by keeping its state in plain fields. What a test sets or pushes
 * comes back through the overridden functions, and what the program sets can be read by the test.
 * Nothing is drawn.
 */
#pragma once

#include <memory>
#include <string>
#include <utility>
#include <vector>

#include "platform/window.h"

namespace quv::platform {

/// A window without a display, for tests. A test pushes events and reads what the window would have
/// shown. `events` returns at once, since only the test itself adds events.
class MemoryWindow final : public Window {
  public:
    MemoryWindow() = default;
    explicit MemoryWindow(Size size) : size_(size) {}

    void push(Event event) { events_.push_back(std::move(event)); }
    // Changes only the stored size and queues no event.
    void resize(Size size) { size_ = size; }
    const std::string& title() const { return title_; }
    Cursor cursor() const { return cursor_; }

    // Hands over the whole queue in the order of the pushes and leaves it empty, so each event is
    // delivered once.
    std::vector<Event> events(double) override { return std::exchange(events_, {}); }
    void wake() override {}
    Size size() const override { return size_; }
    Size screen() const override { return size_; }
    bool begin_drawing() override { return false; }
    void present() override {}
    Reopened reopen(bool) override { return Reopened::Anew; }
    void set_title(const std::string& title) override { title_ = title; }
    std::shared_ptr<const std::string> ask_clipboard() override { return clipboard_; }
    std::optional<std::string> glance_at_clipboard() override { return *clipboard_; }
    void set_clipboard(std::string text) override {
        // Makes a new string instead of changing the old one, so text that `ask_clipboard`
        // returned earlier stays as it was.
        clipboard_ = std::make_shared<const std::string>(std::move(text));
    }
    void begin_clipboard(std::string beginning) override { set_clipboard(std::move(beginning)); }
    // Replaces the beginning instead of adding to it.
    void finish_clipboard(std::string text) override { set_clipboard(std::move(text)); }
    void leave(const std::function<void()>&) override {}
    void set_cursor(Cursor cursor) override { cursor_ = cursor; }
    void set_caret(float, float) override {}

  private:
    Size size_;
    std::vector<Event> events_;
    std::string title_;
    // Never null, since `glance_at_clipboard` dereferences it unchecked.
    std::shared_ptr<const std::string> clipboard_ = std::make_shared<const std::string>();
    Cursor cursor_ = Cursor::Arrow;
};

}  // namespace quv::platform
