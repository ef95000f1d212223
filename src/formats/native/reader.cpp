/*
 * Turns the JSON text of a drawing into a `Document`, in two passes. `TopLevel` first locates the
 * large members, then objects and blocks are parsed on several threads and layouts one after
 * another. The threads share one `LayerIndex` but leave it unchanged: layer names it lacks are
 * noted per run or per block, and added afterwards on one thread, which also corrects the entities
 * concerned. So the layers have to be read before everything that refers to them. If a pass fails,
 * the text is parsed once more, only to word the error.
 */
#include <atomic>
#include <numeric>

#include "base/json.h"
#include "base/text.h"
#include "formats/native/entities.h"
#include "formats/native/fields.h"
#include "formats/native/native.h"
#include "model/layouts/layout.h"

namespace quv::io_json {
namespace {

/// Returns a message about the first error in a text that could not be read, with its line and
/// column. The objects were read in runs on all cores, which doesn't tell where an error is. So
/// this function goes through the whole text again.
std::string first_fault(std::string_view text) {
    const auto expect = [](JsonCursor& json, char first, std::string_view reason) {
        if (json.ahead() != first && json.ahead() != '\0') json.fail(reason);
    };
    const auto say = [](const JsonCursor& json) {
        const JsonError fault = json.fault();
        return message("{} at line {} column {}", fault.reason, fault.line, fault.column);
    };
    JsonCursor json(text);
    std::string name;
    expect(json, '{', "expected a quvCAD drawing");
    for (bool more = json.open('{'); more; more = json.more('}')) {
        if (json.key(name) != "ents") {
            json.skip();
            continue;
        }
        // The list gets a cursor of its own, with the depth `list_depth`. An error inside it is
        // known only to this cursor, so it is reported from here, and the outer cursor has to be
        // moved past the list afterwards.
        JsonCursor list(text, json.position(), list_depth);
        expect(list, '[', "expected a list of objects");
        for (bool another = list.open('['); another; another = list.more(']')) {
            expect(list, '{', "expected a map");
            list.skip();
        }
        if (!list.ok()) return say(list);
        json.jump(list.position());
    }
    json.end();
    return say(json);
}

/// The members of the JSON object that is the drawing. Objects, blocks, layers and layouts are only
/// located here and read later. All other members are parsed at once, into `rest`.
struct TopLevel {
    // Runs without objects are never stored. If "ents" occurs twice, the runs of the second list
    // follow those of the first.
    std::vector<RecordRun> runs;  // parts of the object list "ents"
    std::size_t object_count = 0;
    RawJson blocks, layers, layouts;
    JsonMap rest;

    bool read(std::string_view text);

