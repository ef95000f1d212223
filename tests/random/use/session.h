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

/// Simulates a user who tries everything in two drawings. The second one is in metres.
class Session {
  public:
    explicit Session(std::uint64_t seed);
    /// Runs random actions and checks the drawing after each. Returns the first fault with the
    /// actions before it, or an empty text if there is none.
    std::string run();

  private:
    /// Gives the current drawing a few objects and layouts.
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
    /// Changes to the other drawing. If `comes_back`, changes back at once.
    void change_drawing(bool comes_back);
    /// Waits until all jobs have ended, so that the running command has the files for which it has
    /// asked.
    void wait_for_files();
    void change_layers();
    void change_properties();
    /// Changes a property and changes it back, as a user does who types the old value again. This
    /// must leave no undo step.
    void type_over();
    void change_styles();
    void change_annotation();
    /// Edits an object many times in one series, as if the user dragged a number. Uses UNDO and
    /// REDO in between.
    void drag();
    void change_unit();
    /// Changes to the model, to a layout or into one of its viewports. Sometimes zooms in the
    /// viewport.
    void change_space();
    void change_layouts();
    /// Copies or cuts objects and pastes them, sometimes on another layout or in the model.
    void copy_and_paste();
    /// Reloads an attached drawing. Its file may have changed before.
    void reload();
    /// Saves the drawing, reads the file, and goes on with what was read.
    void reopen();
    void travel();

    // --- judgement ---
    void expect(bool so, std::string_view what);
    /// Undoes and redoes the steps that were made since there were `before` of them. Checks that
    /// this leads back to `picture` and forth again.
    void check_steps(std::size_t before, const std::string& picture);
    void check_all_steps();
    /// Redoes all steps that can be redone, and undoes them. Checks that the drawing is the same
    /// again.
    void check_redo();
    /// Checks that the drawing is the same as long as `Drawing::changes` has the same number.
    void check_state();
    /// Checks that objects on locked layers have not changed since `before`.
    void check_locked(const Document& before);
    void check_scene();
    /// Checks that each viewport shows the same as a new scene with its hidden layers and its
    /// scale.
    void check_viewports();
    /// Checks that a scene that has followed many edits shows the same as a new one. Returns the
    /// new one.
    Scene expect_same(Scene& followed, const Document& document, std::string_view which);
    /// Checks that the open layout has the same objects and layers as the drawing.
    void check_sheet();
    void check_file();
    /// Checks that all layouts look the same in plots of the saved drawing and of the one that was
    /// read.
    void check_plots(const Document& saved, const Document& read);
    void check_closing();

    FilesBeside files_;
    App app_;
    std::mt19937_64 random_;
    std::map<std::uint64_t, std::string> first_;  // drawings at the start, by serial number
    /// Drawings as text, by serial number and number of changes.
    std::map<std::pair<std::uint64_t, std::uint64_t>, std::string> states_;
    std::vector<std::string> done_;
    std::string complaint_;
};

}  // namespace quv::random_use
