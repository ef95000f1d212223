#include "session/fast_input.h"

#include <algorithm>
#include <cmath>
#include <fstream>
#include <functional>
#include <iostream>

#include "base/text.h"
#include "formats/native/entity.h"
#include "session/sandbox.h"
#include "session/session.h"

namespace quv::session {
namespace {

namespace fs = std::filesystem;
using platform::Event;

struct Step {
    std::size_t line = 0;  // line number in the transcript
    std::string script;
    std::vector<Event> events;  // the events that the program received in this step
    // Whether the step can be repeated without a pause. This is so if the program received only
    // events in this step. Answers to a file dialog, for example, are no events.
    bool has_only_events = false;
    std::vector<std::string> outcome;
};

bool only_looks(std::string_view line) {
    constexpr std::string_view looks[]{"!ui", "!ui ribbon", "!ents", "!title", "!clipboard"};
    return line.starts_with("!#") || std::ranges::find(looks, line) != std::end(looks);
}

std::vector<Step> steps_of(const fs::path& transcript) {
    std::ifstream in(transcript);
    if (!in) throw ScriptError{"The transcript can't be read: " + transcript.string()};
    std::vector<Step> steps;
    std::size_t number = 0;
    for (std::string line; std::getline(in, line);) {
        ++number;
        if (line != ">" && !line.starts_with("> ")) continue;
        line.erase(0, 2);
        if (!only_looks(line)) steps.push_back({.line = number, .script = line});
    }
    return steps;
}

/// Returns what the user sees after some steps: the number of selected objects, all entities and
/// layers, and the messages. The lines are sorted and without repetitions, because background jobs
/// give their messages at any time, and sometimes a single message for two requests.
std::vector<std::string> outcome_of(App& app) {
    const Document& doc = app.space().doc;
    const io_json::LayerTexts layers(doc.layers);
    io_json::EntityWriter writer(layers);
    std::vector<std::string> lines{message("{} selected", app.space().selection.size())};
    doc.entities.for_each(
        [&](EntityIndex, const Entity& entity) { writer.write(entity, lines.emplace_back()); });
    for (const Layer& layer : doc.layers) lines.push_back(layer.name);
    for (const LogLine& line : app.log) lines.push_back(line.text);
    std::ranges::sort(lines);
    const auto repeated = std::ranges::unique(lines);
    lines.erase(repeated.begin(), repeated.end());
    return lines;
}

std::vector<platform::PointerMove> places_of_clicks(const std::vector<Event>& events) {
    std::vector<platform::PointerMove> places;
    platform::PointerMove at;
    for (const Event& event : events) {
        if (const auto* move = std::get_if<platform::PointerMove>(&event)) at = *move;
        if (std::holds_alternative<platform::PointerButton>(event)) places.push_back(at);
    }
    return places;
}

/// Whether the clicks of two successive steps would become a double click if there were no pause
/// between the steps.
bool make_a_double_click(const Step& first, const Step& second) {
    constexpr float near = 7;
    const auto before = places_of_clicks(first.events), then = places_of_clicks(second.events);
    return !before.empty() && !then.empty() &&
           std::hypot(before.back().x - then.front().x, before.back().y - then.front().y) < near;
}

/// One run of the program that carries out the steps of a transcript.
class Run {
  public:
    Run(const fs::path& transcript, std::vector<Step>& steps)
        : sandbox_(fs::path(transcript).replace_extension()), steps_(steps) {}

    /// Carries out the steps with a pause after each. Stores the events and the outcome of each
    /// step, as the expected outcome for `run_without_pauses`.
    void learn() {
        session_.take_events();
        for (Step& step : steps_) {
            if (session_.ended()) break;
            session_.run(step.script);
            step.has_only_events = session_.got_only_events();
            step.events = session_.take_events();
            step.outcome = outcome();
        }
    }
    /// Carries out the steps without pauses, except after the steps that `rests_after` names.
    /// Returns whether the outcome at each pause is the same as in `learn`.
    bool run_without_pauses(const std::function<bool(std::size_t)>& rests_after) {
        std::vector<Event> events;
        std::size_t first = 0;
        for (std::size_t i = 0; i < steps_.size() && !session_.ended(); ++i) {
            const Step& step = steps_[i];
            events.insert(events.end(), step.events.begin(), step.events.end());
            if (!rests_after(i)) continue;
            first == i ? session_.run(step.script) : session_.repeat_events(events);
            if (!is_same(outcome(), step.outcome)) {
                std::cout << "after lines " << steps_[first].line << " to " << step.line
                          << " at once\n";
                return false;
            }
            events.clear();
            first = i + 1;
        }
        return true;
    }

  private:
    std::vector<std::string> outcome() {
        return session_.ended() ? std::vector<std::string>() : outcome_of(session_.app());
    }
    static bool is_same(const std::vector<std::string>& now,
                        const std::vector<std::string>& expected) {
        const auto [got, other] = std::ranges::mismatch(now, expected);
        if (got == now.end() && other == expected.end()) return true;
        std::cout << "expected: " << (other == expected.end() ? "no more" : *other)
                  << "\n     got: " << (got == now.end() ? "no more" : *got) << '\n';
        return false;
    }

    Sandbox sandbox_;
    std::vector<Step>& steps_;
    ScriptSession session_{{}, [](std::string_view) {}};
};

}  // namespace

int check_without_pauses(const fs::path& file) {
    const fs::path transcript = fs::absolute(file);
    std::vector<Step> steps = steps_of(transcript);
    Run(transcript, steps).learn();
    constexpr std::size_t most = 5;
    const auto run_without_pauses = [&](std::size_t rest) {
        return Run(transcript, steps).run_without_pauses([&](std::size_t i) {
            return i % most == rest || i + 1 == steps.size() || !steps[i].has_only_events ||
                   !steps[i + 1].has_only_events || make_a_double_click(steps[i], steps[i + 1]);
        });
    };
    return run_without_pauses(0) && run_without_pauses(2) ? 0 : 1;
}

}  // namespace quv::session
