#pragma once

#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "beside.h"

namespace quv::random_use {

/// A person who tries everything in two drawings of his own, one of them in metres.
class Session {
  public:
    explicit Session(std::uint64_t seed);
    /// What went wrong first, with what was done before; empty when all went well.
    std::string run();

  private:
    /// Prepares the drawing that shows.
    void begin_drawing();

    // --- chance ---
    std::size_t below(std::size_t count) { return random_() % count; }
    template <class List>
    const auto& any(const List& list) {
        return list[below(std::size(list))];
    }
    P point();
    Picks objects();
    std::string name() { return std::string(1, static_cast<char>('A' + below(4))); }
    CommandInput answer(const Prompt& prompt);

    // --- actions ---
    void act();
    void command(std::string_view name);
    /// Looks at the other drawing, or goes on there.
    void change_drawing(bool comes_back);
    /// Until the running command has got what it waits for.
    void wait_for_files();
    void change_layers();
    void change_properties();
    /// A property gets another value and its own again, as by somebody who types it anew.
    void type_over();
    void change_styles();
    void change_annotation();
    /// A number that is dragged back and forth, with UNDO and REDO in between.
    void drag();
    void change_unit();
    /// To the model, to a sheet or into one of its viewports, which is moved there.
    void change_space();
    void change_layouts();
    /// Also from the model to a sheet and back.
    void copy_and_paste();
    /// An attached drawing, which others may have changed.
    void reload();
    /// The drawing goes on as its file has it.
    void reopen();
    void travel();

    // --- judgement ---
    void expect(bool so, std::string_view what);
    /// Undo and redo of the steps made since there were `before` of them.
    void check_steps(std::size_t before, const std::string& picture);
    void check_all_steps();
    /// What can be redone leads back again.
    void check_redo();
    /// While `Drawing::changes` has the same number, the drawing is the same.
    void check_state();
    /// What lies on locked layers stays as it is.
    void check_locked(const Document& before);
    void check_scene();
    /// Each viewport shows what a new scene in its look would.
    void check_viewports();
    /// Gives back a scene that was made anew.
    Scene expect_same(Scene& followed, const Document& document, std::string_view which);
    /// An open sheet and the drawing hold the same.
    void check_sheet();
    void check_file();
    /// All sheets of a drawing that was read look as they did in the one that was saved.
    void check_plots(const Document& saved, const Document& read);
    void check_closing();

    FilesBeside files_;
    App app_;
    std::mt19937_64 random_;
    std::map<std::uint64_t, std::string> first_;  // each drawing at the start
    /// By the drawing and its number of changes.
    std::map<std::pair<std::uint64_t, std::uint64_t>, std::string> states_;
    std::vector<std::string> done_;
    std::string complaint_;
};

}  // namespace quv::random_use
