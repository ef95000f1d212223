#include "ui/toolkit/unread.h"

#include <algorithm>
#include <cmath>
#include <utility>
#include <vector>

#include "base/text.h"
#include "ui/toolkit/windows.h"

namespace quv::ui::unread {
namespace {

struct Unread {
    ImGuiID field;
    std::string text;
    double value;
    bool in_dialog;
    bool laid_out = true;  // in this frame
};
PerToolkit<std::vector<Unread>> all;

bool same(double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); }

}  // namespace

void note(ImGuiID field, const std::string& text, double value) {
    forget(field);
    all->push_back({field, text, value, in_top_modal()});
}

void forget(ImGuiID field) {
    std::erase_if(*all, [field](const Unread& each) { return each.field == field; });
}

const std::string* text_in(ImGuiID field, double value) {
    const auto found = std::ranges::find(*all, field, &Unread::field);
    if (found == all->end()) return nullptr;
    if (!same(found->value, value)) {
        all->erase(found);
        return nullptr;
    }
    found->laid_out = true;
    return &found->text;
}

std::string why(std::string_view text) {
    const bool has_comma = text.find(',') != text.npos;
    return message("\"{}\" is not a number.{}", text,
                   has_comma ? " Decimals follow a point, as in 2.5." : "");
}

ImGuiID first_in_dialog() {
    const auto found = std::ranges::find(*all, true, &Unread::in_dialog);
    return found == all->end() ? 0 : found->field;
}

void begin_frame() {
    std::erase_if(*all, [](Unread& each) { return !std::exchange(each.laid_out, false); });
}

}  // namespace quv::ui::unread
