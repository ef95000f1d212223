#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>

// The types behind the list of dialogs in dialogs.h. `DialogRules` says whether Escape closes a
// dialog, and whether the user can change to another drawing while the dialog is open.
// `OpenDialogs` holds the states of all open dialogs.
namespace quv {

struct DialogRules {
    /// Whether Escape closes the dialog. Of several such dialogs, Escape closes the one that stands
    /// last in the list.
    bool escape_closes = false;
    /// Whether the user must close the dialog before another drawing can be shown, opened or
    /// closed.
    bool holds_drawings = false;
};
template <class State, DialogRules its_rules = DialogRules{}>
struct Dialog {
    using state = State;
    static constexpr DialogRules rules = its_rules;
};
template <class... Rows>
struct DialogList {
    static constexpr std::size_t size = sizeof...(Rows);
    static constexpr std::array<DialogRules, size> rules{Rows::rules...};
    template <class State>
    static constexpr std::size_t row_of() {
        std::size_t row = 0;
        ((std::is_same_v<State, typename Rows::state> || (++row, false)) || ...);
        static_assert((std::is_same_v<State, typename Rows::state> || ...),
                      "this dialog has no row in the list");
        return row;
    }
};

/// The states of the open dialogs. A dialog is open as long as its state is stored here.
template <class List>
class OpenDialogs {
  public:
    /// Opens the dialog with this state. If the dialog is open already, it gets the new state.
    template <class State>
    void open(State state) {
        states_[row<State>] = std::make_shared<State>(std::move(state));
    }
    /// Returns the state of a dialog; null if it is closed. The pointer keeps the state alive even
    /// if the dialog is closed meanwhile.
    template <class State>
    std::shared_ptr<State> find() const {
        return std::static_pointer_cast<State>(states_[row<State>]);
    }
    template <class State>
    void close() {
        states_[row<State>].reset();
    }
    /// Closes the dialog and returns its state; nothing if it was closed already.
    template <class State>
    std::optional<State> take() {
        const auto closed = std::exchange(states_[row<State>], nullptr);
        if (!closed) return {};
        return std::move(*static_cast<State*>(closed.get()));
    }

    bool any_open() const {
        for (const auto& state : states_) {
            if (state) return true;
        }
        return false;
    }
    bool hold_drawings() const {
        for (std::size_t row = 0; row < states_.size(); ++row) {
            if (states_[row] && List::rules[row].holds_drawings) return true;
        }
        return false;
    }
    /// Returns the index of the dialog that Escape closes next; nothing if Escape closes no dialog.
    std::optional<std::size_t> row_for_escape() const {
        for (std::size_t row = states_.size(); row-- > 0;) {
            if (states_[row] && List::rules[row].escape_closes) return row;
        }
        return {};
    }

  private:
    template <class State>
    static constexpr std::size_t row = List::template row_of<State>();

    std::array<std::shared_ptr<void>, List::size> states_;
};

}  // namespace quv
