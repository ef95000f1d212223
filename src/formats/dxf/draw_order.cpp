/*
 * Arranges imported objects from bottom to top by the sort tables of a DXF file. The constructor
 * collects pairs of handles from the tables. `sort` then merges the batches, finds the layout and
 * the sort handle of each object through its record, and leaves one sorted batch in place of the
 * others. Without any pairs, the batches stay as they are.
 */
#include "formats/dxf/draw_order.h"

#include <algorithm>
#include <charconv>
#include <numeric>
#include <set>

#include "base/text.h"

namespace quv::io_dxf {
namespace {

// Handles are hexadecimal, so "1F" gives 31. Text that isn't a number, or a number beyond 64 bits,
// gives 0.
std::uint64_t read_handle(std::string_view value) {
    std::uint64_t handle = 0;
    const std::string_view digits = trim(value);
    std::from_chars(digits.data(), digits.data() + digits.size(), handle, 16);
    return handle;
}

EntityBatch joined(std::vector<EntityBatch>& batches) {
    EntityBatch all;
    for (EntityBatch& batch : batches) {
        // The shifts must come before the lists grow: with 3 names in `all`, layer 1 of the next
        // batch becomes 4.
        const auto layers = static_cast<std::uint32_t>(all.layer_names.size());
        for (Entity& entity : batch.entities) entity.layer += layers;
        for (auto& [place, sheet] : batch.on_layouts) place += all.entities.size();
        const auto append = [](auto& to, auto& from) {
            std::move(from.begin(), from.end(), std::back_inserter(to));
        };
        append(all.entities, batch.entities);
        append(all.records, batch.records);
        append(all.layer_names, batch.layer_names);
        append(all.on_layouts, batch.on_layouts);
    }
    return all;
}

}  // namespace

DrawOrder::DrawOrder(const DxfGroups& file, RecordRange objects) : file_(file) {
    for (std::size_t i = objects.first; i < objects.last; ++i) {
        const Record table(file, i);
        if (table.name() != "SORTENTSTABLE") continue;
        const Group* before = nullptr;
        for (const Group& group : table) {
            // A 5 counts only directly behind a 331. This passes over the table's own handle,
            // which also has the code 5.
            if (before && before->code == 331 && group.code == 5) {
                places_[read_handle(before->value())] = read_handle(group.value());
            }
            before = &group;
        }
    }
}

void DrawOrder::sort(std::vector<EntityBatch>& batches) const {
    if (places_.empty()) return;
    EntityBatch all = joined(batches);
    const std::size_t count = all.entities.size();
    // These are views into `all.on_layouts`, which must stay unchanged until the result is
    // complete.
    std::vector<std::string_view> sheets(count);
    for (const auto& [place, sheet] : all.on_layouts) sheets[place] = sheet;

    std::vector<std::uint64_t> places(count);
    std::set<std::string_view> sorted;  // layouts with a draw order of their own; "" is model space
    for (std::size_t i = 0; i < count; ++i) {
        const std::uint64_t own = read_handle(Record(file_, all.records[i]).value(5));
        const auto moved = places_.find(own);
        places[i] = moved == places_.end() ? own : moved->second;
        if (moved != places_.end()) sorted.insert(sheets[i]);
    }
    // Handles needn't ascend in the file. Equal places let the stable sort keep the file's order
    // on layouts without changed objects.
    for (std::size_t i = 0; i < count; ++i) {
        if (!sorted.contains(sheets[i])) places[i] = 0;
    }
    std::vector<std::size_t> order(count);
    std::iota(order.begin(), order.end(), 0);
    std::ranges::stable_sort(order, {},
                             [&](std::size_t i) { return std::pair(sheets[i], places[i]); });

    EntityBatch result;
    for (const std::size_t i : order) {
        // The size before `push_back` is the new index of the object. `records` stays empty in the
        // result.
        if (!sheets[i].empty()) result.on_layouts.emplace_back(result.entities.size(), sheets[i]);
        result.entities.push_back(std::move(all.entities[i]));
    }
    result.layer_names = std::move(all.layer_names);
    batches.clear();
    batches.push_back(std::move(result));
}

}  // namespace quv::io_dxf
