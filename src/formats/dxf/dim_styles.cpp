#include "formats/dxf/dim_styles.h"

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "base/json.h"
#include "base/letters.h"
#include "display/tess/tess.h"
#include "formats/dxf/dimension_text.h"
#include "formats/dxf/dxf.h"
#include "formats/dxf/entities.h"
#include "formats/dxf/tables.h"
#include "model/editable_text.h"
#include "model/styles/style_records.h"

// Gives dimensions from a DXF file the look that they have in the program that wrote the file.
//
// The problem: the file describes the look of a dimension twice. A block has the lines and texts of
// the dimension, as the program that wrote the file has drawn them. A dimension style tells how
// that program draws dimensions, and each dimension may override values of its style. quvCAD stores
// no such blocks: it draws a dimension from its style and writes the length that it measures. The
// result should still look as in the file.
//
// The steps:
// 1. Read the styles. If the file lacks a style, or the scale or the decimals of a style, find them
//    in the blocks of dimensions.
// 2. Give each dimension the style, the sizes and the text with which it looks as in its block:
//    - Decimals: a dimension with other decimals than its style gets a copy of the style.
//    - Height: the text becomes as high as in the block.
//    - Text: if the block shows the measured length, the text follows the length, and words around
//      the number stay. Any other text stays fixed.
// 3. Store the styles that dimensions and leaders use. The most frequent style becomes the current
//    one.
//
// An example: style S has a text height of 2.5 and two decimals. Four dimensions measure 12.5:
//
//   the block shows                the dimension gets
//   "12.50", 2.5 high              style S
//   "12.50 m", 5 high              style S, the text height 5 and the text "<> m"
//   "12.5", with one decimal       style "S (1 decimal)"
//   "1250", 2.5 high               style S and the fixed text "1250"
namespace quv::io_dxf {
namespace {

double header_number(const Sections& sections, std::string_view name, double otherwise) {
    const Group* variable = header_variable(sections, name);
    return variable ? read_number(variable->value()).value_or(otherwise) : otherwise;
}

constexpr double usual_luprec = 4;

double scale_of(double written) { return written == 0 ? 1 : written; }

/// Returns the value by which a dimension overrides its style, or null if it uses the value of the
/// style. `wanted` is the group code of this value in the style. A dimension has its overrides in
/// its extended data, as pairs of a code and a value: "DSTYLE", "{", 140, 0.5 …
const Group* own_value(const Record& record, std::int32_t wanted) {
    constexpr std::int32_t text = 1000, code = 1070;
    const Group* group = std::find_if(record.begin(), record.end(), [](const Group& next) {
        return next.code == text && trim(next.value()) == "DSTYLE";
    });
    if (record.end() - group < 2) return nullptr;  // no overrides, or a damaged record
    group += 2;                                    // skips "DSTYLE" and "{"
    for (; record.end() - group > 1 && group->code == code; group += 2) {
        if (read_integer(group->value()) == wanted) return group + 1;
    }
    return nullptr;
}

/// The style values of one dimension. Each value is the dimension's own override, if it has one, or
/// else the value of its style.
struct Values {
    const Record& dimension;
    Groups style;
    double length_format = 0;  // the header's format of lengths, for styles without one

