#pragma once

#include <cstdint>
#include <functional>
#include <limits>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "commands/pick_rules.h"
#include "model/chosen_lengths.h"
#include "model/document.h"
#include "platform/file_dialog.h"

// What a command asks the user, and which input it gets. `command.h` shows how both are used.
namespace quv {

struct Option {
    std::string_view keyword;  // text of the option in `Prompt::options`
};
struct Enter {};
using Picks = std::vector<EntityIndex>;
struct PickedObject {
    EntityIndex index = 0;
    P at;
};
using CommandInput = std::variant<P, double, std::string, Option, Enter, Picks, PickedObject>;

/// What the user is told if a prompt doesn't take an input.
inline constexpr std::string_view bad_input = "That input does not work here.";

struct HatchSettings;

/// What the clicked point is for. Object snap, grid, tracking and ortho correct the pointer
/// accordingly; the table is in app/pointer/follow_pointer.cpp.
enum class Goal : std::uint8_t {
    Line,    // the end of a line, or any other point
    Axis,    // the end of an axis around which something round is drawn, such as a radius
    Curve,   // a point through which a curve goes
    Corner,  // the corner of a rectangle, opposite to the base
    Choice,  // no exact point: the click chooses the object or the side there
    /// The corner of a window that chooses what lies inside. The mouse button may also be released
    /// there.
    Window,
};

/// A task that the application carries out while the command waits: it asks the user for a file, or
/// runs `work` on another thread.
struct AwaitedTask {
    std::optional<platform::FileQuestion> question;
    std::string label;  // what the progress window calls the work, such as "Reading file"
    std::function<void()> work;
};

struct Prompt {
    std::string text;
    /// The kinds of input that the prompt takes, besides its options and Enter.
    struct Takes {
        bool point = false;
        bool click = false;   // a point that is clicked, but can't be typed
        bool number = false;  // a number, which may be typed as a length with a unit
        bool length = false;  // Tab locks a typed distance while the pointer gives the direction
        bool factor = false;  // a factor such as "2x", which the command gets as text
        bool text = false;    // any text; the members from `word` to `lines` say more about it
        bool word = false;    // the space key enters the text, as it contains no spaces
        bool blanks = false;  // spaces before and after the text belong to it
        bool words = false;   // a text for the drawing; codes such as %%c are replaced
        bool lines = false;   // each line of a pasted text is an answer of its own
        bool objects = false;
        bool object = false;
    } takes;
    /// The options that the user may choose, such as "Close". Their capitals are the short form.
    /// The texts must be static.
    std::vector<std::string_view> options;
    /// Options that are taken but not shown to the user. The interface chooses them.
    std::vector<std::string_view> unlisted;

    enum class OnEnter : std::uint8_t { IsRefused, EndsCommand, IsTaken };
    OnEnter on_enter = OnEnter::IsRefused;
    /// The default value: Enter answers with it.
    std::optional<CommandInput> offered;
    /// How a typed number is read. If absent, it is a length in the unit of the space that is
    /// shown.
    std::optional<ChosenLengths> lengths;
    /// Whether Escape acts as Enter, so that what has been drawn so far stays.
    bool escape_is_enter = false;
    /// Whether Enter adds what the preview shows to the drawing, perhaps after more questions.
    /// Before the drawing is saved or closed, the application therefore feeds Enter itself.
    bool enter_makes = false;
    /// Whether the preview looks like finished objects. Then the application also feeds Enter
    /// before another command begins, and UNDO answers with the option "Undo".
    bool shows_as_drawn = false;

    /// What the user is told about input that the prompt does not take.
    std::string refusal{bad_input};
    struct Limits {
        double least = -std::numeric_limits<double>::infinity();
        double most = std::numeric_limits<double>::infinity();
        bool above = false;  // the number must be more than `least`, not equal
        bool whole = false;
        /// What the user is told about a number beyond the limits; if empty, `Prompt::refusal`.
        std::string refusal;
    } limits;
    std::vector<PickRule> rules;
    /// Whether objects on locked layers are left out of the answer.
    bool editable_only = false;
    /// Whether a click picks only the object itself, and not the whole group.
    bool ignores_groups = false;
    /// Whether the answer means whole groups, including members that are hidden.
    bool reaches_hidden_members = false;

    /// The point from which the rubber band starts, and from which typed distances count.
    std::optional<P> base;
    Goal goal = Goal::Line;
    /// Angle in radians by which the rectangle is rotated whose corner is asked for.
    double turned = 0;

    // --- what is shown while the command waits; to be set after the prompt is made ---

