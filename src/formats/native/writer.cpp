/*
 * Writes a drawing as one JSON object and hands the text to `take` in pieces. The members other
 * than the list of objects are gathered in `out`, where fields are joined with the properties kept
 * in the document, and the list follows in drawing order. The small writer types are rules for
 * members that are lists or maps of records. A second form of `write_drawing` collects the pieces
 * in one string.
 */
#include <functional>
#include <map>

#include "base/json.h"
#include "formats/native/entities.h"
#include "formats/native/fields.h"
#include "formats/native/native.h"
#include "formats/older_blocks.h"

namespace quv::io_json {
namespace {

struct LayersWriter {
    static void write(std::string& out, const std::vector<Layer>& layers) {
        write_list(out, layers, [&](const Layer& layer) {
            // Made anew for each layer, so that the kept properties of one layer don't get into
            // the next.
            RecordParts kept;
            kept.add_kept(layer.kept);
            write_record(out, kept, [&](RecordWriter& file) { fields(file, layer); });
        });
    }
};

struct LayoutsWriter {
    const EntitiesWriter& entities;
    void write(std::string& out, const std::vector<Layout>& layouts) const {
        write_list(out, layouts, [&](const Layout& layout) {
            RecordParts kept;
            kept.add_kept(layout.kept);
            write_record(out, kept, [&](RecordWriter& file) { fields(file, layout, entities); });
        });
    }
};

struct BlocksWriter {
    const EntitiesWriter& entities;
    void write(std::string& out, const BlockMap& blocks) const {
        // Sorted by name, so the order in the file doesn't depend on the order in the map. The
        // entries only point into `blocks`.
        std::map<std::string_view, const Block*> by_name;
        for (const BlockMap::Entry& entry : blocks) by_name.emplace(entry.name, entry.block.get());
        // Built once from all blocks, because a block can also get a wipeout through a block
        // inserted in it.
        const WipeoutSet covers(blocks);
        out += '{';
        for (const auto& [name, block] : by_name) {
            // Only before the first block does the text end with '{', since each written block
            // ends with '}'.
            if (out.back() != '{') out += ',';
            write_value(out, name);
            out += ':';
            write(out, *block, covers.draw_orders_matter_in(*block));
        }
        out += '}';
    }
    void write(std::string& out, const Block& block, bool draw_orders_matter) const {
        Props with_key = block.kept;
        // `modernize_blocks` passes over blocks with this flag. Without it, the draw orders would
        // be taken for those of an older file and replaced. Other blocks need no flag, as it
        // passes over them anyway.
        if (draw_orders_matter) with_key.set_flag(goes_by_draw_orders, true);
        RecordParts kept;
        kept.add_kept(with_key);
        write_record(out, kept, [&](RecordWriter& file) { fields(file, block, entities); });
    }
};

/// Returns the properties that new objects get: layer, colour, linetype and lineweight. A property
/// that the drawing doesn't state is "ByLayer".
Json current_properties(const Document& document) {
    const Json* kept = document.kept.find("cur");
    Json current = kept && kept->is_object() ? *kept : Json::object();
    // An index out of range falls back to the first layer: 7 with three layers gives layer 0.
    const std::size_t layer =
        document.current_layer < document.layers.size() ? document.current_layer : 0;
    current["layer"] = document.layers.empty() ? "0" : document.layers[layer].name;
    // `emplace` adds only the keys that are missing, so stated values stay.
    for (const char* key : {"color", "lt", "lw"}) current.emplace(key, "ByLayer");
    return current;
}

/// Returns the indices of the objects in the order in which they are drawn. Returns an empty list
/// if no object has a draw order of its own. The objects are stored in the right order then.
std::vector<EntityIndex> draw_order(const EntityStore& entities) {
    std::vector<EntityIndex> order;
    if (!entities.any([](const Entity& entity) { return entity.dorder != 0; })) return order;
    entities.for_each([&](EntityIndex i, const Entity&) { order.push_back(i); });
    // Equal draw orders are decided by index, so the result doesn't depend on whether the sort is
    // stable. The orders 0, 2, 0, -1 give the indices 3, 0, 2, 1.
    tasks::sort(order.begin(), order.end(), [&](EntityIndex a, EntityIndex b) {
        const std::int32_t first = entities.at(a)->dorder, second = entities.at(b)->dorder;
        return first != second ? first < second : a < b;
    });
    return order;
}

}  // namespace

void write_drawing(const Document& document, const std::function<void(std::string_view)>& take) {
    const LayerTexts layers(document.layers);
    const EntitiesWriter entities{layers, take};

    Props kept = document.kept;
    // "ents" and "cur" are written below and would otherwise appear twice. `current_properties`
    // reads "cur" from the document itself, so nothing is lost by removing it from this copy.
    for (const char* key : {"_quvNativeRecoveryPath", "ents", "cur"}) {
        if (kept.has(key)) kept.erase(key);
    }
    if (!kept.has("space")) kept.set_text("space", "model");
    RecordParts parts;
    parts.add_kept(kept);

    std::string out;
    write_record(out, parts, [&](RecordWriter& file) {
        // For a bare literal, `write_value` would pick the overload for bool and write true.
        file("app", std::string_view("quvCAD"));
        file("blocks", document.blocks, BlocksWriter{entities});
        file("cur", current_properties(document));
        file("layers", document.layers, LayersWriter{});
        file("layouts", document.layouts, LayoutsWriter{entities});
        file("name", document.name);
        file("nextId", document.next_id);
        file("set", Json(document.settings.entries()));
        file("v", std::uint64_t{1});
    });
    // The object list comes last, because readers first need the layers and the other members. So
    // the closing bracket of the record is removed here and written again at the end.
    out.pop_back();
    out += ",\"ents\":";
    take(out);
    const std::vector<EntityIndex> order = draw_order(document.entities);
    if (order.empty()) {
        write_entities(
            document.entities.size(), [&](std::size_t i) { return document.entities.at(i); },
            layers, take);
    } else {
        write_entities(
            order.size(), [&](std::size_t i) { return document.entities.at(order[i]); }, layers,
            take);
    }
    take("}");
}

std::string write_drawing(const Document& document) {
    constexpr std::size_t usual_length = 160;
    std::string text;
    // A guess of 160 bytes for each object, which saves most of the copying while the text grows.
    // Longer texts still fit.
    text.reserve(document.entities.live_count() * usual_length);
    write_drawing(document, [&](std::string_view piece) { text += piece; });
    return text;
}

}  // namespace quv::io_json
