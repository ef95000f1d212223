/*
 * Scans the records of a split DXF file for things the program can't show as they are, and turns
 * them into an error or into sentences for the user. survey sends the entities and the blocks
 * through look_over, which fills one Findings per piece and merges them under a lock. Both
 * sections must pass the checks for flatness and then for array size before their findings are
 * merged and put into words. note_on_attached works apart from this and needs the Document, since
 * it names a missing attachment only if its block is among the shown ones.
 */
#include "formats/dxf/import_losses.h"

#include <algorithm>
#include <cmath>
#include <limits>
#include <map>
#include <mutex>
#include <set>

#include "base/tasks.h"
#include "base/text.h"
#include "formats/dxf/entities.h"
#include "formats/dxf/linetypes.h"
#include "model/blocks/shown_blocks.h"

namespace quv::io_dxf {
namespace {

// The largest product of columns and rows that still passes; exactly 20000 items are accepted.
constexpr std::uint64_t most_array_items = 20000;

// --- reasons to refuse a file ----------------------------------------------

/// Whether an object lies on a tilted plane, which means that its normal points neither up nor
/// down. Some programs write the normal 0, 0, 0 for objects that need none.
bool is_tilted(const Record& record) {
    const P side = record.point(210);
    const Group* z = record.find(230);
    // A missing group 230 counts as 0, so a record with no normal at all passes as flat. A value
    // that can't be read becomes NaN, which fails every comparison below, so the object counts as
    // tilted.
    const double up = z ? read_number(z->value()).value_or(std::nan("")) : 0;
    if (side == P{} && up == 0) return false;
    // The sign of the third part doesn't matter: 0, 0, -1 is upright, as mirrored objects have it.
    // A normal of 0, 0, 0.5 is not, because the length isn't normalized here.
    const bool upright =
        std::abs(side.x) <= 1e-9 && std::abs(side.y) <= 1e-9 && std::abs(std::abs(up) - 1) <= 1e-9;
    return !upright;
}

bool is_elevated(const Record& record) {
    return std::any_of(record.begin(), record.end(), [](const Group& group) {
        // In DXF, codes 30 to 37 hold Z coordinates and 38 an elevation. Code 39 is a thickness
        // and stays outside the range, so a thick but flat object passes.
        return group.code >= 30 && group.code <= 38 &&
               std::abs(number_or_zero(group.value())) > 1e-10;
    });
}

bool is_oversize_array(const Record& record) {
    if (record.name() != "INSERT") return false;
    const auto [columns, rows] = insert_counts(record);
    // Dividing avoids a product that could overflow with huge counts from the file. Rounding down
    // does no harm: with 150 rows the limit is 133 columns, so 133 (19950 items) pass and 134
    // (20100) don't. The number of rows must not be 0.
    return columns > most_array_items / rows;
}

// --- what the import leaves out --------------------------------------------

bool lacks_definition_points(const Record& record) {
    return record.name() == "DIMENSION" && !has_definition_points(record);
}

bool has_vertex_widths(const Record& record) {
    if (record.name() != "LWPOLYLINE" && record.name() != "POLYLINE") return false;
    // The width kept for the whole polyline is read once from its main record. Each width there
    // and in the separate vertex records is then compared with that one value.
    const auto is_lost = [kept = constant_width(record)](const Group& group) {
        return (group.code == 40 || group.code == 41) && number_or_zero(group.value()) != kept;
    };
    bool found = std::ranges::any_of(record, is_lost);
    record.for_each_vertex(
        [&](const Record& vertex) { found = found || std::ranges::any_of(vertex, is_lost); });
    return found;
}

bool is_face_mesh(const Record& record) {
    return record.name() == "POLYLINE" && is_polyface_mesh(record);
}

bool is_on_layout(const Record& record) { return !layout_name(record).empty(); }

/// Whether an object in a block stands on a layout. Files store the objects of all layouts but the
/// current one in blocks.
bool is_on_other_layout(const Record& record) {
    const EntityKind* kind = entity_kind(record.name());
    return kind && kind->read && is_on_layout(record);
}

// Bits, so that a note can apply to both sections: 3 is 1 | 2. A scan passes the bit of its own
// section, and add_notes tests it against the mask of the note.
enum SectionBit { in_entities = 1, in_blocks = 2, anywhere = 3 };

struct ImportNote {
    std::string_view text;
    SectionBit where;
    // Gets records of any name from the chosen sections, so a test meant for one kind of object
    // must check the name itself.
    bool (*applies)(const Record& record);
};
constexpr ImportNote import_notes[] = {
    {"DIMENSION (missing definition points, using block graphics if available)", anywhere,
     lacks_definition_points},
    {"per-vertex and tapered polyline widths (constant header widths retained)", anywhere,
     has_vertex_widths},
    {"original paper settings (sheet geometry loaded on default Letter pages)", in_entities,
     is_on_layout},
    {"objects on layouts other than the current one", in_blocks, is_on_other_layout},
    {"polyface meshes", anywhere, is_face_mesh},
    {"gradients (shown in one average color)", anywhere, is_gradient},
};

// --- one pass over the objects ---------------------------------------------

using Names = std::set<std::string, std::less<>>;

// Starts out with nothing found. Findings are joined by "or", minimum and union, so the result
// doesn't depend on the order in which pieces finish.
struct Findings {
    bool tilted = false, elevated = false;
    // The index of the first INSERT record with too many items.
    std::size_t oversize_array = std::numeric_limits<std::size_t>::max();
    Names notes, replaced_patterns;
    // Names of linetypes in the file that quvCAD lacks. The key is the built-in linetype that it
    // shows instead.
    std::map<std::uint8_t, Names> replaced_linetypes;

