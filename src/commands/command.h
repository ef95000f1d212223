#pragma once

#include <coroutine>
#include <cstdint>
#include <functional>
#include <memory>
#include <optional>
#include <string>
#include <string_view>
#include <utility>
#include <variant>
#include <vector>

#include "display/scene/scene.h"
#include "formats/clipboard.h"
#include "model/edit.h"

// A command is a conversation: it asks, gets an answer, edits, asks again.
//
//     Conversation point(CommandStart) {
//         for (;;) {
//             Prompt next = ask::point("Specify a point:");
//             Answer a = co_await next;
//             if (a.enter()) co_return;
//             if (const P* p = a.point()) a.edit().add_new_entity(Point{*p});
//             else a.refuse();
//         }
//     }
//
// Build the prompt in a statement of its own and await the named variable;
// temporaries inside a co_await are destroyed twice by g++ 12, so they do not
// compile here.
namespace quv {

enum class InputKind : std::uint8_t {
    Point,
    PointOrDistance,
    Number,        // typed text is read as a length
    NumberOrText,  // the command reads its own numbers
    Selection,
    Object
};

struct HatchSettings;

/// What a command asks for.
struct Prompt {
    std::string text;
    InputKind kind = InputKind::Point;
    /// Static texts in mixed case; the capitals are the short form.
    std::vector<std::string_view> options;
    /// Where the rubber band and direct distances start.
    std::optional<P> base;
    /// The preview spans a rectangle from the base, and no line cuts through it.
    bool opposite_corner = false;
    /// Asks for free text in the "Text editor" window, beginning with this one.
    std::optional<std::string> edit_text;

    /// Shapes to draw while the cursor is at a point.
    std::function<std::vector<Geom>(P cursor)> preview;
    /// How `moving` objects follow the cursor.
    std::function<std::optional<Affine>(P cursor)> live_transform;
    SharedList<EntityIndex> moving;

    /// Enter is fed at once: the command acts without asking.
    bool at_once = false;
    /// The canvas looks up the object under the cursor.
    bool wants_hover_pick = false;
    /// Settings that the interface edits while the command waits; they live in
    /// the command.
    HatchSettings* hatch_options = nullptr;
    std::function<void(std::string_view name, bool on)> set_option;
    /// When the text depends on such settings.
    std::function<std::string()> text_now;

    std::string shown_text() const { return text_now ? text_now() : text; }
};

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

// --- what a step may ask of the application, carried out after it ----------

struct ZoomExtents {};
struct ZoomWindow {
    BBox box;
    bool margin = false;
};
struct ZoomBy {
    double factor;
};
struct RebuildScene {};
struct SetSelection {
    Picks picks;
};
struct FillWithTestObjects {
    std::uint64_t count;
};
struct OpenStyleManager {
    bool dimensions;
};
struct EditBlock {
    std::string name;
    P at;
};
struct CloseBlockEditor {
    bool save;
};
struct WriteDrawing {
    std::string name;
    std::vector<Entity> entities;
};
struct ToggleLineweights {};
struct SwitchSpace {
    std::optional<std::size_t> layout;  // absent: model space
};
struct RestoreView {
    P center;
    double scale;
};
struct SetDraftingToggle {
    enum class What : std::uint8_t { Grid, Snap, Isometric } what;
    enum class To : std::uint8_t { Off, On, Toggle } to;
};
/// The clipboard has new content for other running copies of the program.
struct PublishClipboard {};
using AppAction =
    std::variant<ZoomExtents, ZoomWindow, ZoomBy, RebuildScene, SetSelection, FillWithTestObjects,
                 OpenStyleManager, EditBlock, CloseBlockEditor, WriteDrawing, ToggleLineweights,
                 SwitchSpace, RestoreView, SetDraftingToggle, PublishClipboard>;

/// What commands remember from one run to the next; one for the program.
struct CommandMemory {
    std::optional<EntityIndex> last_linear_dimension;
    double donut_inner = 10, donut_outer = 20;
    ClipboardContent clipboard;
};

/// What a step works with. Valid during that step only.
struct StepContext {
    EditContext& edit;
    const Scene& scene;
    CommandMemory& memory;
    std::vector<std::string>& log;
    std::vector<AppAction>& actions;
    DisplayToggles toggles;
    std::uint64_t drawing = 0;  // its serial number
    bool block_editor = false;
    std::optional<std::size_t> layout;
    double pick_tolerance = 0;  // drawing units
    BBox visible;               // what the canvas shows
    BBox extents;
    KindFilter filter = 0;
    const Selection* selection = nullptr;
};

class Conversation;

/// The refusal of whatever a prompt did not ask for.
inline constexpr std::string_view bad_input = "That input does not work here.";

/// What a step leaves for the processor.
struct Reply {
    std::string refusal;                 // empty: the input was taken
    std::unique_ptr<Conversation> next;  // goes on in place of this conversation
};

/// One input together with everything that the step may use.
class Answer {
  public:
    Answer(StepContext& here, CommandInput input, Reply& reply)
        : here_(&here), input_(std::move(input)), reply_(&reply) {}

