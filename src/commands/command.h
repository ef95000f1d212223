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

// A command is a conversation: it asks, gets an answer, edits, asks again.
//
//     Conversation circle(CommandStart) {
//         Prompt ask_center = ask::point("Specify center point for circle or", {"2P"});
//         Answer a = co_await ask_center;
//         if (a.chose("2P")) co_return co_await circle_by_two_points();
//         const P center = a.point();
//
//         Prompt ask_radius = ask::distance("Specify radius of circle:").from(center);
//         ask_radius.preview = [=](P cursor) {
//             return shown(Circle{center, distance(center, cursor)});
//         };
//         const double radius = (co_await ask_radius).length();
//         a.edit().add_new_entity(Circle{center, radius});
//     }
//
// A prompt says what it takes, and the command wakes for nothing else: other input is
// refused, and the user asked again. So an answer is always one that was asked for.
//
//     ask::point("Specify next point or", {"Undo"}).from(last)    a.point(), a.chose("Undo")
//     ask::distance("Specify radius of circle:").from(center)     a.length()
//     ask::angle("Specify rotation angle:").from(base)            a.angle()
//     ask::number("Specify width:").above(0)                      a.number()
//     ask::whole_number("Enter number of segments:", 2, 32767)    a.count()
//     ask::text("Enter layer name:")                              a.text()
//     ask::words("Enter text:")                                   a.text()
//     ask::option("Erase source objects?", {"Yes", "No"})         a.chose("Yes")
//     ask::editable_objects()                                     a.objects()
//     ask::object("Select arc:").that_is({pick::unlocked, pick::a<Arc>("Pick an arc.")})
//                                                                 a.object(), a.entity()
//
// For a plain point one line is enough: `const P first = co_await ask_point("…");`.
//
// Enter is refused, too, unless the prompt says what it does:
//
//     .enter_ends()      ends the command
//     .with_default(radius)     answers with this value, which a "<{}>" in the text shows
//     .or_enter()        wakes the command: a.enter()
//
// `.else_say("Enter 0 or more.")` words the refusal. What only the command can judge it
// refuses itself, with `a.refuse("Those points are in a line.")`, and asks again.
//
// Questions that belong together are a conversation of their own, begun like a function
// and perhaps with a result. It may change what its caller holds:
//
//     if (a.chose("Width")) co_await ask_width(draft);
//     const Grip grip = co_await objects_and_base_point();
//
// g++ 12 destroys some temporaries twice inside a co_await. So a prompt gets a name
// before it is awaited, and a conversation takes plain values and references that are
// not const; anything else does not compile.
namespace quv {

/// What the user answered, together with everything that the step may use. It fits
/// what the prompt takes; asking for something else throws.
class Answer {
  public:
    Answer(Dialogue& dialogue, std::optional<P> base)
        : dialogue_(&dialogue),
          base_(base),
          input_(std::move(dialogue.input)),
          enter_(dialogue.enter) {}

    /// Enter was pressed. Where the prompt offers a value, that is the answer.
    bool enter() const { return enter_; }
    bool chose(std::string_view keyword) const { return option() == keyword; }
    /// The chosen option; empty for other answers.
    std::string_view option() const;

    P point() const { return std::get<P>(input_); }
    double number() const { return std::get<double>(input_); }
    /// How many: a number without its fraction.
    std::size_t count() const;
    /// A typed length, or how far the point is from the prompt's base.
    double length() const;
    /// In radians: typed degrees, or the direction of the point from the prompt's base.
    double angle() const;
    const std::string& text() const& { return std::get<std::string>(input_); }
    std::string text() && { return std::get<std::string>(std::move(input_)); }
    const Picks& objects() const& { return std::get<Picks>(input_); }
    Picks objects() && { return std::get<Picks>(std::move(input_)); }
    const PickedObject& object() const { return std::get<PickedObject>(input_); }
    /// What was picked. Valid until the next edit.
    const Entity& entity() const { return *document().entity(object().index); }

    // Where a prompt takes several kinds.
    bool is_point() const { return std::holds_alternative<P>(input_); }
    bool is_number() const { return std::holds_alternative<double>(input_); }

    /// The input was not taken after all. Ask the same again next.
    void refuse(std::string_view why = bad_input) const { dialogue_->refusal = why; }

    // These serve the present step, also through an earlier answer.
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

/// A plain point in one line; with a base, lengths and "@" count from there.
Talk<P> ask_point(const char* question, std::optional<P> base = {});
/// For commands that act without asking: their first statement.
Talk<Answer> at_once();

/// What a command knows when it is made. Valid until its first prompt only.
struct CommandStart {
    std::string_view name;  // canonical: tells MOVE from COPY
    const Document& document;
    const CommandMemory& memory;
};

/// The active command as the processor and the canvas see it.
class Command {
  public:
    explicit Command(Conversation conversation);

    bool done() const { return dialogue_->parts.empty(); }
    const Prompt& prompt() const { return *dialogue_->asked; }

    struct StepOutcome {
        bool done = false;
        std::string refusal;  // empty: the input was taken
    };
    /// Wakes the conversation when the input is one that its prompt takes.
    StepOutcome step(StepContext& here, CommandInput input);

    /// Worked out anew only when the cursor has moved.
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
    mutable std::optional<Preview> preview_;  // since the last answer
};

}  // namespace quv
