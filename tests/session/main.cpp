#include <cstdio>
#include <iostream>

#include "formats/pdf_import/pdf_import.h"
#include "session/check.h"
#include "session/fast_input.h"
#include "session/session.h"

// Runs the program without a display. Either a script from standard input controls it, or a
// transcript is checked, as check.h and fast_input.h describe:
//
//     quvcad-session [ARGUMENTS OF quvcad] < SCRIPT
//     quvcad-session --check TRANSCRIPT
//     quvcad-session --fast TRANSCRIPT
int main(int count, char** values) {
    using namespace quv::session;
    std::vector<std::string> arguments(values + 1, values + count);
    if (const auto status = quv::pdf_import::serve(arguments)) return *status;
    try {
        if (arguments.size() == 2 && arguments[0] == "--check")
            return check_transcript(arguments[1]);
        if (arguments.size() == 2 && arguments[0] == "--fast")
            return check_without_pauses(arguments[1]);
        ScriptSession session(arguments,
                              [](std::string_view line) { std::cout << line << std::endl; });
        for (std::string line; !session.ended() && std::getline(std::cin, line);) session.run(line);
        return 0;
    } catch (const ScriptError& error) {
        std::cerr << error.reason << '\n';
        return 2;
    }
}