    /// If present, the user writes the text in the "Text editor" window, which begins with this
    /// text.
    std::optional<std::string> edit_text;
    /// Whether Escape in the "Text editor" window discards the text. Otherwise the text is kept.
    bool escape_drops_text = false;
    /// What the "Text editor" window shows in place of the prompt's text, if not empty.
    std::string edit_prompt;
    /// Returns the shapes to draw while the cursor is at a point. The function can't read the
    /// drawing between two answers, so it holds all data that it needs.
    std::function<std::vector<Geom>(P cursor)> preview;
    /// Returns how the objects in `moving` are transformed while the cursor is at a point.
    std::function<std::optional<Affine>(P cursor)> live_transform;
    SharedList<EntityIndex> moving;
    /// Returns new objects that Enter or a click would add now. They show where they lie, or as
    /// `live_transform` moves them. They are tessellated again only when the function returns
    /// another value.
    std::function<Shared<std::vector<Entity>>()> coming;
    /// Whether the canvas looks up the object under the cursor.
    bool wants_hover_pick = false;
    /// Settings of a hatch that the ribbon edits while the command waits. The command owns them.
    HatchSettings* hatch_options = nullptr;
    /// If present, returns the text of the prompt in place of `text`, because the text depends on
    /// `hatch_options`.
    std::function<std::string()> text_now;

    /// If present, the application carries out this task and then answers in place of the user.
    std::optional<AwaitedTask> awaited_task;
    /// Whether the command acts without a question. The application then feeds Enter at once.
    bool at_once = false;

    // --- functions that complete a prompt of `ask` in the same statement ---

    /// Sets the base, from which typed distances, angles and "@" count.
    Prompt from(P point) &&;
    /// Sets what the clicked point is for. Without this, it is the end of a line.
    Prompt to(Goal where) &&;
    Prompt enter_ends() &&;
    /// Lets Enter answer the prompt, and `Answer::enter()` is true then.
    Prompt or_enter() &&;
    /// Lets Enter answer with this value. A "<{}>" in the text is replaced by the value.
    Prompt with_default(double value) &&;
    Prompt with_default(double value, std::string_view shown) &&;
    /// Sets a default length, shown and typed in the format of `like`.
    Prompt with_default(double value, const ChosenLengths& like) &&;
    /// Sets one of the options as the default, or else a text.
    Prompt with_default(std::string_view answer) &&;

    // Limits of a number, and of the distance from the base to a point.
    Prompt above(double limit, std::string_view otherwise = {}) &&;
    Prompt at_least(double limit, std::string_view otherwise = {}) &&;
    Prompt within(double least, double most, std::string_view otherwise = {}) &&;
    /// Tab doesn't lock a typed number: it is a factor, and not the distance to the point.
    Prompt no_length() &&;
    /// Takes a click as well, though no point can be typed.
    Prompt or_click() &&;
    /// Sets the rules that a picked object must meet.
    Prompt that_is(std::initializer_list<PickRule> wanted) &&;
    Prompt else_say(std::string_view refusal) &&;

    // --- for the application, which runs the command ---

    /// Whether the base and the pointer are corners of a rectangle. Then no rubber band joins them.
    bool spans_rectangle() const { return goal == Goal::Corner || goal == Goal::Window; }
    std::string shown_text() const { return text_now ? text_now() : text; }
    /// Returns the input as the command gets it: Enter becomes the default value, and codes such as
    /// %%c in a text for the drawing become characters.
    CommandInput meaning_of(CommandInput input) const;
    /// Returns why the prompt refuses an input; nothing if it takes the input.
    std::optional<std::string> objection_to(const CommandInput& input,
                                            const Document& document) const;
};

/// Makes prompts, one function for each kind of answer. They refuse Enter, unless their comment or
/// a call such as `.or_enter()` says otherwise.
namespace ask {
using Options = std::vector<std::string_view>;

Prompt point(std::string text, Options options = {});
/// Asks for the corner of a rectangle opposite to `first`. The preview shows the rectangle.
Prompt opposite_corner(std::string text, P first, Options options = {});
/// Asks for a length above 0, or a point at that distance from the base: Answer::length().
Prompt distance(std::string text, Options options = {});
/// Asks for an angle in degrees, or a point in that direction from the base: Answer::angle().
Prompt angle(std::string text, Options options = {});
Prompt number(std::string text, Options options = {});
Prompt whole_number(std::string text, double least, double most);
/// Asks for a text that may contain spaces, such as a name or a ratio.
Prompt text(std::string text, Options options = {});
/// Asks for a text that will stand in the drawing. The command gets "%%c50" as "Ø50". From the
/// "Text editor" window, it gets \P as a line break.
Prompt words(std::string text);
/// Asks for a text without spaces, such as a colour or the name of a pattern.
Prompt word(std::string text, Options options = {});
Prompt option(std::string text, Options options);
/// Asks for objects. The answer may be empty.
Prompt objects(std::string text = "Select objects:", Options options = {});
/// Asks for objects and leaves out those on locked layers. If none are left, the command ends.
Prompt editable_objects(std::string text = "Select objects:", Options options = {});
Prompt object(std::string text, Options options = {});
/// Lets the user choose a file. `Answer::text()` is its path. If the user cancels, the command
/// ends, unless the prompt says otherwise for Enter.
Prompt file(platform::FileQuestion question);
/// Runs `work` on another thread. Commands call `in_background` instead (awaited_task.h).
Prompt background(std::string label, std::function<void()> work);
}  // namespace ask

}  // namespace quv
