#pragma once

#include <cstdint>
#include <functional>
#include <random>
#include <set>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "measure.h"

namespace quv::random_constraints {

/// Simulates a user who constrains a few objects and goes on editing them. Each edit is also made
/// in a copy of the drawing without constraints (`other_`). The copy shows where the edit alone
/// puts everything.
class RandomConstraintUser {
  public:
    explicit RandomConstraintUser(std::uint64_t seed);
    /// Runs random actions and checks the drawing after each. Returns the first fault with the
    /// actions before it, or an empty text if there is none.
    std::string run();

  private:
    struct Action {
        std::string_view command;
        std::vector<CommandInput> answers;
        /// An edit that no command makes, such as dragging a grip. Empty if `command` makes the
        /// edit.
        std::function<void(App&)> other;

        void act(App& app) const;
    };

    // --- random choices ---
    std::size_t below(std::size_t count) { return random_() % count; }
    double between(double low, double high);
    P point();
    EntityIndex object();
    Picks objects();
    PickedObject picked();

    // --- actions ---
    void draw();
    void constrain();
    void edit();
    Action any_command();
    Action any_other_edit();
    bool keeps_shape(const Action& action, const Document& edited);
    bool changes_fixed_length(const Document& edited, bool by_erasing);
    void travel();
    void turn_lock();
    void change_space();
    void reopen();

    // --- checks ---
    Document& drawing() { return app_.drawing().model.doc; }
    std::vector<Constraint> list();
    const Entity* find(std::uint64_t id);
    /// Returns all constraints whose objects exist, together with pointers to these objects. The
    /// pointers are valid until the next edit.
    std::vector<BoundConstraint> bound_constraints();
    bool holds(const BoundConstraint& bound) const { return fits(bound) && misses(bound) <= near_; }
    bool pulls_away(const BoundConstraint& bound, const Entity& was, const Entity& edited) const;
    /// Whether some object can't follow its constraint, because its layer is locked or the
    /// constraint can't be met. In this case, the program may refuse to let any object follow.
    bool is_stuck();
    bool closes_cycle(const Constraint& wanted);
    bool can_add(const Constraint& wanted);
    void expect(bool so, std::string_view what);
    /// Checks the drawing after an edit. `before` is the drawing before the edit. `edited` is the
    /// result of the same edit without constraints. `steps` is the number of undo steps before the
    /// edit.
    void judge(const Document& before, const Document& edited, std::size_t steps);
    void check_object(const Entity& object, const Entity& edited,
                      const std::vector<BoundConstraint>& all);
    void check_joined(const std::vector<Constraint>& before, const Document& old);
    void check_steps(const Document& before, std::size_t made);
    void check_scene();
    /// Notes in `unmet_` which constraints are not met now. This is called after UNDO and similar
    /// steps, which restore the drawing without letting objects follow their constraints.
    void accept_what_is_unmet();

    App app_, other_;
    std::mt19937_64 random_;
    P origin_;
    double size_;
    double near_ = 1e-8;
    std::set<std::uint64_t> unmet_;   // ids of constraints that may stay unmet
    std::set<std::uint64_t> moved_;   // ids of objects changed by the last edit or by constraints
    std::set<std::uint64_t> edited_;  // ids of objects changed by the last edit alone
    bool directions_stay_ = false;    // whether the last edit must not reverse a line
    bool nothing_follows_ = false;    // whether the last edit has left all constraints met
    std::vector<std::string> done_;
    std::string complaint_;
};

}  // namespace quv::random_constraints
