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

// The question that a command asks the user, and the input that the command gets as the answer.
// `command.h` shows how to use both.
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

/// The message for input that a prompt doesn't take, unless the prompt has a message of its own.
inline constexpr std::string_view bad_input = "That input does not work here.";

struct HatchSettings;

/// What the clicked point is for. Object snap, grid, tracking and ortho correct the pointer
/// differently for each goal. The table in app/pointer/follow_pointer.cpp says how.
enum class Goal : std::uint8_t {
    Line,    // the end of a line, or a point without a special purpose
    Axis,    // a point that sets a radius, an axis or an angle around the base
    Curve,   // a point through which a curve goes
    Corner,  // the corner of a rectangle, opposite to the base
    Choice,  // the click chooses an object or a side, so it needs no exact point
    /// A corner of a selection window. The user can click the two corners, or drag the pointer from
    /// one corner to the other.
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
        bool text = false;    // a text; the next four members say how it is read
        bool word = false;    // a text without spaces, so the space key acts as Enter
        bool outer_spaces = false;  // keeps spaces before and after the text
        bool drawing_text = false;  // replaces codes in the text, such as %%c by "Ø"
        bool lines = false;         // each line of a pasted text is an answer of its own
        bool objects = false;
        bool object = false;
    } takes;
    /// The options that the user may choose, such as "Close". The capitals of an option are its
    /// short form. Each text must be a string literal, because the prompt keeps only a view of it.
    std::vector<std::string_view> options;
    /// Options that the prompt takes but doesn't show. Most of them are for buttons in the ribbon.
    std::vector<std::string_view> unlisted;

    enum class OnEnter : std::uint8_t { IsRefused, EndsCommand, IsTaken };
    OnEnter on_enter = OnEnter::IsRefused;
    /// The default value, which becomes the answer if the user presses Enter.
    std::optional<CommandInput> default_answer;
    /// The unit and format in which typed numbers are read. If absent, a typed number is a length
    /// in the unit of the space that is shown, such as millimetres on a sheet.
    std::optional<ChosenLengths> lengths;
    /// Whether Escape acts as Enter, so that what has been drawn so far stays.
    bool escape_is_enter = false;
    /// Whether Enter adds the previewed objects to the drawing, perhaps after more questions. If
    /// this is true, the application answers the prompt with Enter by itself before the drawing is
    /// saved or closed. So no work is lost.
    bool enter_adds_preview = false;
    /// Whether the previewed objects look as if they were in the drawing already. If this is true
    /// and the user starts another command, the prompt is first answered with Enter, which adds the
    /// objects. If the user starts UNDO, the prompt is answered with its option "Undo" instead.
    bool shows_as_drawn = false;

    /// The message for input that the prompt doesn't take.
    std::string refusal{bad_input};
    struct Limits {
        double least = -std::numeric_limits<double>::infinity();
        double most = std::numeric_limits<double>::infinity();
        bool above = false;  // the number must be more than `least`, not equal
        bool whole = false;
        /// The message for a number that is too small or too large, or that is not whole although
        /// `whole` is true. If this text is empty, the user gets the general message
        /// `Prompt::refusal`.
        std::string refusal;
    } limits;
    std::vector<PickRule> rules;
    /// Whether objects on locked layers are left out of the answer.
    bool editable_only = false;
    /// Whether a click on a member of a group picks only this member, and not the whole group.
    bool ignores_groups = false;
    /// Whether the command also changes the hidden members of the chosen groups.
    bool reaches_hidden_members = false;

    /// The point where the rubber band starts. Typed distances are measured from this point.
    std::optional<P> base;
    Goal goal = Goal::Line;
    /// The rotation in radians of the rectangle that the user draws, if the prompt asks for its
    /// corner.
    double turned = 0;

    // --- what is shown while the command waits; to be set after the prompt is made ---

    /// If present, the user writes the text in the "Text editor" window, which begins with this
    /// text.
    std::optional<std::string> edit_text;
    /// Whether Escape in the "Text editor" window discards the text. Otherwise the text is kept.
    bool escape_drops_text = false;
    /// The question that the "Text editor" window shows. If this is empty, the window shows `text`.
    std::string edit_prompt;
    /// Returns the preview: the shapes to draw while the cursor is at a point. The function runs
    /// between two steps of the command, when it can't read the drawing. So it holds copies of all
    /// data that it needs.
    std::function<std::vector<Geom>(P cursor)> preview;
    /// Returns the transform that the preview applies to the objects in `moving` while the cursor
    /// is at a point.
    std::function<std::optional<Affine>(P cursor)> live_transform;
    SharedList<EntityIndex> moving;
    /// Returns the new objects that Enter or a click would add now, for the preview. If
    /// `live_transform` is set, the preview moves these objects with the cursor. They are
    /// tessellated again only when this function returns another value.
    std::function<Shared<std::vector<Entity>>()> new_objects;
    /// Whether the canvas shows the measures of the object under the cursor, such as its length and
    /// area, before the user clicks.
    bool wants_hover_pick = false;
    /// Settings of a hatch that the user can edit in the ribbon while the command waits. The
    /// command owns these settings.
    HatchSettings* hatch_options = nullptr;
    /// Returns the question of a prompt whose text depends on `hatch_options`. If absent, the
    /// prompt shows `text`.
    std::function<std::string()> text_now;

    /// A task that takes the place of a question to the user. The application carries out the task,
    /// and then gives the result to the command as the answer.
    std::optional<AwaitedTask> awaited_task;
    /// Whether the command goes on without a question to the user. The application then answers the
    /// prompt with Enter immediately.
    bool at_once = false;

    // --- functions that complete a prompt of `ask` in the same statement ---

    /// Sets the base, which is the point from which typed distances, angles and "@" coordinates are
    /// measured.
    Prompt from(P point) &&;
    /// Sets the goal: what the clicked point is for. Without this call, the goal is the end of a
    /// line.
    Prompt to(Goal where) &&;
    Prompt enter_ends() &&;
    /// Lets the user answer with Enter. `Answer::enter()` is true then.
    Prompt or_enter() &&;
    /// Sets the value that Enter gives. The value replaces "<{}>" in the text of the prompt.
    Prompt with_default(double value) &&;
    Prompt with_default(double value, std::string_view shown) &&;
    /// Sets the length that Enter gives. The prompt shows this length, and reads typed lengths, in
    /// the format of `like`.
    Prompt with_default(double value, const ChosenLengths& like) &&;
    /// Sets the answer that Enter gives: the option with this keyword, or else this text.
    Prompt with_default(std::string_view answer) &&;

    // These functions limit a typed number. For a clicked point, they limit its distance from the
    // base.
    Prompt above(double limit, std::string_view otherwise = {}) &&;
    Prompt at_least(double limit, std::string_view otherwise = {}) &&;
    Prompt within(double least, double most, std::string_view otherwise = {}) &&;
    /// Says that a typed number is a factor, not a distance. So Tab can't lock the number as the
    /// distance between the base and the pointer.
    Prompt no_length() &&;
    /// Lets the user also answer with a click on a point. Points still can't be typed.
    Prompt or_click() &&;
    /// Sets the rules that a picked object must meet.
    Prompt that_is(std::initializer_list<PickRule> wanted) &&;
    Prompt else_say(std::string_view refusal) &&;

    // --- for the application, which runs the command ---

    /// Whether the base and the pointer are opposite corners of a rectangle. The canvas then draws
    /// no rubber band between them.
    bool spans_rectangle() const { return goal == Goal::Corner || goal == Goal::Window; }
    std::string shown_text() const { return text_now ? text_now() : text; }
    /// Returns the input in the form that the command gets. Enter becomes the default value. Codes
    /// in a text for the drawing become characters, such as "Ø" for %%c.
    CommandInput meaning_of(CommandInput input) const;
    /// Returns the message that refuses an input. Returns nothing if the prompt takes the input.
    std::optional<std::string> objection_to(const CommandInput& input,
                                            const Document& document) const;
};

