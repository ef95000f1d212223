/*
 * Turns the answers of the survey dialog into a JSON message and sends it to the web server in a
 * background job. `send` builds the whole request before the job starts, so the job works on its
 * own copy and doesn't touch the dialog. The job passes the server's answer through `outcome`, and
 * the callback then closes the dialog or shows the error in it. The dialog's `sending` flag keeps
 * a second request from starting while one is under way.
 */
#include "app/online/survey.h"

#include "app/app.h"
#include "app/interface/web_pages.h"
#include "app/online/update.h"
#include "base/numbers.h"
#include "base/text.h"

namespace quv::survey {
namespace {

/// Describes the program and the computer. The server expects this program to name "windows" as its
/// platform on every operating system, even on Linux.
Json describe(const Device& device) {
    // One unknown side is enough to send an empty text, rather than something like "1920x0".
    const bool has_size = device.width > 0 && device.height > 0;
    return {{"app", device.program + " for Windows"},
            {"build", build_number},
            {"mobile", false},
            {"pixelRatio", json_number(device.pixels_per_point)},
            {"platform", "windows"},
            {"screen", has_size ? message("{}x{}", saturate<std::uint32_t>(device.width),
                                          saturate<std::uint32_t>(device.height))
                                : std::string()}};
}

}  // namespace

Json payload(const Survey& survey, const Device& device) {
    Json answers = Json::object();
    // An unanswered question gets no member. If all are unanswered, `answers` is still sent, as an
    // empty object.
    if (survey.again) answers["again"] = *survey.again;
    if (survey.broken) answers["broken"] = *survey.broken;
    if (!survey.tried.empty()) answers["tried"] = survey.tried;
    return {{"action", "survey"},
            {"answers", std::move(answers)},
            {"comment", survey.comment},
            {"device", survey.send_device ? describe(device) : Json()},
            {"rating", survey.rating},
            {"sendDevice", survey.send_device},
            // The server knows this program by this name on every operating system.
            {"source", "quvcad-windows"}};
}

Outcome outcome(const Result<platform::WebAnswer>& answer) {
    if (!answer) return Failure{message("Could not reach {}: {}", web_host, answer.reason())};
    if (answer->status < 400) return Done{};
    // A refusal may carry its reason in an `error` member. The general sentence stands in when
    // that gives no text.
    const Json told = json_parse(answer->content);
    const auto error = json_as_text(json_member(&told, "error"));
    return Failure{
        std::string(error.value_or("Could not send the survey. Try again in a moment."))};
}

void send(App& app, const Device& device) {
    const auto open = app.dialogs.find<Survey>();
    if (!open || open->sending) return;
    open->error.clear();
    open->sending = true;
    platform::WebRequest request{.address = message("https://{}/api/files", web_host),
                                 .headers = {"Content-Type: application/json"},
                                 .sent = json_text(payload(*open, device)),
                                 .seconds = 15};
    app.jobs.start<Outcome>(
        {.label = "Sending the survey"},
        [request = std::move(request)] { return outcome(platform::ask_web(request)); },
        [sent = std::weak_ptr(open)](App& app, std::optional<Outcome> outcome) {
            // The user may have closed the dialog, or opened it anew.
            const auto survey = sent.lock();
            // `lock` fails once the survey is gone. The comparison catches one that is still alive
            // but no longer open, so its result can't end up in a newer survey.
            if (!survey || survey != app.dialogs.find<Survey>()) return;
            // Reset before the exits below, so that the user can send again after a failure or a
            // job without a result.
            survey->sending = false;
            if (!outcome) return;
            if (!*outcome) {
                survey->error = outcome->reason();
                return;
            }
            app.dialogs.close<Survey>();
            app.say("Thanks! Your feedback was sent.");
        });
}

}  // namespace quv::survey
