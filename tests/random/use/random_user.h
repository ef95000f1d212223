#pragma once

#include <cstdint>
#include <map>
#include <random>
#include <string>
#include <string_view>
#include <vector>

#include "app/app.h"
#include "files_to_attach.h"

namespace quv::random_use {

/// Simulates a user who tries everything in two drawings. The second one is in metres.
class RandomUser {
  public:
    explicit RandomUser(std::uint64_t seed);
    /// Runs random actions and checks the drawing after each. Returns the first fault with the
    /// actions before it, or an empty text if there is none.
    std::string run();

  private:
    /// Gives the current drawing a few objects and layouts.
    void begin_drawing();

    // --- random choices ---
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
    /// Switches to the other drawing. If `comes_back`, switches back at once.
    void change_drawing(bool comes_back);
    /// Waits until all jobs have ended, so that the running command has received the files that it
    /// needs.
    void wait_for_files();
    void change_layers();
    void change_properties();
    /// Changes a property and restores its old value, as a user does who types the old value again.
    /// This must leave no undo step.
    void type_over();
    void change_styles();
    void change_annotation();
    /// Edits an object many times in a row, as if the user dragged a number. Sometimes uses UNDO
    /// and REDO in between.
    void drag();
    void change_unit();
    /// Switches to the model, to a layout, or into a viewport of a layout. Sometimes zooms in the
    /// viewport.
    void change_space();
    void change_layouts();
    /// Copies or cuts objects and pastes them, sometimes on another layout or in the model.
    void copy_and_paste();
    /// Reloads an attached drawing, whose file may have changed since it was read.
    void reload();
    /// Saves the drawing, reads the file, and continues the session with the result.
    void reopen();
    void travel();

    // --- checks ---
    void expect(bool so, std::string_view what);
    /// Undoes and redoes all steps after the first `before` ones. Checks that UNDO leads back to
    /// the drawing that `picture` describes, and REDO to the present one.
    void check_steps(std::size_t before, const std::string& picture);
    void check_all_steps();
    /// Redoes all steps that can be redone, and undoes them again. Checks that the drawing is the
    /// same as before.
    void check_redo();
    /// Checks that the drawing is the same as at any earlier time when `Drawing::changes` had the
    /// same value.
    void check_state();
    /// Checks that objects on locked layers have not changed since `before`.
    void check_locked(const Document& before);
    void check_scene();
    /// Checks that each viewport shows the same as a newly built scene with the hidden layers and
    /// the scale of this viewport.
    void check_viewports();
    /// Checks that a scene that was updated after many edits shows the same as a newly built one.
    /// Returns the new one.
    Scene expect_same(Scene& followed, const Document& document, std::string_view which);
    /// Checks that the open layout has the same objects and layers as its stored copy in the
    /// drawing.
    void check_sheet();
    void check_file();
    /// Checks that plots of all layouts look the same before saving the drawing and after reading
    /// the file.
    void check_plots(const Document& saved, const Document& read);
    void check_closing();

    FilesToAttach files_;
    App app_;
    std::mt19937_64 random_;
    std::map<std::uint64_t, std::string> first_;  // texts of the drawings at the start
    /// Drawings as text, by serial number and number of changes.
    std::map<std::pair<std::uint64_t, std::uint64_t>, std::string> states_;
    std::vector<std::string> done_;
    std::string complaint_;
};

}  // namespace quv::random_use
