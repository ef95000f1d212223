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

// What a command asks for, and what it may be given. `command.h` says how the two
// are used.
namespace quv {

struct Option {
    std::string_view keyword;  // the prompt's own text
};
struct Enter {};
using Picks = std::vector<EntityIndex>;
struct PickedObject {
    EntityIndex index = 0;
    P at;
};
using CommandInput = std::variant<P, double, std::string, Option, Enter, Picks, PickedObject>;

/// The refusal of whatever a prompt did not ask for.
inline constexpr std::string_view bad_input = "That input does not work here.";

struct HatchSettings;

/// Where a click leads that answers a prompt. What corrects the pointer on its way there is a table
/// in app/pointer/follow_pointer.cpp.
enum class Goal : std::uint8_t {
    Line,    // the end of one, or any place
    Axis,    // the end of one around which something round is drawn
    Curve,   // a point through which one goes
    Corner,  // of a rectangle, opposite to the base
    Choice,  // no point: what lies there, or on that side
    Window,  // likewise, what lies between the base and there; the button may also be let go there
};

/// What a command sends the application to do before it goes on: to ask for a file,
/// or to let something run on another thread.
struct AwaitedTask {
    std::optional<platform::FileQuestion> question;
    std::string label;  // of the work
    std::function<void()> work;
};

struct Prompt {
    std::string text;
    /// The kinds of input that are taken, besides the options and Enter.
    struct Takes {
        bool point = false;
        bool click = false;   // a point, though none can be typed
        bool number = false;  // typed like a length, with units
        bool length = false;  // towards the point: Tab may fix it
        bool factor = false;  // "2x", which comes as text
        bool text = false;    // whatever is typed
        bool word = false;    // … but a blank enters it
        bool blanks = false;  // before and after the text, too
        bool words = false;   // a text for the drawing, which comes as it was meant
        bool lines = false;   // of which each is another answer
        bool objects = false;
        bool object = false;
    } takes;
    /// Static texts in mixed case; the capitals are the short form.
    std::vector<std::string_view> options;
    /// Options that are taken, too, but not shown: the interface chooses them.
    std::vector<std::string_view> unlisted;

    enum class OnEnter : std::uint8_t { IsRefused, EndsCommand, IsTaken };
    OnEnter on_enter = OnEnter::IsRefused;
    /// What Enter stands for.
    std::optional<CommandInput> offered;
    /// How the number is typed where it isn't a length of the space that is shown.
    std::optional<ChosenLengths> lengths;
    /// Escape keeps what has been drawn so far: it is fed as Enter.
    bool escape_is_enter = false;
    /// Enter makes what is only shown so far, perhaps after more questions. That is fed before
    /// the drawing is saved or left.
    bool enter_makes = false;
    /// It shows as if it were drawn, so that is fed before anything else begins. UNDO answers with
    /// the option "Undo".
    bool shows_as_drawn = false;

    /// What is said to everything else.
    std::string refusal{bad_input};
    struct Limits {
        double least = -std::numeric_limits<double>::infinity();
        double most = std::numeric_limits<double>::infinity();
        bool above = false;  // more than `least`
        bool whole = false;
        std::string refusal;  // of numbers beyond the limits; empty: the same
    } limits;
    std::vector<PickRule> rules;
    /// Objects on locked layers are left out.
    bool editable_only = false;
    /// A pick takes its object alone, whatever group that is in.
    bool ignores_groups = false;
    /// It is about groups with all their members, also those that don't show.
    bool reaches_hidden_members = false;

    /// Where the rubber band and direct distances start.
    std::optional<P> base;
    Goal goal = Goal::Line;
    /// In radians, of the rectangle whose corner is sought.
    double turned = 0;

    // --- what is shown meanwhile; set after the prompt is made ---

