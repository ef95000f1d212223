/*
 * Feeds inputs straight into commands and compares their replies. A conversation is a coroutine
 * that waits at a prompt. Talking owns the state that such a conversation works on and lends it to
 * a new StepContext for each input, so the document and the memory carry over while the log starts
 * empty. One test tries single inputs on many prompts through an echoing conversation, the other
 * follows a nested conversation over several inputs.
 */
#include <gtest/gtest.h>

#include "commands/command.h"
#include "display/scene/scene.h"

namespace quv {
namespace {

/// Runs a command without the rest of the application.
struct Talking {
    Document document;
    UndoRecord record;
    Scene scene;
    CommandMemory memory;
    std::vector<LogLine> log;
    std::vector<AppAction> actions;
    Picks left_out;
    std::optional<std::uint64_t> last_linear_dimension;
    Command command;

    explicit Talking(Conversation conversation) : command(conversation) {}
    /// Gives an input to the command. Returns the refusal, or else what the command has said.
    std::string hears(CommandInput input) {
        EditContext edit(document, record);
        StepContext here{.edit = edit,
                         .scene = scene,
                         .memory = memory,
                         .log = log,
                         .actions = actions,
                         .left_out = left_out,
                         .last_linear_dimension = last_linear_dimension};
        // Without this, `log.front()` below could be a line from an earlier input.
        log.clear();
        const Command::StepOutcome outcome = command.step(here, std::move(input));
        if (!outcome.refusal.empty()) return outcome.refusal;
        return log.empty() ? std::string() : log.front().text;
    }
};

// The coroutine holds a reference, so the prompt must outlive the conversation. If an answer
// passes more than one of these tests, `hears` still returns just the first line said.
Conversation repeat(Prompt& question) {
    for (;;) {
        Answer a = co_await question;
        if (a.is_number()) a.say(std::to_string(std::lround(a.number())));
        if (a.is_point()) a.say("point");
        if (!a.option().empty()) a.say(std::string(a.option()));
        if (a.enter()) a.say("Enter");
    }
}

TEST(Prompt, TakesOnlyWhatItAsksFor) {
    const auto hear = [](Prompt question, CommandInput input) {
        return Talking(repeat(question)).hears(std::move(input));
    };
    const std::string bad(bad_input);
    EXPECT_EQ(hear(ask::point("Point"), P{}), "point");
    EXPECT_EQ(hear(ask::point("Point"), 5.0), bad);
    EXPECT_EQ(hear(ask::point("Point"), Enter{}), bad);
    EXPECT_EQ(hear(ask::point("Point", {"Undo"}), Option{"Undo"}), "Undo");
    EXPECT_EQ(hear(ask::point("Point", {"Undo"}), Option{"Close"}), bad);
    Prompt hatch = ask::point("Point", {"Scale"});
    hatch.unlisted = {"Angle"};
    EXPECT_EQ(hear(hatch, Option{"Angle"}), "Angle");
    EXPECT_EQ(hear(ask::option("Choose", {"Yes"}).else_say("Yes?"), std::string("no")), "Yes?");

    const Prompt sides = ask::number("Sides <{}>").with_default(4).within(3, 9, "From 3 to 9.");
    EXPECT_EQ(sides.text, "Sides <4>");
    // The limits are inclusive: 9 passes and 10 gets the message of the prompt. A point is the
    // wrong kind of input, so it gets the general refusal instead.
    EXPECT_EQ(hear(sides, 9.0), "9");
    EXPECT_EQ(hear(sides, 10.0), "From 3 to 9.");
    EXPECT_EQ(hear(sides, P{}), bad);
    EXPECT_EQ(hear(sides, Enter{}), "4");
    EXPECT_EQ(hear(ask::option("Sure? <{}>", {"Yes", "No"}).with_default("No"), Enter{}), "No");
    EXPECT_EQ(hear(ask::whole_number("Count", 1, 9), 1.5), bad);
    // A clicked point has to meet the same limits as a typed distance.
    EXPECT_EQ(hear(ask::distance("Radius").from({1, 1}), P{1, 1}), bad);
    EXPECT_EQ(hear(ask::distance("Radius"), 0.0), bad);
    // An angle has no such limit, so a click on its base point is accepted.
    EXPECT_EQ(hear(ask::angle("Angle").from({1, 1}), P{1, 1}), "point");
}

// The prompt is a local of the coroutine and stays alive while it waits. Because of `enter_ends`,
// Enter at this prompt also ends the caller, so `add_up` needs no way out of its loop.
Talk<double> doubled(const char* question) {
    Prompt next = ask::number(question).enter_ends();
    co_return 2 * (co_await next).number();
}

Conversation add_up(std::vector<double>& sums) {
    for (double sum = 0;;) {
        // The sum lives on between turns, without the x of the points: 1 gives 2 and the entry
        // 2.5, then 10 gives 2 + 20 = 22 and the entry 22.5.
        sum += co_await doubled("Number");
        const P point = co_await ask_point("Point");
        sums.push_back(sum + point.x);
    }
}

TEST(Conversation, GoesOnWithWhatAnotherOneFoundOut) {
    std::vector<double> sums;
    Talking talking(add_up(sums));
    for (double number : {1.0, 10.0}) {
        EXPECT_EQ(talking.command.prompt().text, "Number");
        talking.hears(number);
        EXPECT_EQ(talking.command.prompt().text, "Point");
        talking.hears(P{0.5, 0});
    }
    EXPECT_EQ(sums, (std::vector{2.5, 22.5}));
    EXPECT_FALSE(talking.command.done());
    talking.hears(Enter{});  // ends all nested conversations
    EXPECT_TRUE(talking.command.done());
}

}  // namespace
}  // namespace quv