    void add(const Record& record, SectionBit section, const Linetypes& linetypes) {
        if (auto pattern = replaced_pattern(record)) replaced_patterns.insert(std::move(*pattern));
        if (entity_kind(record.name())) {
            add_linetype(record, linetypes);
            tilted = tilted || is_tilted(record);
            elevated = elevated || is_elevated(record);
            // Keeps just the lowest index, so the error names the same array on every run, however
            // the work was split.
            if (is_oversize_array(record))
                oversize_array = std::min(oversize_array, record.index());
        } else if (!notes.contains(record.name())) {
            notes.emplace(record.name());
        }
        add_notes(record, section);
    }

    void add_linetype(const Record& record, const Linetypes& linetypes) {
        // In DXF, an object without group 6 takes the linetype of its layer. survey passes the
        // LAYER records here too, so that linetype is still checked.
        if (!record.has(6)) return;
        const std::string name = record.name(6);
        const auto [shown, replaced] = linetypes.look_of(name);
        // Capitals make names that differ only in case count as one.
        if (replaced) replaced_linetypes[shown].insert(ascii_upper(name));
    }

    void add_notes(const Record& record, SectionBit section) {
        for (const ImportNote& note : import_notes) {
            // The lookup comes before the test, so once a note is found, its test, which may walk
            // through all vertices of a polyline, isn't run again for these findings.
            if ((note.where & section) != 0 && !notes.contains(note.text) && note.applies(record)) {
                notes.emplace(note.text);
            }
        }
    }