/// Functions that make prompts, one for each kind of answer. These prompts refuse Enter, unless the
/// function's comment or a call such as `.or_enter()` says otherwise.
namespace ask {
using Options = std::vector<std::string_view>;

Prompt point(std::string text, Options options = {});
/// Asks for the corner of a rectangle opposite to `first`. The preview shows the rectangle.
Prompt opposite_corner(std::string text, P first, Options options = {});
/// Asks for a length above 0. The user can also click a point at that distance from the base.
/// `Answer::length()` returns the length in both cases.
Prompt distance(std::string text, Options options = {});
/// Asks for an angle, typed in degrees. The user can also click a point in that direction from the
/// base. `Answer::angle()` returns radians in both cases.
Prompt angle(std::string text, Options options = {});
Prompt number(std::string text, Options options = {});
Prompt whole_number(std::string text, double least, double most);
/// Asks for a text that may contain spaces, such as a name or a ratio.
Prompt text(std::string text, Options options = {});
/// Asks for a text that is added to the drawing. The command gets codes as characters: "%%c50"
/// becomes "Ø50". If the text was written in the "Text editor" window, \P becomes a line break.
Prompt drawing_text(std::string text);
/// Asks for a text without spaces, such as a colour or the name of a pattern.
Prompt word(std::string text, Options options = {});
Prompt option(std::string text, Options options);
/// Asks for objects. The answer may be empty.
Prompt objects(std::string text = "Select objects:", Options options = {});
/// Asks for objects and leaves out those on locked layers. If none are left, the command ends.
Prompt editable_objects(std::string text = "Select objects:", Options options = {});
Prompt object(std::string text, Options options = {});
/// Lets the user choose a file. `Answer::text()` is the path. If the user cancels, the command
/// ends. With `.or_enter()`, the command goes on instead, and `Answer::enter()` is true.
Prompt file(platform::FileQuestion question);
/// Runs `work` on another thread while the command waits. Commands should call `in_background`
/// (awaited_task.h) instead, which also returns the result of `work`.
Prompt background(std::string label, std::function<void()> work);
}  // namespace ask

}  // namespace quv
