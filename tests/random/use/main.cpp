#include <cstdio>
#include <cstdlib>

#include "random_user.h"

// Uses the program at random and checks some rules after each action: Undo and Redo restore the
// drawing, the scene equals a newly built one, a saved file contains everything, and AUDIT finds no
// fault.
//
//     random_use [SESSIONS [SEED]]
int main(int count, char** arguments) {
    const auto number = [&](int i, std::uint64_t otherwise) {
        return i < count ? std::strtoull(arguments[i], nullptr, 10) : otherwise;
    };
    const std::uint64_t sessions = number(1, 100), first = number(2, 0);
    int failures = 0;
    for (std::uint64_t seed = first; seed < first + sessions; ++seed) {
        std::printf("RandomUser %llu: ", static_cast<unsigned long long>(seed));
        std::fflush(stdout);  // prints the number now, as the session may crash
        const std::string complaint = quv::random_use::RandomUser(seed).run();
        std::printf("%s\n", complaint.empty() ? "fine" : complaint.c_str());
        failures += !complaint.empty();
    }
    std::printf("%d of %llu sessions went wrong.\n", failures,
                static_cast<unsigned long long>(sessions));
    return failures == 0 ? 0 : 1;
}
