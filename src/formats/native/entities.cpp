/*
 * Reads a JSON list of objects in runs, on several threads. Each run fills its own slots of the
 * vector and numbers unknown layers by itself, so the threads share nothing that they change.
 * These layer numbers are provisional until `add_new_layers` has run.
 */
#include "formats/native/entities.h"

#include <algorithm>

namespace quv::io_json {

bool read_run(std::string_view text, const RecordRun& run, std::span<Entity> entities,
              LayerNames& layers, NonObjects non_objects) {
    const bool opens_list = text[run.begin] == '[';
    // A run that starts inside the list never sees its '[', so the cursor is told that one more
    // bracket is open.
    JsonCursor json(text, run.begin, opens_list ? list_depth : list_depth + 1);
    EntityReader reader(layers);
    bool more = opens_list ? json.open('[') : json.more(']');
    for (Entity& entity : entities) {
        if (&entity != &entities.front()) more = json.more(']');
        while (non_objects == NonObjects::Skip && more && json.ahead() != '{') {
            json.skip();
            more = json.more(']');
        }
        if (!more) return false;
        reader.read(json, entity);
    }
    if (run.last && !entities.empty() && json.more(']')) return false;
    return json.ok() && json.position() == run.end;
}

void EntitiesReader::read(RawJson raw, std::vector<Entity>& entities) const {
    constexpr std::size_t run_size = 1024;
    if (!is_list(raw)) return;
    const std::vector<RecordRun> runs = find_runs(raw, 0, 0, run_size);
    // All slots must exist before the threads start, because growing the vector later would move
    // them.
    entities.resize(runs.back().first + runs.back().count);
    std::vector<LayerNames> names(runs.size(), LayerNames(layers, {}));
    tasks::for_each_index(runs.size(), [&](std::size_t i) {
        const auto slots = std::span(entities).subspan(runs[i].first, runs[i].count);
        read_run(raw, runs[i], slots, names[i], NonObjects::Skip);
    });
    // Noted in the order of the runs, so the order of new layers doesn't depend on the threads.
    for (std::size_t i = 0; i < runs.size(); ++i) new_layers.note(runs[i], std::move(names[i]));
}

void add_new_layers(NewLayers& new_layers, LayerIndex& layers, std::vector<Entity>& entities) {
    for (const NewLayers::Piece& piece : new_layers.add_to(layers)) {
        for (std::size_t i = 0; i < piece.count; ++i) piece.correct(entities[piece.first + i]);
    }
}

}  // namespace quv::io_json
