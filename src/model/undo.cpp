#include <algorithm>
#include <atomic>

#include "base/json.h"
#include "base/tasks.h"
#include "model/edit.h"
#include "model/layers/layer_names.h"
#include "model/layouts/layout.h"
#include "model/step_memory.h"
#include "platform/memory.h"

namespace quv {

EditRun::EditRun() {
    static std::atomic<std::uint64_t> runs = 0;
    number_ = ++runs;
}

namespace {

/// Returns how many bytes the objects of `layouts` take, without the memory that they share with
/// `others`. Both lists have the same layouts, but from different moments.
std::size_t unshared_bytes(const std::vector<Layout>& layouts, const std::vector<Layout>& others) {
    std::size_t pages = 0;
    for (const Layout& layout : layouts) {
        const auto place = layout::find(others, layout.number);
        const EntityStore* other = place ? &others[*place].entities : nullptr;
        for (std::size_t i = 0; i < layout.entities.page_count(); ++i) {
            const bool shared =
                other && i < other->page_count() && other->page(i).same(layout.entities.page(i));
            pages += !shared && !layout.entities.page(i).same(EntityStore::empty_page());
        }
    }
    return pages * sizeof(EntityStore::Page);
}

/// Destroys an undo step in the background. If the step is large, returns its memory to the
/// operating system.
void let_go(UndoRecord step) {
    constexpr std::size_t large = 32 << 20;
    const bool is_large = std::max(step.bytes_before, step.bytes_after) > large;
    tasks::discard(std::move(step), [is_large] {
        if (is_large) platform::return_memory();
    });
}

}  // namespace

void UndoRecord::close(const Document& document) {
    after = before.with_content_of(document.entities);
    if (settings) settings->after = document.settings;
    if (layers) layers->after = {document.layers, document.current_layer};
    if (layouts) layouts->after = document.layouts;
    if (blocks) blocks->after = document.blocks;
    weigh();
    static std::atomic<std::uint64_t> numbers = 0;
    first_number = number = ++numbers;
}

void UndoRecord::join(const UndoRecord& later) {
    const auto go_on = [](auto& table, const auto& theirs) {
        if (table && theirs) {
            table->after = theirs->after;
        } else if (theirs) {
            table = theirs;
        }
    };
    go_on(settings, later.settings);
    go_on(layers, later.layers);
    go_on(layouts, later.layouts);
    go_on(blocks, later.blocks);
    before.add(later.before, SlotHistory::Take::Missing);
    after.add(later.after, SlotHistory::Take::All);
    growth *= later.growth;
    number = later.number;
    if (label != later.label) label = "pasted commands";
}

void UndoRecord::weigh() {
    bytes_before = before.unshared_bytes(after);
    bytes_after = after.unshared_bytes(before);
    if (layouts) {
        bytes_before += unshared_bytes(layouts->before, layouts->after);
        bytes_after += unshared_bytes(layouts->after, layouts->before);
    }
}

namespace {

void let_go_of_all(std::deque<UndoRecord>& steps) {
    for (UndoRecord& step : std::exchange(steps, {})) let_go(std::move(step));
}

}  // namespace

void UndoStack::push(UndoRecord record) {
    // If a new series of edits (`EditRun`) begins, keeps the old redo list in `before_run`. `drop`
    // restores the list if the series changes nothing.
    if (!record.run || before_run.run != record.run || !redo.empty()) {
        let_go_of_all(before_run.redo);
        before_run.run = record.run;
        if (record.run) std::swap(before_run.redo, redo);
    }
    let_go_of_all(redo);
    const bool goes_on = record.run && !undo.empty() && undo.back().run == record.run;
    undo.push_back(std::move(record));
    while (undo.size() > limit && !goes_on) {
        let_go(std::move(undo.front()));
        undo.pop_front();
    }
}

void UndoStack::drop(const UndoRecord& empty) {
    const bool is_over =
        empty.run && before_run.run == empty.run && (undo.empty() || undo.back().run != empty.run);
    if (is_over && redo.empty()) std::swap(before_run.redo, redo);
}

std::size_t UndoStack::bytes() const {
    std::size_t bytes = 0;
    for (const UndoRecord& record : undo) bytes += record.bytes_before;
    for (const UndoRecord& record : redo) bytes += record.bytes_after;
    for (const UndoRecord& record : before_run.redo) bytes += record.bytes_after;
    return bytes;
}

namespace {

std::size_t bytes_of(std::span<UndoStack* const> stacks) {
    std::size_t bytes = 0;
    for (const UndoStack* stack : stacks) bytes += stack->bytes();
    return bytes;
}

/// Removes the oldest undo steps until the remaining steps take no more than `most` bytes, and
/// returns the removed ones. Each drawing keeps its newest step, and the step that REDO would
/// repeat next.
std::vector<UndoRecord> take_oldest(std::span<UndoStack* const> stacks, std::size_t most) {
    std::vector<UndoRecord> taken;
    std::size_t bytes = bytes_of(stacks);
    const auto take = [&](std::deque<UndoRecord>& steps, std::size_t UndoRecord::*size) {
        bytes -= steps.front().*size;
        taken.push_back(std::move(steps.front()));
        steps.pop_front();
    };
    for (UndoStack* stack : stacks) {
        while (bytes > most && !stack->before_run.redo.empty())
            take(stack->before_run.redo, &UndoRecord::bytes_after);
    }
    while (bytes > most) {
        std::deque<UndoRecord>* oldest = nullptr;
        for (UndoStack* stack : stacks) {
            auto& steps = stack->undo;
            if (steps.size() < 2) continue;
            if (!oldest || steps.front().number < oldest->front().number) oldest = &steps;
        }
        if (!oldest) break;
        take(*oldest, &UndoRecord::bytes_before);
    }
    // Removes steps from the redo lists, beginning with the one that REDO would repeat last.
    for (UndoStack* stack : stacks) {
        while (bytes > most && stack->redo.size() > 1) take(stack->redo, &UndoRecord::bytes_after);
    }
    return taken;
}

}  // namespace

void keep_within(std::span<UndoStack* const> stacks, std::size_t bytes) {
    for (UndoRecord& step : take_oldest(stacks, bytes)) let_go(std::move(step));
}

RoomMade make_room(std::span<UndoStack* const> stacks, std::size_t bytes) {
    const std::size_t all = bytes_of(stacks);
    std::size_t staying = 0;
    for (const UndoStack* stack : stacks) {
        if (!stack->undo.empty()) staying += stack->undo.back().bytes_before;
        if (!stack->redo.empty()) staying += stack->redo.back().bytes_after;
    }
    if (all < staying + bytes) return {};
    const std::size_t steps = take_oldest(stacks, all - bytes).size();
    platform::return_memory();
    return {all - bytes_of(stacks), steps};
}

std::optional<UndoRecord> UndoStack::reopen(EditRun run, std::optional<LayoutNumber> sheet) {
    if (undo.empty() || !redo.empty()) return std::nullopt;
    if (undo.back().run != run || undo.back().sheet != sheet) return std::nullopt;
    UndoRecord record = std::move(undo.back());
    undo.pop_back();
    return record;
}

void UndoStack::join(EditRun run) {
    std::vector<UndoRecord> steps;
    for (; !undo.empty() && undo.back().run == run; undo.pop_back())
        steps.push_back(std::move(undo.back()));
    const std::size_t first = undo.size();
    for (; !steps.empty(); steps.pop_back()) {
        UndoRecord& next = steps.back();
        if (undo.size() > first && undo.back().sheet == next.sheet) {
            undo.back().join(next);
        } else {
            undo.push_back(std::move(next));
        }
    }
    for (std::size_t i = first; i < undo.size(); ++i) undo[i].weigh();
}

namespace {

template <class Table>
const Table& half_of(const BeforeAndAfter<Table>& copies, Half half) {
    return half == Half::Before ? copies.before : copies.after;
}

/// Restores the settings that an undo step has changed. All other settings keep their present
/// values, which may be newer than the step.
void restore_settings(Props& settings, const Props& present, const Props& wanted) {
    for (const auto& [key, value] : wanted.entries()) {
        const Json* other = present.find(key);
        if (!other || !json_value_eq(*other, value)) settings.set(key, value);
    }
    for (const auto& [key, value] : present.entries()) {
        if (!wanted.has(key)) settings.erase(key);
    }
}

/// Restores the layers from an undo step. Choosing another current layer is no undo step. So a
/// layer that the user has chosen after the step stays the current one, if it still exists and
/// isn't frozen.
void restore_layers(Document& document, const LayerTable& present, const LayerTable& wanted) {
    const std::uint32_t chosen = document.current_layer;
    const std::vector<Layer> layers = std::exchange(document.layers, wanted.layers);
    document.current_layer = wanted.current;
    if (chosen == present.current) return;
    const auto place = layer_names::find_again(layers, chosen, wanted.layers);
    if (place && !wanted.layers[*place].frozen) document.current_layer = *place;
}

/// Keeps the views of the viewports when UNDO or REDO restores a layout. Zooming and panning in a
/// viewport are no undo steps, so they stay.
///
/// `wanted` is the layout to restore. `now` is the layout just before UNDO or REDO. `present` is
/// the same layout as the undo step has stored it. If a viewport has different views in `now` and
/// `present`, the user has zoomed or panned since the step, and `wanted` gets the view of `now`.
void keep_views(Layout& wanted, const Layout& present, const Layout& now, double growth) {
    const std::size_t common =
        std::min({wanted.viewports.size(), present.viewports.size(), now.viewports.size()});
    for (std::size_t i = 0; i < common; ++i) {
        const layout::ViewportView last = layout::view_of(now.viewports[i]);
        if (last != layout::view_of(present.viewports[i]) &&
            layout::keeps_view(present.viewports[i], wanted.viewports[i], growth)) {
            layout::set_view(wanted.viewports[i], layout::scaled_with_model(last, growth));
        }
    }
}

void restore_layouts(Document& document, const std::vector<Layout>& present,
                     const std::vector<Layout>& wanted, double growth) {
    const std::vector<Layout> before = std::exchange(document.layouts, wanted);
    for (Layout& layout : document.layouts) {
        const auto in_step = layout::find(present, layout.number);
        const auto now = layout::find(before, layout.number);
        if (in_step && now) {
            // If the undo step hasn't changed the objects of this sheet, the sheet keeps its
            // present objects. The stored ones may be out of date, because other steps may have
            // changed them.
            if (layout.entities.same(present[*in_step].entities))
                layout.entities = before[*now].entities;
            keep_views(layout, present[*in_step], before[*now], growth);
        }
    }
}

}  // namespace

Changes restore(Document& document, const UndoRecord& record, Half half) {
    const SlotHistory& wanted = half == Half::Before ? record.before : record.after;
    const SlotHistory& present = half == Half::Before ? record.after : record.before;
    Changes changes;
    changes.growth = half == Half::Before ? 1 / record.growth : record.growth;
    if (record.sheet) {
        if (const auto place = layout::find(document.layouts, *record.sheet)) {
            Layout& layout = document.layouts[*place];
            wanted.restore(layout.entities, present);
            layout.entities.shrink();
            changes.layouts = true;
        }
    } else {
        wanted.restore(document.entities, present);
        // UNDO empties the slots of objects that the step has added. Removes such slots at the end
        // of the store. REDO adds them again.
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
        const auto& [before, after] = *record.layers;
        const bool back = half == Half::Before;
        restore_layers(document, back ? after : before, back ? before : after);
        changes.layers = true;
    }
    if (record.layouts) {
        const auto& [before, after] = *record.layouts;
        const bool back = half == Half::Before;
        restore_layouts(document, back ? after : before, back ? before : after, changes.growth);
        changes.layouts = true;
    }
    return changes;
}

}  // namespace quv
