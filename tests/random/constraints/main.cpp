#include <cstdio>
#include <cstdlib>

#include "random_user.h"

// Adds constraints to random objects and edits the objects with random commands. After each edit,
// simple measurements check that all constraints are met, and that nothing else differs from what
// the edit has done.
//
//     random_constraints [SESSIONS [SEED]]
int main(int count, char** arguments) {
    const auto number = [&](int i, std::uint64_t otherwise) {
        return i < count ? std::strtoull(arguments[i], nullptr, 10) : otherwise;
    };
    const std::uint64_t sessions = number(1, 100), first = number(2, 0);
    int failures = 0;
    for (std::uint64_t seed = first; seed < first + sessions; ++seed) {
        const std::string complaint = quv::random_constraints::RandomConstraintUser(seed).run();
        if (complaint.empty()) continue;
        ++failures;
        std::printf("RandomConstraintUser %llu: %s\n", static_cast<unsigned long long>(seed),
                    complaint.c_str());
    }
    std::printf("%d of %llu sessions went wrong.\n", failures,
                static_cast<unsigned long long>(sessions));
    return failures == 0 ? 0 : 1;
}
