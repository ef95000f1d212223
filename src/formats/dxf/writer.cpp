#include <algorithm>
#include <array>
#include <cmath>
#include <fstream>
#include <functional>
#include <limits>

#include "base/tasks.h"
#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/tess/around_all.h"
#include "display/tess/tess.h"
#include "formats/dxf/dxf.h"
#include "formats/dxf/export_blocks.h"
#include "formats/dxf/tables.h"
#include "formats/dxf/write.h"
#include "formats/output/marks.h"
#include "model/blocks/blocks.h"
#include "model/payload.h"
#include "model/settings.h"

// Writes a drawing as a DXF file of release 12.
namespace quv::io_dxf {
namespace {

constexpr std::size_t bytes_per_entity = 120;  // size of a LINE record with long numbers
/// Factor that converts the dashes in `LINETYPES`, which are in pixels, to the lengths in the file.
/// Other programs multiply these lengths by $LTSCALE.
constexpr double dash_unit = 0.5;

std::size_t insertion_unit_code(std::string_view unit) {
    const auto found = std::ranges::find(insertion_units, units::short_name(unit));
    return found == insertion_units.end()
               ? 0
               : static_cast<std::size_t>(found - insertion_units.begin());
}

using Take = std::function<void(std::string_view)>;

/// Writes a section of the file. `write()` writes its content.
template <class Write>
void section(GroupWriter& writer, std::string_view name, const Write& write) {
    writer.group(0, "SECTION");
    writer.group(2, name);
    write();
    writer.group(0, "ENDSEC");
}

/// Returns the box around the objects for which `counts(entity)` is true, without construction
/// lines.
template <class Counts>
BBox box_of(const Document& document, const StyleContext& styles, const Counts& counts) {
    return tess::around_all(document.entities.size(), [&](std::size_t i, const BBox& known) {
        const Entity* entity = document.entities.at(i);
        if (!entity || !counts(*entity)) return BBox{};
        Entity shown = *entity;
        shown.hidden = Entity::Shown;  // measures hidden objects, too: other programs show them
        return tess::extents(shown, styles, known);
    });
}

/// Returns the length of a millimetre of paper, in drawing units. In a drawing in metres at the
/// annotation scale 1:50 this is 0.05.
///
/// The scale 1:1 usually means that the user has chosen none. So a drawing larger than an A3 sheet
/// counts as scaled down to fit this sheet. Its size is measured without points and texts, since
/// one of them may lie far away.
double millimetre_of_paper(const Document& document, const StyleContext& styles,
                           const BBox& whole) {
    constexpr double sheet_width = 420, sheet_height = 297;
    const double unit = document.unit_factor();
    double scale = document.annotation_scale();
    if (scale == 1) {
        BBox box = box_of(document, styles, [](const Entity& entity) {
            return !entity.as<Point>() && !entity.as<Text>();
        });
        if (!box.valid()) box = whole;
        if (box.valid()) {
            scale = std::min(
                {scale, sheet_width / (box.width() * unit), sheet_height / (box.height() * unit)});
        }
    }
    return 1 / (scale * unit);
}

/// Writes the first groups of the header. No other program begins its files with these groups, so
/// they show whether quvCAD has written a file.
void begin_header(GroupWriter& writer) {
    writer.group(9, "$ACADVER");
    writer.group(1, "AC1009");
    writer.group(9, "$INSUNITS");
}

std::string beginning_of_ours() {
    GroupWriter writer;
    std::string beginning;
    section(writer, "HEADER", [&] {
        begin_header(writer);
        beginning = writer.out;
    });
    return beginning;
}

void write_point_style(const StyleContext& styles, double millimetre, GroupWriter& writer) {
    constexpr int numbers[]{0, 2, 3, 33, 65};
    const PointStyle style = styles.point_style;
    writer.group(9, "$PDMODE");
    writer.group(70, numbers[static_cast<std::size_t>(style)]);
    double size = styles.point_size * output::marker_pixel * millimetre;
    // For a cross and an X, the size in the file is the length of one arm, which is half of the
    // sign.
    if (style == PointStyle::Cross || style == PointStyle::X) size /= 2;
    writer.group(9, "$PDSIZE");
    writer.group(40, size);
}

void write_header(const WriteContext& context, GroupWriter& writer) {
    const Document& document = context.document;
    const BBox& whole = context.reach;
    begin_header(writer);
    writer.group(70, insertion_unit_code(UnitFormat::from_settings(document.settings).unit));
    if (whole.valid()) {
        writer.group(9, "$EXTMIN");
        writer.point(10, whole.min);
        writer.group(9, "$EXTMAX");
        writer.point(10, whole.max);
    }
    const double millimetre = millimetre_of_paper(document, context.styles, whole);
    const double on_paper = output::dash_unit * setting::number(document.settings, "ltScale");
    writer.group(9, "$LTSCALE");
    writer.group(40, on_paper / dash_unit * millimetre);
    write_point_style(context.styles, millimetre, writer);
}

void begin_table(GroupWriter& writer, std::string_view name, std::size_t rows) {
    writer.group(0, "TABLE");
    writer.group(2, name);
    writer.group(70, rows);
}

int layer_color_number(const Layer& layer) {
    const int index = layer.color.kind() == Color::Kind::Aci   ? layer.color.index()
                      : layer.color.kind() == Color::Kind::Rgb ? nearest_aci(layer.color)
                                                               : 7;
    return layer.on ? index : -index;
}

/// Whether the file defines a linetype with this name, in any letter case.
bool is_defined(std::string_view linetype) {
    return std::ranges::any_of(LINETYPES, [&](const Linetype& known) {
        return equal_ignoring_case(known.name, linetype);
    });
}

void write_layers(const WriteContext& context, GroupWriter& writer) {
    const std::vector<Layer>& layers = context.document.layers;
    begin_table(writer, "LAYER", layers.size());
    for (std::size_t i = 0; i < layers.size(); ++i) {
        const Layer& layer = layers[i];
        writer.group(0, "LAYER");
        writer.group(2, context.names.of_layer(i));
        writer.group(70, (layer.frozen ? 1 : 0) + (layer.locked ? 4 : 0));
        writer.group(62, layer_color_number(layer));
        writer.group(6, is_defined(layer.linetype) ? ascii_upper(layer.linetype) : "CONTINUOUS");
    }
    writer.group(0, "ENDTAB");
}

/// Writes a row of the linetype table. Dashes have positive lengths there, and gaps negative ones.
void write_linetype(const Linetype& linetype, GroupWriter& writer) {
    double total = -0.0;  // a linetype without dashes has the length -0 in the file
    for (const float dash : linetype.dashes) total += dash;
    writer.group(0, "LTYPE");
    writer.group(2, ascii_upper(linetype.name));
    writer.group(70, 0);
    writer.group(3, linetype.name);
    writer.group(72, 65);
    writer.group(73, linetype.dashes.size());
    writer.group(40, total * dash_unit);
    for (std::size_t i = 0; i < linetype.dashes.size(); ++i) {
        writer.group(49, linetype.dashes[i] * (i % 2 == 0 ? dash_unit : -dash_unit));
    }
}

void write_tables(const WriteContext& context, GroupWriter& writer) {
    write_layers(context, writer);
    begin_table(writer, "LTYPE", LINETYPES.size());
    for (const Linetype& linetype : LINETYPES) write_linetype(linetype, writer);
    writer.group(0, "ENDTAB");
}

/// Writes the objects in a list of `parts` (see `LevelPart`) on all cores, and passes the text to
/// `take` piece by piece. `entity_at(part.index)` returns the object that a part belongs to.
template <class EntityAt>
void write_parts(const WriteContext& context, const std::vector<LevelPart>& parts,
                 const EntityAt& entity_at, const Take& take) {
    constexpr std::size_t piece_size = 20000;
    const auto starts = tasks::cut_by_weight(
        parts.size(), piece_size, 2 * piece_size,
        [&](std::size_t i) { return bulk_of(entity_at(parts[i].index).geom); });
    const auto write = [&](std::size_t piece, std::string& text) {
        GroupWriter writer{std::move(text)};
        writer.out.reserve((starts[piece + 1] - starts[piece]) * bytes_per_entity);
        for (std::size_t i = starts[piece]; i < starts[piece + 1]; ++i) {
            write_entity(context, entity_at(parts[i].index), parts[i].level, writer);
        }
        text = std::move(writer.out);
    };
    tasks::write_in_order(starts.size() - 1, write, take);
}

/// Writes a block. Blocks may be as large as drawings, so `take` gets the text piece by piece.
void write_block(const WriteContext& context, std::string_view own_name, const Block& block,
                 GroupWriter& writer, const Take& take) {
    const std::string_view name = context.names.of_block(own_name);
    writer.group(0, "BLOCK");
    writer.group(8, "0");
    writer.group(2, name);
    writer.group(70, 0);
    writer.point(10, block.base);
    writer.group(3, name);
    const BlockStyles styles(block, context.styles);
    WriteContext inside{context.document, *styles, context.names, context.export_blocks, {}, true};
    if (std::ranges::any_of(block.entities, &Entity::is_construction_line)) {
        for (const Entity& entity : block.entities)
            inside.reach.add(tess::extents(entity, *styles));
        // A reference may show this block anywhere in the drawing. So construction lines in the
        // block are long enough to cross the whole drawing.
        const auto size = [](const BBox& box) { return std::max(box.width(), box.height()); };
        const double more = size(context.reach) - size(inside.reach);
        if (inside.reach.valid() && more > 0) inside.reach = inside.reach.grown(more);
    }
    std::vector<LevelPart> parts;
    for (EntityIndex i = 0; i < block.entities.size(); ++i) {
        const Entity& entity = block.entities[i];
        add_parts(inside, entity, entity.dorder, i, parts);
    }
    tasks::sort(parts.begin(), parts.end(), std::less());
    write_parts(
        inside, parts, [&](EntityIndex i) -> const Entity& { return block.entities[i]; },
        [&](std::string_view piece) {
            constexpr std::size_t enough = 1 << 20;
            writer.out += piece;
            if (writer.out.size() < enough) return;
            take(writer.out);
            writer.out.clear();
        });
    writer.group(0, "ENDBLK");
    writer.group(8, "0");
}

void write_blocks(const WriteContext& context, GroupWriter& writer, const Take& take) {
    for (const BlockMap::Entry& entry : context.document.blocks) {
        write_block(context, entry.name, *entry.block, writer, take);
        context.export_blocks.each_of(
            entry.name, [&](const ExportBlocks::ExportBlock& export_block) {
                write_block(context, export_block.name, export_block.block, writer, take);
            });
    }
    for (const std::string& name : context.names.missing_blocks()) {
        write_block(context, name, {}, writer, take);
    }
}

std::vector<LevelPart> in_draw_order(const WriteContext& context) {
    std::vector<LevelPart> parts;
    parts.reserve(context.document.entities.live_count());
    context.document.entities.for_each([&](EntityIndex index, const Entity& entity) {
        add_parts(context, entity, entity.dorder, index, parts);
    });
    tasks::sort(parts.begin(), parts.end(), std::less());
    return parts;
}

double largest_pattern_of(const Document& document, const StyleContext& styles) {
    std::vector<hatch::PatternCount> counts;
    const auto look_at = [&](const Entity& entity, const StyleContext& styles) {
        if (entity.hatch()) counts.push_back(tess::stroke_count(entity, styles));
    };
    document.entities.for_each([&](EntityIndex, const Entity& entity) { look_at(entity, styles); });
    for (const BlockMap::Entry& entry : document.blocks) {
        const BlockStyles inside(*entry.block, styles);
        for (const Entity& entity : entry.block->entities) look_at(entity, *inside);
    }
    return hatch::largest_pattern(std::move(counts));
}

}  // namespace

std::uint16_t nearest_aci(Color color) {
    const auto parts = [](Rgb24 rgb) {
        return std::array<int, 3>{int(rgb & 255), int(rgb >> 8 & 255), int(rgb >> 16 & 255)};
    };
    const auto wanted = parts(color.resolve_rgb({}));
    std::uint16_t nearest = 1;
    int least = std::numeric_limits<int>::max();
    for (std::uint16_t index = 1; index <= 255; ++index) {
        const auto candidate = parts(Color::aci_to_rgb(index));
        int distance = 0;
        for (std::size_t i = 0; i < 3; ++i) {
            distance += (wanted[i] - candidate[i]) * (wanted[i] - candidate[i]);
        }
        if (distance < least) {
            least = distance;
            nearest = index;
        }
    }
    return nearest;
}

std::string linetype_record_name(std::uint8_t index) {
    if (index == linetype::by_block) return "BYBLOCK";
    const std::size_t row = index - std::size_t{linetype::continuous};
    return ascii_upper(LINETYPES[row < LINETYPES.size() ? row : 0].name);
}

bool begins_as_ours(std::string_view text) { return text.starts_with(beginning_of_ours()); }

bool is_own_export(const std::filesystem::path& file) {
    std::string found(beginning_of_ours().size(), '\0');
    std::ifstream(file, std::ios::binary)
        .read(found.data(), static_cast<std::streamsize>(found.size()));
    return begins_as_ours(found);
}

bool simplifies_hatches(const Document& document) {
    const StyleContext styles = StyleContext::from_document(document, nullptr);
    return std::isfinite(largest_pattern_of(document, styles));
}

void write_dxf_r12(const Document& document, const std::function<void(std::string_view)>& take) {
    GroupWriter writer;
    TessCache cache;
    StyleContext styles = StyleContext::from_document(document, &cache);
    styles.largest_pattern = largest_pattern_of(document, styles);
    const WrittenNames names(document);
    const BBox whole = box_of(document, styles, [](const Entity&) { return true; });
    const ExportBlocks export_blocks(document, styles, names);
    const WriteContext context{document, styles, names, export_blocks, whole};
    section(writer, "HEADER", [&] { write_header(context, writer); });
    section(writer, "TABLES", [&] { write_tables(context, writer); });
    section(writer, "BLOCKS", [&] { write_blocks(context, writer, take); });
    section(writer, "ENTITIES", [&] {
        take(std::exchange(writer.out, {}));
        write_parts(
            context, in_draw_order(context),
            [&](EntityIndex i) -> const Entity& { return *document.entities.at(i); }, take);
    });
    writer.group(0, "EOF");
    take(writer.out);
}

std::string write_dxf_r12(const Document& document) {
    std::string text;
    text.reserve(document.entities.live_count() * bytes_per_entity);
    write_dxf_r12(document, [&](std::string_view piece) { text += piece; });
    return text;
}

}  // namespace quv::io_dxf