    const P* point() const { return std::get_if<P>(&input_); }
    const double* number() const { return std::get_if<double>(&input_); }
    const std::string* text() const { return std::get_if<std::string>(&input_); }
    bool enter() const { return std::holds_alternative<Enter>(input_); }
    bool chose(std::string_view keyword) const {
        const auto* option = std::get_if<Option>(&input_);
        return option && option->keyword == keyword;
    }
    const Picks* selection() const { return std::get_if<Picks>(&input_); }
    const PickedObject* object() const { return std::get_if<PickedObject>(&input_); }
    const CommandInput& input() const { return input_; }

    StepContext& here() const { return *here_; }
    EditContext& edit() const { return here_->edit; }
    const Document& document() const { return here_->edit.document(); }
    void say(std::string line) const { here_->log.push_back(std::move(line)); }
    void ask_app(AppAction action) const { here_->actions.push_back(std::move(action)); }

    /// The input was not taken. Ask the same again next.
    void refuse(std::string_view why = bad_input) const { reply_->refusal = why; }
    /// The point, or a refusal and nothing:
    ///     while (!base) { Answer a = co_await next; base = a.take_point(); }
    std::optional<P> take_point() const;
    /// A typed length above 0, or how far a picked point is from `from`; else a refusal.
    std::optional<double> take_distance(P from) const;
    /// Another conversation takes over: say this, then co_return. So an option
    /// that asks its own questions has a function of its own.
    void continue_with(Conversation next) const;

  private:
    StepContext* here_;
    CommandInput input_;
    Reply* reply_;
};

/// What a command knows when it is made. Valid until its first prompt only.
struct CommandStart {
    std::string_view name;  // canonical: tells MOVE from COPY
    const Document& document;
    const CommandMemory& memory;
};

/// The coroutine behind a command.
class Conversation {
  public:
    struct promise_type;
    using Handle = std::coroutine_handle<promise_type>;

    struct Waiting {
        promise_type& promise;
        bool await_ready() const noexcept { return false; }
        void await_suspend(Handle) const noexcept {}
        Answer await_resume() const;
    };
    struct promise_type {
        Prompt* prompt = nullptr;
        StepContext* here = nullptr;
        std::optional<CommandInput> input;
        Reply reply;

        Conversation get_return_object() { return Conversation(Handle::from_promise(*this)); }
        std::suspend_never initial_suspend() noexcept { return {}; }
        std::suspend_always final_suspend() noexcept { return {}; }
        void return_void() {}
        void unhandled_exception() { throw; }
        Waiting await_transform(Prompt& next) {
            prompt = &next;
            return {*this};
        }
        void await_transform(Prompt&&) = delete;
    };

    Conversation(Conversation&& other) noexcept : handle_(std::exchange(other.handle_, {})) {}
    Conversation& operator=(Conversation&& other) noexcept {
        std::swap(handle_, other.handle_);
        return *this;
    }
    ~Conversation() {
        if (handle_) handle_.destroy();
    }

  private:
    friend class Command;
    explicit Conversation(Handle handle) : handle_(handle) {}
    Handle handle_;
};

inline Answer Conversation::Waiting::await_resume() const {
    return Answer(*promise.here, std::move(*promise.input), promise.reply);
}

/// The active command as the processor and the canvas see it.
class Command {
  public:
    explicit Command(Conversation talk) : talk_(std::move(talk)) {}

    bool done() const { return talk_.handle_.done(); }
    const Prompt& prompt() const { return *promise().prompt; }

    struct StepOutcome {
        bool done = false;
        std::string refusal;  // empty: the input was taken
    };
    StepOutcome step(StepContext& here, CommandInput input);

    std::vector<Geom> preview(P cursor) const;
    std::optional<Affine> live_transform(P cursor) const;
    bool begins_at_once() const { return !done() && prompt().at_once; }
    bool wants_hover_pick() const { return prompt().wants_hover_pick; }
    HatchSettings* hatch_options() { return prompt().hatch_options; }
    void set_option(std::string_view name, bool on);

  private:
    Conversation::promise_type& promise() const { return talk_.handle_.promise(); }
    Conversation talk_;
};

/// Prompts in one line; add options, a base point or a preview afterwards.
namespace ask {
Prompt point(std::string text);
Prompt point_from(std::string text, P base);
Prompt opposite_corner(std::string text, P first);
Prompt distance(std::string text);
Prompt number(std::string text);
Prompt text(std::string text);
Prompt keyword(std::string text, std::vector<std::string_view> options);
Prompt objects(std::string text = "Select objects:");
Prompt object(std::string text);
/// Enter is fed at once.
Prompt nothing();
}  // namespace ask

}  // namespace quv
