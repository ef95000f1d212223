#pragma once

#include <array>
#include <cstddef>
#include <memory>
#include <optional>
#include <type_traits>
#include <utility>

// How the rows of dialogs.h are kept.
namespace quv {

struct DialogRules {
    /// Of the open ones that say so, Escape closes the last in the list.
    bool escape_closes = false;
    /// Until it is answered no other drawing is shown, opened or closed.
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

/// The dialogs of a list that are open: each for as long as its state is here.
template <class List>
class OpenDialogs {
  public:
    /// An open one begins anew.
    template <class State>
    void open(State state) {
        states_[row<State>] = std::make_shared<State>(std::move(state));
    }
    /// Its state, which lasts at least as long as somebody looks at it.
    template <class State>
    std::shared_ptr<State> find() const {
        return std::static_pointer_cast<State>(states_[row<State>]);
    }
    template <class State>
    void close() {
        states_[row<State>].reset();
    }
    /// Closes it and hands over what it held.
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
    /// The row of the one that Escape closes.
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
