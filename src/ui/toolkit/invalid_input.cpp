/*
 * Keeps a list of rejected input, at most one entry per field, that lasts from frame to frame.
 * Looking an entry up with `in` also keeps it alive: `begin_frame` drops the entries that were
 * neither noted nor looked up since its previous call.
 */
#include "ui/toolkit/invalid_input.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "ui/toolkit/windows.h"

namespace quv::ui::invalid_input {
namespace {

PerToolkit<std::vector<InvalidInput>> all;

// NaN never equals itself, so without the second test a field whose value is NaN would lose its
// input at the next lookup.
bool same(double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); }

}  // namespace

void note(InvalidInput input) {
    forget(input.field);
    input.in_dialog = in_top_modal();
    all->push_back(std::move(input));
}

void forget(ImGuiID field) {
    std::erase_if(*all, [field](const InvalidInput& each) { return each.field == field; });
}

const InvalidInput* in(ImGuiID field, double value) {
    const auto found = std::ranges::find(*all, field, &InvalidInput::field);
    if (found == all->end()) return nullptr;
    if (!same(found->value, value)) {
        all->erase(found);
        return nullptr;
    }
    found->laid_out = true;
    return &*found;
}

const InvalidInput* first_in_dialog() {
    const auto found = std::ranges::find(*all, true, &InvalidInput::in_dialog);
    return found == all->end() ? nullptr : &*found;
}

void begin_frame() {
    std::erase_if(*all, [](InvalidInput& each) { return !std::exchange(each.laid_out, false); });
}

}  // namespace quv::ui::invalid_input