    std::string_view text(std::int32_t code) const {
        const Group* own = own_value(dimension, code);
        return own ? own->value() : style.value(code);
    }
    double number(std::int32_t code) const { return number_or_zero(text(code)); }
    /// Whether the dimension has the scale 0. The program that wrote the file then chooses the
    /// sizes each time it shows the dimension.
    bool has_open_scale() const { return read_number(text(40)) == 0; }
    bool is_in_feet_or_fractions() const {
        if (const double format = number(277)) return format >= 3 && format <= 5;
        const double before_2000 = number(270), format = before_2000 ? before_2000 : length_format;
        return format >= 3 && format <= 7;
    }
};

/// Returns the number of decimals of a dimension. This is the dimension's own number if the file
/// states one, or else the number of its style.
unsigned decimals_of(const Values& values, const DimStyle& style) {
    const Group* group = own_value(values.dimension, 271);
    const std::int32_t own = group ? read_integer(group->value()).value_or(-1) : -1;
    if (own < 0 || values.is_in_feet_or_fractions()) return style.precision;
    const unsigned decimals = static_cast<unsigned>(std::min(own, 8));
    // Some programs leave out zeros at the end of a number, but quvCAD doesn't: with four decimals,
    // it writes "12.5000". To limit these zeros, the dimension gets no more decimals than its style
    // has.
    const bool leaves_out_zeros = (read_integer(values.text(78)).value_or(0) & 8) != 0;
    return leaves_out_zeros ? std::min(decimals, style.precision) : decimals;
}

/// Makes the text of a dimension as high as in the file. `shown` is this height, or 0 if it is
/// unknown.
void fit_size(Dim& dim, const Values& values, const DimStyle& style, double shown) {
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

/// Returns the text that the program that wrote the file would show for a dimension. The style may
/// round the length, and add words. `number` is the length as quvCAD writes it.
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

/// Gives a dimension the text that the program that wrote the file shows for it. `shown` is this
/// text if the file stores it. If `shown` is empty, the text is worked out from the measured length
/// and the dimension style. Returns false if the dimension gets a fixed text, which won't change
/// with its length.
bool fit_text(Dim& dim, const Values& values, const DimStyle& style, std::string shown) {
    const std::optional<SharedText> typed = std::exchange(dim.over, std::nullopt);
    std::string number = tess::dimension_text(dim, style);
    const auto text_with = [&](const std::string& length) {
        return typed ? replace_all(*typed, "<>", length) : length;
    };
    if (shown.empty()) {
        shown = text_with(written(dim, values, style, number));
    } else if (values.is_in_feet_or_fractions()) {
        // quvCAD would write feet and fractions in another format. So the dimension gets the text
        // of the file as a fixed text. An empty `number` has this effect.
        number.clear();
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
    : file_(file), length_format_(header_number(sections, "$LUNITS", 2)) {
    for (std::size_t i = sections.blocks.first; i < sections.blocks.last; ++i) {
        if (trim(file.groups[file.records[i]].value()) != "BLOCK") continue;
        const std::string name = Record(file, i).name(2);
        if (name.starts_with('*')) blocks_.try_emplace(name, i);
    }
    const std::optional<double> shown = shown_decimals(sections);
    const double decimals =
        shown.value_or(std::min(header_number(sections, "$LUPREC", usual_luprec), 4.0));
    for (std::size_t i = sections.tables.first; i < sections.tables.last; ++i) {
        const Record record(file, i);
        if (record.name() == "DIMSTYLE") read_style(record, settings, decimals);
    }
    for_each_dimension(sections, [&](const Record& dimension) {
        if (!find(dimension.name(3))) add_missing_style(dimension, settings, shown);
    });
    const auto has_scale = [](const auto& style) { return style.second.has_scale; };
    if (!std::ranges::all_of(styles_, has_scale)) find_scales(sections);
}

template <class Visit>
void DimStyles::for_each_dimension(const Sections& sections, const Visit& visit) const {
    std::vector<RecordRange> ranges = sections.entities;
    ranges.push_back(sections.blocks);
    for (const RecordRange range : ranges) {
        for (std::size_t i = range.first; i < range.last; ++i) {
            if (trim(file_.groups[file_.records[i]].value()) == "DIMENSION")
                visit(Record(file_, i));
        }
    }
}

std::optional<double> DimStyles::shown_decimals(const Sections& sections) const {
    const Group* version = header_variable(sections, "$ACADVER");
    if (!version || trim(version->value()) > "AC1009" || length_format_ != 2) return {};
    // The largest number of decimals that dimensions show in the file, but at least 2. If all
    // lengths are round, the file shows fewer decimals than usual: "120" instead of "120.00".
    std::size_t shown = 2;
    for_each_dimension(sections, [&](const Record& dimension) {
        shown = std::max(shown, most_decimals(text_in_block(dimension).text));
    });
    return std::min(header_number(sections, "$LUPREC", usual_luprec), static_cast<double>(shown));
}

void DimStyles::read_style(const Record& record, const Props& settings, double decimals) {
    const std::string name = record.name(2);
    Style& style = styles_[folded(name)];
    style.name = name;
    style.record = record;
    style.has_scale = record.number(40, 1) != 0;
    style.members = DimStyle::from_settings({}, {});
    const auto set = [&](const char* member, double value) { style.members[member] = value; };
    set("dimTxt", record.number(140, 0.18));
    const double strokes = record.number(142);  // size of the strokes that replace arrowheads
    set("dimArr", strokes > 0 ? strokes : record.number(41, 0.18));
    set("dimGap", record.number(42, 0.0625));
    set("dimExt", record.number(44, 0.18));
    set("dimScale", scale_of(record.number(40, 1)));
    const bool other_units = record.has(277) && record.integer(277) != 2;
    set("dimPrec", other_units ? 2 : record.number(271, decimals));
    style.resolved = DimStyle::resolve(settings, &style.members);
}

void DimStyles::add_missing_style(const Record& dimension, const Props& settings,
                                  std::optional<double> decimals) {
    const std::string written = dimension.name(3), name = written.empty() ? "Standard" : written;
    Style& style = styles_[folded(name)];
    style.name = name;
    style.members = DimStyle::from_settings(settings, {});
    if (decimals) style.members["dimPrec"] = *decimals;
    style.resolved = DimStyle::resolve(settings, &style.members);
    const double height = text_in_block(dimension).height;
    if (!(height > 0)) return;
    style.members["dimScale"] = style.resolved.scale = height / style.resolved.text_height;
}

void DimStyles::find_scales(const Sections& sections) {
    for_each_dimension(sections, [&](const Record& record) {
        Style& style = *find(record.name(3));
        const double height = style.has_scale ? 0 : text_in_block(record).height;
        if (!(height > 0)) return;
        Dim dim;
        fit_size(dim, {record, style.record}, style.resolved, height);
        style.members["dimScale"] = style.resolved.scale = dim.k;
        style.has_scale = true;
    });
}

DimStyles::Style* DimStyles::find(std::string_view name) {
    const auto found = styles_.find(folded(name.empty() ? "Standard" : name));
    return found == styles_.end() ? nullptr : &found->second;
}

std::string DimStyles::name_with(unsigned decimals, const Style& style) const {
    if (decimals == style.resolved.precision) return style.name;
    const std::string name = message("{} ({} decimal{})", style.name, decimals, plural(decimals));
    const auto is_taken = [&](const std::string& other) { return styles_.contains(folded(other)); };
    return is_taken(name) ? next_free_name(name + " ", is_taken, 2) : name;
}

void DimStyles::fit_to_file(const Record& record, Entity& entity) {
    if (auto* leader = std::get_if<Leader>(&entity.geom)) {
        Style* style = find(record.name(3));
        if (!style) return;
        ++style->leaders;
        leader->h = style->resolved.text_height * style->resolved.scale;
    } else if (auto* dim = std::get_if<Shared<Dim>>(&entity.geom)) {
        fit_to_file(record, dim->edit());
    }
}

void DimStyles::fit_to_file(const Record& record, Dim& dim) {
    Style& named = *find(record.name(3));
    const Values values{record, named.record, length_format_};
    DimStyle style = named.resolved;
    style.precision = decimals_of(values, style);
    ++named.dimensions[style.precision];
    dim.style = name_with(style.precision, named);
    const BlockText shown = text_in_block(record);
    fit_size(dim, values, style, shown.height);
    if (!fit_text(dim, values, style, shown.text)) ++kept_texts_;
}

DimStyles::BlockText DimStyles::text_in_block(const Record& dimension) const {
    const auto block = blocks_.find(dimension.name(2));
    if (block == blocks_.end()) return {};
    std::vector<std::string> texts;
    double height = 0, of_numbers = 0;
    // Only the first 200 records of a block are read. Thousands of dimensions may share a large
    // block, and this function reads the block again for each of them.
    constexpr std::size_t most_block_records = 200;
    const std::size_t end = std::min(block->second + most_block_records, file_.records.size());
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

unsigned DimStyles::Style::usual_decimals() const {
    const auto most = std::ranges::max_element(dimensions);
    if (*most == 0 || dimensions[resolved.precision] > 0) return resolved.precision;
    return static_cast<unsigned>(most - dimensions.begin());
}

void DimStyles::store(Document& drawing) const {
    Json records = Json::object();
    std::size_t most_uses = 0;
    std::string most_used;
    for (const auto& [key, style] : styles_) {
        const std::size_t uses =
            std::accumulate(style.dimensions.begin(), style.dimensions.end(), style.leaders.load());
        if (uses == 0) continue;
        const unsigned usual = style.usual_decimals();
        for (unsigned decimals = 0; decimals < style.dimensions.size(); ++decimals) {
            if (style.dimensions[decimals] == 0 && decimals != usual) continue;
            Json& record = records[name_with(decimals, style)] = style.members;
            record["dimPrec"] = static_cast<double>(decimals);
        }
        if (uses > most_uses) most_uses = uses, most_used = name_with(usual, style);
    }
    if (most_uses == 0) return;
    UndoRecord unneeded;
    EditContext edit(drawing, unneeded);
    edit.set_setting("dimStyles", std::move(records));
    styles::set_current_dim_style(edit, most_used);
}

std::string DimStyles::note() const {
    const std::size_t kept = kept_texts_;
    if (kept == 0) return {};
    return message(
        "The text of {} dimension{} was taken from the file and will not update with the length.",
        kept, plural(kept));
}

}  // namespace quv::io_dxf
