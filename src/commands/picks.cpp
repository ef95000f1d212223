#include "commands/picks.h"

#include "base/text.h"

namespace quv::commands {

bool take_picks(const Answer& a, Picks& picks) {
    if (!a.selection()) {
        a.refuse();
        return true;
    }
    picks = a.document().unlocked_only(*a.selection());
    return !picks.empty();
}

std::string count_message(std::size_t count, std::string_view done) {
    return message("{} object{} {}.", count, plural(count), done);
}

}  // namespace quv::commands
