#include <atomic>

#include "base/json.h"
#include "base/tasks.h"
#include "model/edit.h"

namespace quv {

EditRun::EditRun() {
    static std::atomic<std::uint64_t> runs = 0;
    number_ = ++runs;
}

void UndoRecord::close(const Document& document) {
    after = before.same_slots_of(document.entities);
    if (settings) settings->after = document.settings;
    if (layers) layers->after = {document.layers, document.current_layer};
    if (layouts) layouts->after = document.layouts;
    if (blocks) blocks->after = document.blocks;
    bytes_before = before.bytes_beside(after);
    bytes_after = after.bytes_beside(before);
    static std::atomic<std::uint64_t> numbers = 0;
    number = ++numbers;
}

void UndoStack::push(UndoRecord record) {
    if (!redo.empty()) tasks::discard(std::exchange(redo, {}));
    undo.push_back(std::move(record));
    while (undo.size() > limit) undo.pop_front();
}

std::size_t UndoStack::bytes() const {
    std::size_t bytes = 0;
    for (const UndoRecord& record : undo) bytes += record.bytes_before;
    for (const UndoRecord& record : redo) bytes += record.bytes_after;
    return bytes;
}

void keep_within(std::span<UndoStack* const> stacks, std::size_t most) {
    std::size_t bytes = 0;
    for (const UndoStack* stack : stacks) bytes += stack->bytes();
    while (bytes > most) {
        std::deque<UndoRecord>* oldest = nullptr;
        for (UndoStack* stack : stacks) {
            auto& steps = stack->undo;
            if (steps.size() < 2) continue;
            if (!oldest || steps.front().number < oldest->front().number) oldest = &steps;
        }
        if (!oldest) break;
        bytes -= oldest->front().bytes_before;
        tasks::discard(std::move(oldest->front()));
        oldest->pop_front();
    }
    // What is redone last is the furthest from the drawing as it is.
    for (UndoStack* stack : stacks) {
        while (bytes > most && stack->redo.size() > 1) {
            bytes -= stack->redo.front().bytes_after;
            tasks::discard(std::move(stack->redo.front()));
            stack->redo.pop_front();
        }
    }
}

std::optional<UndoRecord> UndoStack::reopen(EditRun run) {
    if (undo.empty() || undo.back().run != run || !redo.empty()) return std::nullopt;
    UndoRecord record = std::move(undo.back());
    undo.pop_back();
    return record;
}

namespace {

/// The paper entities of a layout without the positions that `present` names and
/// with the contents of `wanted` at theirs.
std::vector<Entity> replace_positions(const std::vector<Entity>& entities,
                                      const SlotHistory& present, const SlotHistory& wanted) {
    std::vector<Entity> result;
    std::size_t next = 0;
    const auto take_until = [&](std::size_t length) {
        for (; next < entities.size() && result.size() < length; ++next) {
            if (!present.holds(next)) result.push_back(entities[next]);
        }
    };
    wanted.for_each([&](std::size_t position, const Entity* content) {
        take_until(position);
        if (content) result.push_back(*content);
    });
    take_until(entities.size() + result.size());
    return result;
}

template <class Table>
const Table& half_of(const BeforeAndAfter<Table>& copies, Half half) {
    return half == Half::Before ? copies.before : copies.after;
}

/// Settings that the step has not changed stay as they are: what was remembered
/// since is none of its business.
void restore_settings(Props& settings, const Props& present, const Props& wanted) {
    for (const auto& [key, value] : wanted.entries()) {
        const Json* other = present.find(key);
        if (!other || !json_value_eq(*other, value)) settings.set(key, value);
    }
    for (const auto& [key, value] : present.entries()) {
        if (!wanted.has(key)) settings.erase(key);
    }
}

void restore_layouts(Document& document, const std::vector<Layout>& layouts,
                     std::optional<std::size_t> own_layout) {
    std::vector<Layout> previous = std::exchange(document.layouts, layouts);
    // The entities of the layout in which the step was made follow its snapshots.
    if (own_layout && *own_layout < previous.size() && *own_layout < document.layouts.size()) {
        document.layouts[*own_layout].entities = std::move(previous[*own_layout].entities);
    }
}

}  // namespace

Changes restore(Document& document, const UndoRecord& record, Half half) {
    const SlotHistory& wanted = half == Half::Before ? record.before : record.after;
    const SlotHistory& present = half == Half::Before ? record.after : record.before;
    Changes changes;
    if (!record.layout) {
        wanted.restore(document.entities, present);
        // Undone objects leave nothing behind; redone ones find their slots again.
        document.entities.shrink();
        changes.slots.reserve(wanted.size());
        wanted.for_each([&](std::size_t index, const Entity*) {
            changes.slots.push_back(static_cast<EntityIndex>(index));
        });
    }
    if (record.blocks) {
        document.blocks = half_of(*record.blocks, half);
        changes.blocks = true;
    }
    if (record.settings) {
        const auto& [before, after] = *record.settings;
        const bool back = half == Half::Before;
        restore_settings(document.settings, back ? after : before, back ? before : after);
        changes.settings = true;
    }
    if (record.layers) {
        const LayerTable& table = half_of(*record.layers, half);
        document.layers = table.layers;
        document.current_layer = table.current;
        changes.layers = true;
    }
    if (record.layouts) {
        restore_layouts(document, half_of(*record.layouts, half), record.layout);
        changes.layouts = true;
    }
    if (record.layout && *record.layout < document.layouts.size()) {
        std::vector<Entity>& entities = document.layouts[*record.layout].entities;
        entities = replace_positions(entities, present, wanted);
        changes.layouts = true;
    }
    return changes;
}

}  // namespace quv