    void add(Findings&& other) {
        tilted = tilted || other.tilted;
        elevated = elevated || other.elevated;
        oversize_array = std::min(oversize_array, other.oversize_array);
        // merge moves the nodes without copying strings. Names that are already here stay behind
        // in `other`, which must not be used afterwards.
        notes.merge(other.notes);
        replaced_patterns.merge(other.replaced_patterns);
        for (auto& [shown, names] : other.replaced_linetypes) {
            replaced_linetypes[shown].merge(names);
        }
    }
};

Findings look_over(const DxfGroups& file, RecordRange range, SectionBit section,
                   const Linetypes& linetypes) {
    Findings all;
    std::mutex lock;
    tasks::in_pieces(range.size(), 4096, [&](std::size_t begin, std::size_t end) {
        // Each piece collects on its own and takes the lock once at its end, not for every record.
        // `file` and `linetypes` are shared by the pieces without a lock, so they must only be
        // read here.
        Findings some;
        for (std::size_t i = begin; i < end; ++i) {
            some.add(Record(file, range.first + i), section, linetypes);
        }
        const std::lock_guard guard(lock);
        all.add(std::move(some));
    });
    return all;
}

std::optional<Failure> not_flat(const Findings& findings) {
    if (findings.tilted) {
        return Failure{
            "This DXF has objects on tilted 3D planes. quvCAD is a 2D editor. Flatten a copy to "
            "the XY plane in the source CAD before importing it."};
    }
    if (findings.elevated) {
        return Failure{
            "This DXF contains nonzero Z coordinates or elevation. quvCAD is a 2D editor. Flatten "
            "a copy in the source CAD before importing it."};
    }
    return {};
}

std::optional<Failure> too_many_items(const DxfGroups& file, const Findings& findings) {
    // The initial value, the largest size_t, is beyond any record and means that no array is too
    // large. Otherwise the counts are read again from the record, since only its index was kept.
    if (findings.oversize_array >= file.records.size()) return {};
    const auto [columns, rows] = insert_counts(Record(file, findings.oversize_array));
    return Failure{message(
        "The DXF contains a {} × {} block array. Split arrays larger than {} items in the source "
        "drawing first.",
        columns, rows, most_array_items)};
}

/// Returns the notes as a list with commas. The list ends after 100 notes, since a damaged file may
/// have thousands.
std::string list_of(const Names& notes) {
    constexpr std::size_t most_kinds = 100;
    std::vector<std::string> listed(notes.begin(),
                                    std::next(notes.begin(), std::min(notes.size(), most_kinds)));
    // With 130 notes, the first 100 in sorted order are listed, followed by "30 more kinds".
    if (notes.size() > most_kinds)
        listed.push_back(message("{} more kinds", notes.size() - most_kinds));
    return join(listed, ", ");
}

// --- attached drawings -----------------------------------------------------

/// Whether a block shows an attached drawing that the file doesn't contain. Some programs copy the
/// content of the attached drawing into the block, so only empty blocks count.
bool lies_elsewhere(const DxfGroups& file, std::size_t index) {
    constexpr std::int32_t attached = 4, overlaid = 8;
    const Record header(file, index);
    // Either bit is enough: flags of 36 give 36 & 12 = 4, which counts. The caller must make sure
    // that a record follows `index`, because the next one is read to see whether the block is
    // empty.
    return header.name() == "BLOCK" && (header.integer(70) & (attached | overlaid)) != 0 &&
           Record(file, index + 1).name() == "ENDBLK";
}

/// Returns the name of an attached drawing's file, without its folders.
std::string file_of(const Record& block) {
    const std::string path = block.name(1);
    // If the path has no folder, find_last_of returns npos, and adding 1 wraps it to 0, so the
    // whole name is kept. Without a path, the name of the block has to serve.
    return path.empty() ? block.name(2) : path.substr(path.find_last_of("/\\") + 1);
}

}  // namespace

std::string note_on_attached(const DxfGroups& file, const Sections& sections,
                             const Document& drawing) {
    std::vector<std::size_t> attached;
    // Written as i + 1 < last because lies_elsewhere reads the record after i. Subtracting 1 from
    // `last` instead would wrap around if it were 0.
    for (std::size_t i = sections.blocks.first; i + 1 < sections.blocks.last; ++i) {
        if (lies_elsewhere(file, i)) attached.push_back(i);
    }
    Names missing;
    // The shown blocks are determined only if there is a candidate, so other files skip that work.
    const BlockSet shown = attached.empty() ? BlockSet() : blocks_shown_in(drawing);
    for (const std::size_t i : attached) {
        const Record block(file, i);
        if (shown.contains(block.name(2))) missing.insert(file_of(block));
    }
    std::vector<std::string> sentences;
    if (!missing.empty()) {
        sentences.push_back(message(
            "Attached drawings are missing from this file: {}. Ask the sender to bind them to it.",
            list_of(missing)));
    }
    for (std::size_t i = sections.objects.first; i < sections.objects.last; ++i) {
        if (Record(file, i).name() != "SPATIAL_FILTER") continue;
        sentences.emplace_back("Clipped references are shown in full.");
        break;
    }
    return join(sentences, " ");
}

Result<std::string> survey(const DxfGroups& file, const Sections& sections,
                           const Linetypes& linetypes) {
    Findings entities;
    for (const RecordRange range : sections.entities) {
        entities.add(look_over(file, range, in_entities, linetypes));
    }
    Findings blocks = look_over(file, sections.blocks, in_blocks, linetypes);
    // The whole file is checked for flatness before arrays are considered, so a file with both
    // problems is reported as not flat. Both loops must run before `blocks` is moved from below.
    for (const Findings* findings : {&entities, &blocks}) {
        if (auto failure = not_flat(*findings)) return *failure;
    }
    for (const Findings* findings : {&entities, &blocks}) {
        if (auto failure = too_many_items(file, *findings)) return *failure;
    }
    entities.add(std::move(blocks));
    for (std::size_t i = sections.tables.first; i < sections.tables.last; ++i) {
        const Record record(file, i);
        if (record.name() == "LAYER") entities.add_linetype(record, linetypes);
    }
    if (file.unreadable_line) {
        // Must be added before the test for empty notes below, or a file whose only loss is its
        // unreadable end would be reported as complete.
        entities.notes.insert(
            message("everything from line {} on (unreadable)", *file.unreadable_line));
    }
    std::vector<std::string> sentences;
    if (!entities.notes.empty()) {
        sentences.push_back(
            message("DXF import omitted unsupported objects: {}. Keep the original source file.",
                    list_of(entities.notes)));
    }
    if (!entities.replaced_patterns.empty()) {
        sentences.push_back(
            message("Hatch patterns shown as ANSI31: {}.", list_of(entities.replaced_patterns)));
    }
    for (const auto& [shown, names] : entities.replaced_linetypes) {
        sentences.push_back(
            message("Linetypes shown as {}: {}.", linetype::name(shown), list_of(names)));
    }
    return join(sentences, " ");
}

}  // namespace quv::io_dxf