  private:
    bool read_objects(std::string_view text, JsonCursor& json);
};

bool TopLevel::read(std::string_view text) {
    JsonCursor json(text);
    std::string unescaped;
    for (bool more = json.open('{'); more; more = json.more('}')) {
        const std::string_view key = json.key(unescaped);
        if (key == "ents") {
            if (!read_objects(text, json)) return false;
        } else if (key == "blocks") {
            // If a key is repeated, the last value wins, here as well as in `rest`.
            blocks = json.skip();
        } else if (key == "layers") {
            layers = json.skip();
        } else if (key == "layouts") {
            layouts = json.skip();
        } else {
            std::string name(key);
            rest.insert_or_assign(std::move(name), json.value());
        }
    }
    // Text after the closing brace is an error too, so the result is known only after this call.
    json.end();
    return json.ok();
}

bool TopLevel::read_objects(std::string_view text, JsonCursor& json) {
    // An "ents" of another type makes the whole drawing fail, whereas "blocks" or "layers" of a
    // wrong type are ignored.
    if (json.ahead() != '[') return false;
    // Slots are numbered from `object_count`, so a second list goes on where the first ended:
    // after 5 objects, its first object has slot 5.
    const std::vector<RecordRun> found =
        find_runs(text, json.position(), object_count, EntityStore::page_size);
    if (found.empty()) return false;
    // An empty list is one run with no objects. The cursor then steps over the brackets itself,
    // and nothing is added to `runs`.
    if (found.front().count == 0) return !json.open('[') && json.ok();
    runs.insert(runs.end(), found.begin(), found.end());
    object_count = found.back().first + found.back().count;
    json.jump(found.back().end);
    return true;
}

/// Removes an entry from the map and returns its value. Returns null if there is none.
Json take(JsonMap& rest, std::string_view key) {
    const auto found = rest.find(key);
    if (found == rest.end()) return {};
    Json value = std::move(found->second);
    rest.erase(found);
    return value;
}

void read_layers(RawJson raw, std::vector<Layer>& layers) {
    // Without a list, the layers that a new `Document` has stay as they are.
    if (is_list(raw)) {
        layers.clear();
        for_each_element(raw, [&](RawJson element) {
            // An element that is no object still becomes a layer, named "0", so each layer keeps
            // its position in the list.
            Layer& layer = layers.emplace_back();
            layer.name = "0";
            if (!is_object(element)) return;
            RecordReader file(element);
            fields(file, layer);
            // `rest` has to come after `fields`, which marks the members it reads as taken. Called
            // earlier, it would keep them all.
            layer.kept = file.rest();
        });
    }
    // There is at least one layer from here on. `read_rest` relies on it when it falls back to
    // layer 0.
    if (layers.empty()) layers.emplace_back().name = "0";
}

/// Reads the objects of the model into the drawing. Returns false if one of them is no valid JSON
/// object.
bool read_objects(std::string_view text, const std::vector<RecordRun>& runs, LayerIndex& layers,
                  Document& document) {
    // Each run has its own names and its own largest id, so threads don't write to the same
    // element. Only `sound` is shared, hence atomic.
    std::vector<LayerNames> names(runs.size(), LayerNames(layers, "0"));
    std::vector<std::uint64_t> largest_ids(runs.size());
    std::atomic<bool> sound = true;
    // The entity store is built page by page. A run, a group of records that one thread reads,
    // never belongs to two pages, because `find_runs` ends a run at the end of each page.
    const std::size_t count = runs.empty() ? 0 : runs.back().first + runs.back().count;
    document.entities = EntityStore::build(count, [&](std::size_t first, std::span<Entity> page) {
        const auto run_at = [&](std::size_t slot) {
            return std::ranges::lower_bound(runs, slot, {}, &RecordRun::first) - runs.begin();
        };
        // Finds the runs of this page by their first slots. With pages of 4 and runs that start at
        // 0, 2, 4 and 7, the page at slot 4 gets `begin` 2 and `end` 4, which are the runs at 4
        // and 7.
        const auto begin = static_cast<std::size_t>(run_at(first));
        const std::size_t end = run_at(first + page.size());
        tasks::for_each_index(end - begin, [&](std::size_t k) {
            const std::size_t i = begin + k;
            // `RecordRun::first` counts from the start of the drawing, a page from its own first
            // slot: slot 7 is element 3 of the page that begins at 4.
            const auto slots = page.subspan(runs[i].first - first, runs[i].count);
            if (!read_run(text, runs[i], slots, names[i], NonObjects::Fail)) sound = false;
            for (const Entity& entity : slots) {
                largest_ids[i] = std::max(largest_ids[i], entity.id);
            }
        });
    });
    if (!sound) return false;

    NewLayers new_layers;
    // Names are noted in the order of the runs, so the new layers don't depend on which thread
    // finished first.
    for (std::size_t i = 0; i < runs.size(); ++i) new_layers.note(runs[i], std::move(names[i]));
    for (const NewLayers::Piece& piece : new_layers.add_to(layers)) {
        std::vector<EntityIndex> indices(piece.count);
        std::iota(indices.begin(), indices.end(), static_cast<EntityIndex>(piece.first));
        document.entities.edit_all(indices,
                                   [&](EntityIndex, Entity& entity) { piece.correct(entity); });
    }
    // The maximum of an empty range is undefined, so `next_id` keeps its default if there are no
    // objects.
    if (count > 0) document.next_id = Document::number_after(std::ranges::max(largest_ids));
    return true;
}

void read_blocks(RawJson raw, LayerIndex& layers, BlockMap& blocks) {
    if (!is_object(raw)) return;
    const RecordReader by_name(raw);
    std::vector<Block> found(by_name.size());
    std::vector<NewLayers> new_layers(by_name.size());
    tasks::for_each_index(by_name.size(), [&](std::size_t i) {
        // A block whose value is no object is still added below, as an empty block with its name.
        if (!is_object(by_name.value(i))) return;
        RecordReader file(by_name.value(i));
        fields(file, found[i], EntitiesReader{layers, new_layers[i]});
        found[i].kept = file.rest();
    });
    for (std::size_t i = 0; i < by_name.size(); ++i) {
        // This changes the shared index, so it waits until all threads are done. It also has to
        // precede the move of the block in the next statement.
        add_new_layers(new_layers[i], layers, found[i].entities);
        blocks.put(by_name.key(i), Shared<Block>(std::move(found[i])));
    }
}

void read_layouts(RawJson raw, LayerIndex& layers, std::vector<Layout>& layouts) {
    for_each_element(raw, [&](RawJson element) {
        if (!is_object(element)) return;
        Layout& layout = layouts.emplace_back();
        layout.name = "Layout1";
        RecordReader file(element);
        const RawJson width = file.find("paperWidth"), height = file.find("paperHeight");
        // The values are raw JSON, so the quotes belong to the compared text. `find` doesn't mark
        // members as taken, which leaves them for `fields` to read.
        if (file.find("paper") == "\"Custom\"" && is_number(width) && is_number(height)) {
            layout.custom_size.emplace();
        }
        NewLayers new_layers;
        std::vector<Entity> entities;
        fields(file, layout, SheetReader{{layers, new_layers}, entities});
        add_new_layers(new_layers, layers, entities);
        layout.entities = EntityStore::of(std::move(entities));
        layout.kept = file.rest();
        // Both sides have to be above zero: a size of 210 by 0 is dropped.
        if (const auto& size = layout.custom_size; size && !(size->first > 0 && size->second > 0))
            layout.custom_size.reset();
    });
}

void read_rest(JsonMap rest, const LayerIndex& layers, Document& document) {
    const Json name = take(rest, "name"), settings = take(rest, "set"), id = take(rest, "nextId");
    if (name.is_string()) document.name = name.get_ref<const std::string&>();
    if (settings.is_object()) document.settings = Props(settings.get_ref<const JsonMap&>());
    // Negative numbers and fractions are ignored. The file can only raise the number: if the
    // objects led to 8, a "nextId" of 5 leaves 8, and 20 gives 20.
    if (id.is_number_unsigned())
        document.next_id = std::max(document.next_id, id.get<std::uint64_t>());
    for (const char* key : {"app", "v"}) rest.erase(key);

    // "cur" is only looked up, not taken out, so it also ends up in `kept`. A layer name that
    // isn't found selects layer 0.
    const auto current = rest.find("cur");
    if (current != rest.end()) {
        if (const auto layer = json_as_text(json_member(&current->second, "layer"))) {
            const std::uint32_t* index = layers.find(*layer);
            document.current_layer = index ? *index : 0;
        }
    }
    document.kept = rest.empty() ? Props() : Props(std::move(rest));
}

}  // namespace

Result<Document> read_drawing(std::string_view text) {
    TopLevel top;
    Document document;
    if (top.read(text)) {
        read_layers(top.layers, document.layers);
        LayerIndex layers(document.layers);
        if (read_objects(text, top.runs, layers, document)) {
            read_blocks(top.blocks, layers, document.blocks);
            read_layouts(top.layouts, layers, document.layouts);
            read_rest(std::move(top.rest), layers, document);
            // Runs last, when `next_id` already takes account of the objects and of "nextId". Each
            // sheet continues from the number that the previous one returned.
            for (Layout& sheet : document.layouts) {
                document.next_id = layout::give_missing_ids(sheet, document.next_id);
            }
            return document;
        }
    }
    return Failure{message("This is not a quvCAD file: {}", first_fault(text))};
}

void ViewportObject::write(std::string& out, const Viewport& viewport) {
    RecordParts kept;
    kept.add_kept(viewport.kept);
    write_record(out, kept, [&](RecordWriter& file) { fields(file, viewport); });
}
void ViewportObject::read(RawJson raw, Viewport& viewport) {
    // Default for a missing corner, set before the fields are read. With `x1` 150 and no `x2`, the
    // swap below gives 100 to 150.
    viewport.x2 = viewport.y2 = 100;
    RecordReader file(raw);
    fields(file, viewport);
    viewport.kept = file.rest();
    if (viewport.x1 > viewport.x2) std::swap(viewport.x1, viewport.x2);
    if (viewport.y1 > viewport.y2) std::swap(viewport.y1, viewport.y2);
    // Written as a negation so that NaN is replaced as well as zero and negative scales.
    if (!(viewport.scale > 0)) viewport.scale = 1;
}
void ViewportList::write(std::string& out, const std::vector<Viewport>& viewports) {
    write_list(out, viewports, [&](const Viewport& item) { ViewportObject::write(out, item); });
}
void ViewportList::read(RawJson raw, std::vector<Viewport>& viewports) {
    for_each_element(raw, [&](RawJson item) {
        // Items that are no objects are left out, and later viewports move up.
        if (is_object(item)) ViewportObject::read(item, viewports.emplace_back());
    });
}

}  // namespace quv::io_json
