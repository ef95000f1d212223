#include <cstdlib>
#include <iostream>
#include <string>
#include <vector>

#include "formats/pdf_import/pdf_import.h"
#include "presser.h"
#include "session/sandbox.h"

// Presses random widgets in many situations. Checks that the program still works afterwards, and
// that it knows all commands that its buttons start.
//
//     random_interface [SESSIONS [SEED]]
//
// If there is only one session, prints everything that happens.
int main(int count, char** arguments) {
    const std::vector<std::string> words(arguments + 1, arguments + count);
    if (const auto status = quv::pdf_import::serve(words)) return *status;
    const auto number = [&](int i, std::uint64_t otherwise) {
        return i < count ? std::strtoull(arguments[i], nullptr, 10) : otherwise;
    };
    const std::uint64_t sessions = number(1, 10), first = number(2, 0);
    setenv("PATH", "", 1);  // hides the browser, so that none opens
    int failures = 0;
    for (std::uint64_t seed = first; seed < first + sessions; ++seed) {
        std::cout << "ScriptSession " << seed << std::endl;
        const quv::session::Sandbox sandbox;
        const std::string complaint = quv::random_interface::Presser(seed, sessions == 1).run();
        if (complaint.empty()) continue;
        ++failures;
        std::cout << complaint << std::endl;
    }
    std::cout << failures << " of " << sessions << " sessions went wrong.\n";
    return failures == 0 ? 0 : 1;
}
