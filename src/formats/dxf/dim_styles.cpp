#include "formats/dxf/dim_styles.h"

#include <algorithm>
#include <cmath>
#include <utility>

#include "base/json.h"
#include "base/letters.h"
#include "display/tess/tess.h"
#include "formats/dxf/dxf.h"
#include "formats/dxf/entities.h"
#include "formats/dxf/tables.h"
#include "model/editable_text.h"
#include "model/styles/style_records.h"

namespace quv::io_dxf {
namespace {

double header_number(const Sections& sections, std::string_view name, double otherwise) {
    const Group* variable = header_variable(sections, name);
    return variable ? read_number(variable->value()).value_or(otherwise) : otherwise;
}

double scale_of(double written) { return written == 0 ? 1 : written; }

bool is_digit(char sign) { return sign >= '0' && sign <= '9'; }

/// Whether a stop or a comma stands in a number, and not behind a word.
bool is_decimal_mark(std::string_view text, std::size_t at) {
    return (text[at] == '.' || text[at] == ',') && at + 1 < text.size() && is_digit(text[at + 1]);
}

/// A number at the start of a text, which loses it: "3.50", "3,5", ".5".
std::optional<double> take_number(std::string_view& text) {
    std::size_t end = 0;
    while (end < text.size() && (is_digit(text[end]) || is_decimal_mark(text, end))) ++end;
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

/// "0/-0.03": how far a number may be off.
bool is_tolerance(std::string_view text) {
    take_number(text);
    text = trim(text);
    return text.starts_with('/') && trim(text.substr(1)).starts_with('-');
}

/// Whether a number that ends before a text goes on in it: "/2", "⁵".
bool continues_number(std::string_view text) {
    if (is_tolerance(text)) return false;
    std::size_t at = 0;
    return !text.empty() && (is_digit(text.front()) || text.front() == '/' ||
                             raised_digits.find(next_character(text, at)) != raised_digits.npos);
}

/// "12.50 m" as "<> m". Nothing when more of the text depends on the length: limits, fractions,
/// feet with inches, other units in brackets.
std::optional<std::string> following_text(std::string_view shown, std::string_view measured) {
    const auto has = [&](char sign) { return shown.find(sign) != shown.npos; };
    if (has('[') || (has('\'') && has('"'))) return {};
    std::optional<std::string> following;
    for (std::size_t at = 0; at < shown.size(); ++at) {
        if (trim(shown.substr(at, 1)).empty()) continue;
        const std::string_view before = shown.substr(0, at), left = trim_end(before);
        const bool within_number =
            !left.empty() && (is_digit(left.back()) || left.back() == '/' ||
                              (left.size() == at && is_decimal_mark(shown, at - 1)));
        if (within_number) continue;
        std::string_view behind = shown.substr(at);
        if (!take_alike(behind, measured) || continues_number(trim(behind))) continue;
        if (following) return {};
        following = std::string(before) + "<>" + std::string(behind);
    }
    return following;
}

/// What a dimension changes of its style stands in its extended data as pairs of a
/// code and a value: "DSTYLE", 140, 0.5 …
const Group* own_value(const Record& record, std::int32_t wanted) {
    constexpr std::int32_t text = 1000, code = 1070;
    const Group* group = std::find_if(record.begin(), record.end(), [](const Group& next) {
        return next.code == text && trim(next.value()) == "DSTYLE";
    });
    if (group != record.end()) group += 2;  // and its bracket
    for (; record.end() - group > 1 && group->code == code; group += 2) {
        if (read_integer(group->value()) == wanted) return group + 1;
    }
    return nullptr;
}

/// What holds for one dimension: its own values, and behind them those of its style.
struct Values {
    const Record& dimension;
    Groups style;
    double length_format = 0;  // where the style has none

    std::string_view text(std::int32_t code) const {
        const Group* own = own_value(dimension, code);
        return own ? own->value() : style.value(code);
    }
    double number(std::int32_t code) const { return number_or_zero(text(code)); }
    /// So that its letters fit every scale at which a plan is shown.
    bool has_open_scale() const { return read_number(text(40)) == 0; }
    bool is_in_feet_or_fractions() const {
        if (const double format = number(277)) return format >= 3 && format <= 5;
        const double before_2000 = number(270), format = before_2000 ? before_2000 : length_format;
        return format >= 3 && format <= 7;
    }
};

/// Gives a dimension letters as high as the file shows them.
void settle_size(Dim& dim, const Values& values, const DimStyle& style, double shown) {
    if (const Group* own = own_value(values.dimension, 140)) dim.text_h = read_number(own->value());
    if (own_value(values.dimension, 40)) dim.k = scale_of(values.number(40)) / style.scale;
    const double height = dim.text_h.value_or(style.text_height) * style.scale * dim.k;
    constexpr double rounding = 1e-3;
    if (!(shown > 0) || std::abs(shown - height) <= rounding * height) return;
    if (values.has_open_scale() && height > 0) {
        dim.k *= shown / height;
    } else {
        dim.text_h = shown / (style.scale * dim.k);
    }
}

/// What the style would write where we write `number`.
std::string written(const Dim& dim, const Values& values, const DimStyle& style,
                    std::string number) {
    const double factor = scale_of(values.number(144)), step = values.number(45);
    const bool is_for_sheets = factor < 0;
    const double length = std::abs(dot(dim.b - dim.a, tess::measuring_direction(dim)));
    double told = length;
    if (!is_for_sheets || !layout_name(values.dimension).empty()) told *= std::abs(factor);
    if (step > 0) told = std::round(told / step) * step;
    if (told != length) number = tess::dimension_value_text(style, told);
    const std::string words = plain_mtext(values.text(3));
    return words.find("<>") == words.npos ? number + words : replace_all(words, "<>", number);
}

/// Keeps the text that the file shows where ours would be another one. False when it won't
/// follow the length.
bool settle_text(Dim& dim, const Values& values, const DimStyle& style, std::string shown) {
    const std::optional<SharedText> typed = std::exchange(dim.over, std::nullopt);
    std::string number = tess::dimension_graphics(dim, style).text.value_or("");
    const auto text_with = [&](const std::string& length) {
        return typed ? replace_all(*typed, "<>", length) : length;
    };
    if (shown.empty()) {
        shown = text_with(written(dim, values, style, number));
    } else if (values.is_in_feet_or_fractions()) {
        number.clear();  // ours would be in another form than its neighbours
    }
    dim.over = typed;
    if (read_alike(shown, text_with(number))) return true;
    const bool is_fixed =
        number.empty() || (typed && typed->view().find("<>") == std::string::npos);
    const auto following = is_fixed ? std::nullopt : following_text(trim(shown), number);
    dim.over = following.value_or(shown);
    return following.has_value();
}

}  // namespace

DimStyles::DimStyles(const DxfGroups& file, const Sections& sections, const Props& settings)
    : file_(file),
      unnamed_(DimStyle::resolve(settings, nullptr)),
      length_format_(header_number(sections, "$LUNITS", 2)),
      decimals_(std::min(header_number(sections, "$LUPREC", 4), 4.0)) {
    for (std::size_t i = sections.tables.first; i < sections.tables.last; ++i) {
        const Record record(file, i);
        if (record.name() == "DIMSTYLE") read_style(record, settings);
    }
    for (std::size_t i = sections.blocks.first; i < sections.blocks.last; ++i) {
        if (trim(file.groups[file.records[i]].value()) != "BLOCK") continue;
        const std::string name = Record(file, i).name(2);
        if (name.starts_with('*')) blocks_.try_emplace(name, i);
    }
    const auto has_scale = [](const auto& style) { return style.second.has_scale; };
    if (std::ranges::all_of(styles_, has_scale)) return;
    for (const RecordRange range : sections.entities) find_scales(range);
    find_scales(sections.blocks);
}

void DimStyles::read_style(const Record& record, const Props& settings) {
    const std::string name = record.name(2);
    Style& style = styles_[folded(name)];
    style.name = name;
    style.record = record;
    style.has_scale = record.number(40, 1) != 0;
    style.members = DimStyle::from_settings({}, {});
    const auto set = [&](const char* member, double value) { style.members[member] = value; };
    set("dimTxt", record.number(140, 0.18));
    set("dimArr", record.number(41, 0.18));
    set("dimGap", record.number(42, 0.0625));
    set("dimExt", record.number(44, 0.18));
    set("dimScale", scale_of(record.number(40, 1)));
    const bool other_units = record.has(277) && record.integer(277) != 2;
    set("dimPrec", other_units ? 2 : record.number(271, decimals_));
    style.resolved = DimStyle::resolve(settings, &style.members);
}

void DimStyles::find_scales(RecordRange range) {
    for (std::size_t i = range.first; i < range.last; ++i) {
        if (trim(file_.groups[file_.records[i]].value()) != "DIMENSION") continue;
        const Record record(file_, i);
        Style* style = find(record.name(3));
        const double height = style && !style->has_scale ? shown_letters(record).height : 0;
        if (!(height > 0)) continue;
        Dim dim;
        settle_size(dim, {record, style->record}, style->resolved, height);
        style->members["dimScale"] = style->resolved.scale = dim.k;
        style->has_scale = true;
    }
}

DimStyles::Style* DimStyles::find(std::string_view name) {
    const auto found = styles_.find(folded(name.empty() ? "Standard" : name));
    return found == styles_.end() ? nullptr : &found->second;
}

DimStyles::Style* DimStyles::use(std::string_view name) {
    Style* style = find(name);
    if (style) ++style->uses;
    return style;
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
    const Values values{record, named ? named->record : Groups(), length_format_};
    const Letters shown = shown_letters(record);
    settle_size(dim, values, style, shown.height);
    if (!settle_text(dim, values, style, shown.text)) ++kept_texts_;
}

DimStyles::Letters DimStyles::shown_letters(const Record& dimension) const {
    const auto block = blocks_.find(dimension.name(2));
    if (block == blocks_.end()) return {};
    std::vector<std::string> texts;
    double height = 0, of_numbers = 0;
    constexpr std::size_t most_parts = 200;  // thousands of dimensions may share what has more
    const std::size_t end = std::min(block->second + most_parts, file_.records.size());
    for (std::size_t i = block->second + 1; i < end; ++i) {
        const Record record(file_, i);
        if (record.name() == "ENDBLK" || record.name() == "BLOCK") break;
        if (record.name() != "TEXT" && record.name() != "MTEXT") continue;
        Entity text;
        if (!entity_kind(record.name())->read(record, text)) continue;
        if (auto content = geom::editable_text(text.geom)) texts.push_back(std::move(*content));
        height = std::max(height, text.as<Text>()->h);
        of_numbers = std::max(of_numbers, number_height(record));
    }
    return {join(texts, "\n"), of_numbers > 0 ? of_numbers : height};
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