    /// Asks for free text in the "Text editor" window, beginning with this one.
    std::optional<std::string> edit_text;
    /// Else it keeps what was written there.
    bool escape_drops_text = false;
    /// What that window says in place of the prompt; empty for the same.
    std::string edit_prompt;
    /// Shapes to draw while the cursor is at a point. Between two answers there is no
    /// drawing to ask, so it holds what it needs.
    std::function<std::vector<Geom>(P cursor)> preview;
    /// How `moving` objects follow the cursor.
    std::function<std::optional<Affine>(P cursor)> live_transform;
    SharedList<EntityIndex> moving;
    /// New objects that the command would add now. They are drawn only once for each
    /// value handed out: where they lie, or as `live_transform` moves them.
    std::function<Shared<std::vector<Entity>>()> coming;
    /// The canvas looks up the object under the cursor.
    bool wants_hover_pick = false;
    /// Settings that the interface edits while the command waits; they live in
    /// the command.
    HatchSettings* hatch_options = nullptr;
    /// When the text depends on such settings.
    std::function<std::string()> text_now;

    /// The application answers, not the user.
    std::optional<AwaitedTask> awaited_task;
    /// Enter is fed at once: the command acts without asking.
    bool at_once = false;

    // --- what completes the prompts of `ask`, in the same statement ---

    /// Distances, angles and "@" count from here.
    Prompt from(P point) &&;
    /// Where a click leads, if not along a line.
    Prompt to(Goal where) &&;
    Prompt enter_ends() &&;
    /// The command hears of it: Answer::enter().
    Prompt or_enter() &&;
    /// Enter answers with this value; a "<{}>" in the text shows it.
    Prompt with_default(double value) &&;
    Prompt with_default(double value, std::string_view shown) &&;
    /// A length that is shown and typed as these are.
    Prompt with_default(double value, const ChosenLengths& like) &&;
    /// One of the options, or else a text.
    Prompt with_default(std::string_view answer) &&;

    // Limits of numbers, and of how far a point is from the base.
    Prompt above(double limit, std::string_view otherwise = {}) &&;
    Prompt at_least(double limit, std::string_view otherwise = {}) &&;
    Prompt within(double least, double most, std::string_view otherwise = {}) &&;
    /// How far the point is from the base stands for a factor.
    Prompt no_length() &&;
    /// A point on the canvas answers as well.
    Prompt or_click() &&;
    /// The object must be there, and what the rules say.
    Prompt that_is(std::initializer_list<PickRule> wanted) &&;
    Prompt else_say(std::string_view refusal) &&;

    // --- for whoever runs the command ---

    /// No line leads from the base to the pointer then.
    bool spans_rectangle() const { return goal == Goal::Corner || goal == Goal::Window; }
    std::string shown_text() const { return text_now ? text_now() : text; }
    /// The input itself, what Enter stands for, or the words that were meant.
    CommandInput meaning_of(CommandInput input) const;
    /// Why an input is not taken; nothing when it is.
    std::optional<std::string> objection_to(const CommandInput& input,
                                            const Document& document) const;
};

/// What a command can ask for. Enter is refused unless the prompt says more.
namespace ask {
using Options = std::vector<std::string_view>;

Prompt point(std::string text, Options options = {});
/// The corner of a rectangle opposite to the first one; the preview shows it.
Prompt opposite_corner(std::string text, P first, Options options = {});
/// A length above 0, or a point that far from the base: Answer::length().
Prompt distance(std::string text, Options options = {});
/// Degrees, or a point in that direction from the base: Answer::angle().
Prompt angle(std::string text, Options options = {});
Prompt number(std::string text, Options options = {});
Prompt whole_number(std::string text, double least, double most);
/// Names, ratios: blanks belong to them.
Prompt text(std::string text, Options options = {});
/// What is written in the drawing: "%%c50" comes as "Ø50" and, from the "Text editor" window, \P
/// as another line.
Prompt words(std::string text);
/// Colors, names of patterns.
Prompt word(std::string text, Options options = {});
Prompt option(std::string text, Options options);
/// What is selected, which may be nothing.
Prompt objects(std::string text = "Select objects:", Options options = {});
/// Those that may be edited. Without any the command ends.
Prompt editable_objects(std::string text = "Select objects:", Options options = {});
Prompt object(std::string text, Options options = {});
/// The path of a file is a text. When the user cancels, that is Enter, and ends the
/// command unless the prompt says more.
Prompt file(platform::FileQuestion question);
/// See awaited_task.h.
Prompt background(std::string label, std::function<void()> work);
}  // namespace ask

}  // namespace quv
