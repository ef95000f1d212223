#include "formats/dxf/dim_styles.h"

#include <algorithm>
#include <cmath>

#include "base/json.h"
#include "base/letters.h"
#include "display/tess/tess.h"
#include "formats/dxf/dxf.h"
#include "formats/dxf/entities.h"
#include "model/editable_text.h"
#include "model/styles/style_records.h"

namespace quv::io_dxf {
namespace {

double scale_of(double written) { return written == 0 ? 1 : written; }

/// A number at the start of a text, which loses it: "3.50", "3,5", ".5".
std::optional<double> take_number(std::string_view& text) {
    const std::size_t end = std::min(text.find_first_not_of("0123456789.,"), text.size());
    std::string digits(text.substr(0, end));
    std::ranges::replace(digits, ',', '.');
    const auto number = read_number(digits);
    if (number) text.remove_prefix(end);
    return number;
}

/// Takes what says the same to a reader off the start of a text, however many zeros there are.
bool take_alike(std::string_view& text, std::string_view wanted) {
    for (;;) {
        wanted = trim(wanted);
        if (wanted.empty()) return true;
        text = trim(text);
        if (text.empty()) return false;
        const auto number = take_number(text), wanted_number = take_number(wanted);
        if (number.has_value() != wanted_number.has_value()) return false;
        if (number && std::abs(*number - *wanted_number) > 1e-9 * std::abs(*number)) return false;
        if (number) continue;
        if (text.front() != wanted.front()) return false;
        text.remove_prefix(1);
        wanted.remove_prefix(1);
    }
}

bool read_alike(std::string_view one, std::string_view other) {
    return take_alike(one, other) && trim(one).empty();
}

/// "12.50 m" as "<> m". Nothing when more of the text depends on the length: limits, fractions,
/// feet with inches, other units in brackets.
std::optional<std::string> following_text(std::string_view shown, std::string_view measured) {
    const auto has = [&](char sign) { return shown.find(sign) != shown.npos; };
    if (has('[') || (has('\'') && has('"'))) return {};
    const auto is_of_number = [](char sign) {
        return std::string_view("0123456789.,/").find(sign) != std::string_view::npos;
    };
    std::optional<std::string> following;
    for (std::size_t at = 0; at < shown.size(); ++at) {
        const std::string_view before = shown.substr(0, at), left = trim_end(before);
        const bool within_number = !left.empty() && is_of_number(left.back());
        if (within_number || trim(shown.substr(at, 1)).empty()) continue;
        std::string_view behind = shown.substr(at);
        if (!take_alike(behind, measured)) continue;
        const std::string_view right = trim(behind);
        if (!right.empty() && is_of_number(right.front())) continue;
        if (following) return {};
        following = std::string(before) + "<>" + std::string(behind);
    }
    return following;
}

/// What a dimension changes of its style stands in its extended data as pairs of a
/// code and a value: "DSTYLE", 140, 0.5 …
std::optional<double> own_value(const Record& record, std::int32_t wanted) {
    constexpr std::int32_t text = 1000, code = 1070;
    const Group* group = std::find_if(record.begin(), record.end(), [](const Group& next) {
        return next.code == text && trim(next.value()) == "DSTYLE";
    });
    if (group != record.end()) group += 2;  // and its bracket
    for (; record.end() - group > 1 && group->code == code; group += 2) {
        if (read_integer(group->value()) == wanted) return read_number(group[1].value());
    }
    return {};
}

}  // namespace

DimStyles::DimStyles(const DxfGroups& file, const Sections& sections, const Props& settings)
    : file_(file), unnamed_(DimStyle::resolve(settings, nullptr)) {
    for (std::size_t i = sections.tables.first; i < sections.tables.last; ++i) {
        const Record record(file, i);
        if (record.name() == "DIMSTYLE") read_style(record, settings);
    }
    for (std::size_t i = sections.blocks.first; i < sections.blocks.last; ++i) {
        if (trim(file.groups[file.records[i]].value()) != "BLOCK") continue;
        const std::string name = Record(file, i).name(2);
        if (name.starts_with('*')) blocks_.try_emplace(name, i);
    }
}

void DimStyles::read_style(const Record& record, const Props& settings) {
    const std::string name = record.name(2);
    Style& style = styles_[folded(name)];
    style.name = name;
    style.members = DimStyle::from_settings({}, {});
    const auto set = [&](const char* member, double value) { style.members[member] = value; };
    set("dimTxt", record.number(140, 0.18));
    set("dimArr", record.number(41, 0.18));
    set("dimGap", record.number(42, 0.0625));
    set("dimExt", record.number(44, 0.18));
    set("dimScale", scale_of(record.number(40, 1)));
    const bool other_units = record.has(277) && record.integer(277) != 2;
    set("dimPrec", other_units ? 2 : record.number(271, 4));
    style.resolved = DimStyle::resolve(settings, &style.members);
}

DimStyles::Style* DimStyles::use(std::string_view name) {
    const auto found = styles_.find(folded(name.empty() ? "Standard" : name));
    if (found == styles_.end()) return nullptr;
    ++found->second.uses;
    return &found->second;
}

void DimStyles::settle(const Record& record, Entity& entity) {
    if (auto* leader = std::get_if<Leader>(&entity.geom)) {
        const Style* style = use(record.name(3));
        if (style) leader->h = style->resolved.text_height * style->resolved.scale;
    } else if (auto* dim = std::get_if<Shared<Dim>>(&entity.geom)) {
        settle(record, dim->edit());
    }
}

void DimStyles::settle(const Record& record, Dim& dim) {
    const Style* named = use(record.name(3));
    if (named) dim.style = named->name;
    const DimStyle& style = named ? named->resolved : unnamed_;
    dim.text_h = own_value(record, 140);
    if (const auto scale = own_value(record, 40)) dim.k = scale_of(*scale) / style.scale;
    const std::string shown = shown_text(record);
    const auto ours = tess::dimension_graphics(dim, style).text;
    if (shown.empty() || !ours || read_alike(shown, *ours)) return;
    const auto following = dim.over ? std::nullopt : following_text(trim(shown), *ours);
    dim.over = following.value_or(shown);
    if (!following) ++kept_texts_;
}

std::string DimStyles::shown_text(const Record& dimension) const {
    const auto block = blocks_.find(dimension.name(2));
    if (block == blocks_.end()) return {};
    std::vector<std::string> texts;
    for (std::size_t i = block->second + 1; i < file_.records.size(); ++i) {
        const Record record(file_, i);
        if (record.name() == "ENDBLK" || record.name() == "BLOCK") break;
        if (record.name() != "TEXT" && record.name() != "MTEXT") continue;
        Entity text;
        if (!entity_kind(record.name())->read(record, text)) continue;
        if (auto content = geom::editable_text(text.geom)) texts.push_back(std::move(*content));
    }
    return join(texts, "\n");
}

void DimStyles::store(Document& drawing) const {
    Json records = Json::object();
    const Style* most_used = nullptr;
    for (const auto& [key, style] : styles_) {
        if (style.uses == 0) continue;
        records[style.name] = style.members;
        if (!most_used || style.uses > most_used->uses) most_used = &style;
    }
    if (!most_used) return;
    UndoRecord unneeded;
    EditContext edit(drawing, unneeded);
    edit.set_setting("dimStyles", std::move(records));
    styles::set_current_dim_style(edit, most_used->name);
}

std::string DimStyles::note() const {
    const std::size_t kept = kept_texts_;
    if (kept == 0) return {};
    return message("The text of {} dimension{} comes from the file and won't follow the length.",
                   kept, plural(kept));
}

}  // namespace quv::io_dxf
