/*
 * Replays a recorded session and compares what the program prints with the recording. Input lines
 * go to a `ScriptSession`, whose callback compares its output line by line with a `Transcript`.
 * Both advance the same position `next`, so output must arrive before the following input is
 * taken.
 */
#include "session/check.h"

#include <fstream>
#include <iostream>

#include "session/sandbox.h"
#include "session/session.h"

namespace quv::session {
namespace {

namespace fs = std::filesystem;

struct Transcript {
    std::vector<std::string> lines;
    std::size_t next = 0;
    int differences = 0;

    // A bare ">" is an empty input. Any other line without "> " in front is expected output.
    static bool is_script(const std::string& line) { return line == ">" || line.starts_with("> "); }
    bool at_output() const { return next < lines.size() && !is_script(lines[next]); }

    void differ(std::string_view what, std::string_view line) {
        std::cout << "line " << next + 1 << ": " << what << ": " << line << '\n';
        ++differences;
    }
    void compare(std::string_view printed) {
        // Leaves `next` on the input line or at the end, so surplus output can't use up an input.
        if (!at_output()) return differ("not expected", printed);
        if (lines[next] != printed) {
            differ("expected", lines[next]);
            differ("     got", printed);
        }
        ++next;
    }
    void expect_no_more() {
        for (; at_output(); ++next) differ("missing", lines[next]);
    }
};

}  // namespace

int check_transcript(const fs::path& file) {
    Transcript transcript;
    std::ifstream in(file);
    if (!in) throw ScriptError{"The transcript can't be read: " + file.string()};
    for (std::string line; std::getline(in, line);) transcript.lines.push_back(line);

    const Sandbox sandbox(fs::absolute(file).replace_extension());
    ScriptSession session({}, [&](std::string_view text) {
        // `<=` keeps empty lines: "a\n" gives "a" and "", and an empty text gives one empty line.
        for (std::size_t begin = 0; begin <= text.size();) {
            const std::size_t end = std::min(text.find('\n', begin), text.size());
            transcript.compare(text.substr(begin, end - begin));
            begin = end + 1;
        }
    });
    // Output from the start of the session must match the lines before the first input.
    transcript.expect_no_more();
    while (transcript.next < transcript.lines.size() && !session.ended()) {
        // Moves past the input first, because `run` compares output from `next` on.
        const std::string line = transcript.lines[transcript.next++];
        session.run(line.size() > 2 ? line.substr(2) : "");
        transcript.expect_no_more();
    }
    if (transcript.next < transcript.lines.size()) {
        transcript.differ("the program has ended before", transcript.lines[transcript.next]);
    }
    return transcript.differences == 0 ? 0 : 1;
}

}  // namespace quv::session
