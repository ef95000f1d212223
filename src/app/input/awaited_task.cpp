#include "app/app.h"
#include "app/files/files.h"
#include "base/text.h"

// Carries out the task for which a command waits, such as asking the user for a file, and then
// answers the command.
namespace quv {

void App::run_awaited_task(const AwaitedTask& task) {
    // Whether the same command still runs. Another command may have begun meanwhile.
    const auto still_waits = [command = begun_](App& app) {
        return app.active && app.begun_ == command;
    };
    const auto answer = [still_waits](App& app, CommandInput input) {
        if (still_waits(app)) app.feed(std::move(input));
    };
    if (task.question) {
        return files::ask(
            *this, *task.question,
            [answer](App& app, const std::filesystem::path& file) { answer(app, file.string()); },
            [answer](App& app) { answer(app, Enter{}); });
    }
    jobs.start<Outcome>(
        {.label = task.label,
         .window = "Working",
         .offers_cancel = true,
         .give_up = [](App& app) { app.cancel(); }},
        [work = task.work]() -> Outcome {
            work();
            return Done{};
        },
        [answer, still_waits, label = task.label](App& app, std::optional<Outcome> done) {
            if (done && *done) return answer(app, Enter{});
            if (!still_waits(app)) return;
            app.say(Failure{done ? message("{} failed: {}", label, done->reason())
                                 : message("{} failed.", label)});
            app.cancel();
        });
}

}  // namespace quv
