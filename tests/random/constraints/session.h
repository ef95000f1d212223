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

/// A draughtsman who constrains a few objects and goes on editing them. What he does is also
/// done to a copy of the drawing without constraints: that shows where the edit itself has
/// put everything.
class Session {
  public:
    explicit Session(std::uint64_t seed);
    /// What went wrong first, with what was done before; empty when all went well.
    std::string run();

  private:
    struct Action {
        std::string_view command;
        std::vector<CommandInput> answers;
        /// For what no command does.
        std::function<void(App&)> other;

        void act(App& app) const;
    };

    // --- chance ---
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

    // --- judgement ---
    Document& drawing() { return app_.drawing().model.doc; }
    std::vector<Constraint> list();
    const Entity* find(std::uint64_t id);
    /// The constraints whose objects are there, and what they were, until the next edit.
    std::vector<Bond> bonds();
    bool holds(const Bond& bond) const { return fits(bond) && misses(bond) <= near_; }
    bool pulls_away(const Bond& bond, const Entity& was, const Entity& edited) const;
    /// Something that cannot follow, for which everything else has to wait.
    bool is_stuck();
    bool closes_cycle(const Constraint& wanted);
    bool can_add(const Constraint& wanted);
    void expect(bool so, std::string_view what);
    /// `edited` is what the edit alone has made of the drawing.
    void judge(const Document& before, const Document& edited, std::size_t steps);
    void check_object(const Entity& object, const Entity& edited, const std::vector<Bond>& all);
    void check_joined(const std::vector<Constraint>& before, const Document& old);
    void check_steps(const Document& before, std::size_t made);
    void check_scene();
    /// After steps that restore what was, or that nothing follows.
    void accept_what_is_loose();

    App app_, other_;
    std::mt19937_64 random_;
    P origin_;
    double size_;
    double near_ = 1e-8;
    std::set<std::uint64_t> loose_;   // numbers of constraints that don't hold for a reason
    std::set<std::uint64_t> moved_;   // ids of objects, by the last edit and what followed it
    std::set<std::uint64_t> edited_;  // by that edit alone
    bool directions_stay_ = false;    // of all lines in the last edit
    bool stays_whole_ = false;        // nothing has to follow the last edit
    std::vector<std::string> done_;
    std::string complaint_;
};

}  // namespace quv::random_constraints
