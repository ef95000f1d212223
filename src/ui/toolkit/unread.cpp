/*
 * Keeps at most one invalid input per field. `note` replaces a field's entry, `in` looks it up and
 * marks it as laid out, and `begin_frame` drops entries that were not marked since its last call.
 */
#include "ui/toolkit/unread.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "ui/toolkit/windows.h"

namespace quv::ui::unread {
namespace {

PerToolkit<std::vector<Unread>> all;

// NaN is unequal to itself. Without the second test, a field whose value is NaN would lose its
// input at the first lookup.
bool same(double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); }

}  // namespace

void note(Unread unread) {
    forget(unread.field);
    unread.in_dialog = in_top_modal();
    all->push_back(std::move(unread));
}

void forget(ImGuiID field) {
    std::erase_if(*all, [field](const Unread& each) { return each.field == field; });
}

const Unread* in(ImGuiID field, double value) {
    const auto found = std::ranges::find(*all, field, &Unread::field);
    if (found == all->end()) return nullptr;
    if (!same(found->value, value)) {
        all->erase(found);
        return nullptr;
    }
    found->laid_out = true;
    return &*found;
}

const Unread* first_in_dialog() {
    const auto found = std::ranges::find(*all, true, &Unread::in_dialog);
    return found == all->end() ? nullptr : &*found;
}

void begin_frame() {
    // Clears the mark of the entries that stay, so each has to be looked up again before the next
    // call.
    std::erase_if(*all, [](Unread& each) { return !std::exchange(each.laid_out, false); });
}

}  // namespace quv::ui::unread
