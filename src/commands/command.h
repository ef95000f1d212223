#pragma once

#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <vector>

#include "commands/prompt.h"
#include "commands/step.h"
#include "commands/talk.h"

// A command is a conversation: a coroutine that asks the user, gets an answer, edits the drawing
// and asks again.
//
//     Conversation circle(CommandStart) {
//         Prompt ask_center = ask::point("Specify center point for circle or", {"2P"});
//         Answer a = co_await ask_center;
//         if (a.chose("2P")) co_return co_await circle_by_two_points();
//         const P center = a.point();
//
//         Prompt ask_radius = ask::distance("Specify radius of circle:").from(center);
//         ask_radius.preview = [=](P cursor) {
//             return preview_shapes(Circle{center, distance(center, cursor)});
//         };
//         const double radius = (co_await ask_radius).length();
//         a.edit().add_new_entity(Circle{center, radius});
//     }
//
// The function `preview_shapes` is in draw/preview.h.
//
// A prompt says which kinds of input it takes. All other input is refused and the user is asked
// again, without waking the command. So the command only gets answers that it can use.
//
//     ask::point("Specify next point or", {"Undo"}).from(last)    a.point(), a.chose("Undo")
//     ask::distance("Specify radius of circle:").from(center)     a.length()
//     ask::angle("Specify rotation angle:").from(base)            a.angle()
//     ask::number("Specify width:").above(0)                      a.number()
//     ask::whole_number("Enter number of segments:", 2, 32767)    a.count()
//     ask::text("Enter layer name:")                              a.text()
//     ask::drawing_text("Enter text:")                            a.text()
//     ask::option("Erase source objects?", {"Yes", "No"})         a.chose("Yes")
//     ask::editable_objects()                                     a.objects()
//     ask::object("Select arc:").that_is({pick::unlocked, pick::a<Arc>("Pick an arc.")})
//                                                                 a.object(), a.entity()
//
// If a command only needs a point, one line is enough: `const P first = co_await ask_point("…");`.
//
// Enter is refused, too, unless the prompt says what Enter does:
//
//     .enter_ends()          ends the command
//     .with_default(radius)  answers with this value, which a "<{}>" in the text shows
//     .or_enter()            wakes the command, and a.enter() is true
//
// `.else_say("Enter 0 or more.")` sets the message for refused input. Some input only the command
// itself can judge. It refuses this with `a.refuse("Those points are in a line.")` and asks again.
//
// Questions that belong together can be a conversation of their own. It is called like a function,
// and may return a result or change variables of its caller:
//
//     if (a.chose("Width")) co_await ask_width(draft);
//     const Grip grip = co_await objects_and_base_point();
//
// g++ 12 destroys some temporaries twice inside a co_await. So a prompt needs a name before it is
// awaited, and the parameters of a conversation are plain values or non-const references. Anything
// else does not compile.
namespace quv {

/// The user's answer to a prompt, with access to the drawing. Functions such as `point()` and
/// `text()` read the answer. They throw if the answer is another kind of input, for example a
/// chosen option.
class Answer {
  public:
    Answer(Dialogue& dialogue, std::optional<P> base)
        : dialogue_(&dialogue),
          base_(base),
          input_(std::move(dialogue.input)),
          enter_(dialogue.enter) {}

    /// Whether the user pressed Enter. If the prompt has a default value, the answer then holds
    /// this value.
    bool enter() const { return enter_; }
    bool chose(std::string_view keyword) const { return option() == keyword; }
    /// Returns the chosen option; an empty text if the answer is no option.
    std::string_view option() const;

    P point() const { return std::get<P>(input_); }
    double number() const { return std::get<double>(input_); }
    /// Returns the number that the user has typed, as a count without a fraction.
    std::size_t count() const;
    /// Returns the typed length, or the distance from the prompt's base to the clicked point.
    double length() const;
    /// Returns the typed angle, or the direction from the prompt's base to the clicked point; in
    /// radians.
    double angle() const;
    const std::string& text() const& { return std::get<std::string>(input_); }
    std::string text() && { return std::get<std::string>(std::move(input_)); }
    const Picks& objects() const& { return std::get<Picks>(input_); }
    Picks objects() && { return std::get<Picks>(std::move(input_)); }
    const PickedObject& object() const { return std::get<PickedObject>(input_); }
    /// Returns the picked object. The reference is valid until the next edit.
    const Entity& entity() const { return *document().entity(object().index); }

    // These functions tell which kind of input the answer is, if the prompt takes several kinds.
    bool is_point() const { return std::holds_alternative<P>(input_); }
    bool is_number() const { return std::holds_alternative<double>(input_); }

    /// Refuses this answer and tells the user why. The command has to ask again afterwards.
    void refuse(std::string_view why = bad_input) const { dialogue_->refusal = why; }

    // The functions from `here` to `ask_app` give access to the current step of the command. A
    // command may keep an `Answer` while it asks for more. These functions still work then,
    // although the answer itself is from an earlier step.
    StepContext& here() const { return *dialogue_->here; }
    EditContext& edit() const { return here().edit; }
    const Document& document() const { return here().edit.document(); }
    void say(std::string line) const;
    void say(Failure failure) const;
    void ask_app(AppAction action) const { here().actions.push_back(std::move(action)); }

    const CommandInput& input() const { return input_; }

  private:
    Dialogue* dialogue_;
    std::optional<P> base_;
    CommandInput input_;
    bool enter_;
};

/// Asks for a point and returns it. If `base` is given, typed distances and points such as "@5,0"
/// are measured from there.
Talk<P> ask_point(const char* question, std::optional<P> base = {});
/// Returns an `Answer` without asking the user, for a command that has no question at its start.
/// The answer gives access to the drawing. `Answer a = co_await at_once();` is the command's first
/// statement.
Talk<Answer> at_once();

/// What a command is given when it begins. Valid only until its first prompt.
struct CommandStart {
    std::string_view name;  // the command's full name, never an alias
    const Document& document;
    const CommandMemory& memory;
};

/// The running command. The application uses this class to give input to the command, and the
/// canvas uses it to show the preview.
class Command {
  public:
    explicit Command(Conversation conversation);

    bool done() const { return dialogue_->parts.empty(); }
    const Prompt& prompt() const { return *dialogue_->asked; }

    struct StepOutcome {
        bool done = false;
        std::string refusal;  // why the input was refused; empty if it was accepted
    };
    /// Gives `input` to the command and runs it up to its next prompt. If the current prompt
    /// doesn't take the input, the command doesn't run, and the result has the refusal.
    StepOutcome step(StepContext& here, CommandInput input);

    /// Returns the shapes that the prompt previews at this cursor. Calculates them anew only if the
    /// cursor has moved.
    const std::vector<Geom>& preview(P cursor) const;
    std::optional<Affine> live_transform(P cursor) const;
    bool begins_at_once() const { return !done() && prompt().at_once; }
    bool wants_hover_pick() const { return prompt().wants_hover_pick; }
    HatchSettings* hatch_options() const { return prompt().hatch_options; }

  private:
    std::unique_ptr<Dialogue> dialogue_;
    struct Preview {
        P cursor;
        std::vector<Geom> shapes;
    };
    mutable std::optional<Preview> preview_;  // the last preview; each answer resets it
};

}  // namespace quv
