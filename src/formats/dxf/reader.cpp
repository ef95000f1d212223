#include <map>

#include "base/json.h"
#include "base/letters.h"
#include "base/tasks.h"
#include "base/text.h"
#include "formats/dxf/dim_styles.h"
#include "formats/dxf/draw_order.h"
#include "formats/dxf/dxf.h"
#include "formats/dxf/entities.h"
#include "formats/dxf/import_losses.h"
#include "formats/dxf/linetypes.h"
#include "formats/dxf/tables.h"

// Reads a DXF file as a drawing.
namespace quv::io_dxf {
namespace {

/// Puts the objects of a file into a new drawing.
class DrawingBuilder {
  public:
    DrawingBuilder(const DxfGroups& file, const Sections& sections, const Linetypes& linetypes,
                   Document& drawing)
        : file_(file),
          linetypes_(linetypes),
          drawing_(drawing),
          layers_(drawing),
          draw_order_(file, sections.objects),
          dim_styles_(file, sections, drawing.settings) {
        for (std::size_t i = sections.blocks.first; i < sections.blocks.last; ++i) {
            const Record header(file, i);
            if (header.name() == "BLOCK") blocks_.add(header.name(2), 0);
        }
    }

    void build(const Sections& sections) {
        read_layers(file_, sections, linetypes_, drawing_, layers_);
        add_blocks(sections.blocks);
        std::vector<EntityBatch> batches;
        for (const RecordRange range : sections.entities) {
            std::vector<EntityBatch> more = read_entities(file_, range, linetypes_, dim_styles_);
            std::move(more.begin(), more.end(), std::back_inserter(batches));
        }
        draw_order_.sort(batches);
        number(batches);
        for (EntityBatch& batch : batches) move_to_layouts(batch);
        store(batches);
        dim_styles_.store(drawing_);
    }
    std::string note_on_dimensions() const { return dim_styles_.note(); }

  private:
    void add_blocks(RecordRange section) {
        for (std::size_t i = section.first; i < section.last; ++i) {
            const Record header(file_, i);
            if (header.name() != "BLOCK") continue;
            const std::size_t first = i + 1;
            while (++i < section.last && Record(file_, i).name() != "ENDBLK") {
            }
            const std::string name = header.name(2);
            if (!name.empty() && !is_model_or_layout(name)) add_block(name, header, {first, i});
        }
    }

    /// Whether a block stands for model space or a layout. Files have such blocks, too, and the
    /// import skips them.
    static bool is_model_or_layout(std::string_view name) {
        if (!name.starts_with('*') && !name.starts_with('$')) return false;
        const std::string_view rest = name.substr(1);
        return starts_ignoring_case(rest, "Model_Space") ||
               starts_ignoring_case(rest, "Paper_Space");
    }

    void add_block(const std::string& name, const Record& header, RecordRange content) {
        Block block;
        block.base = header.point(10);
        std::vector<EntityBatch> batches = read_entities(file_, content, linetypes_, dim_styles_);
        draw_order_.sort(batches);
        for (EntityBatch& batch : batches) {
            const std::vector<std::uint32_t> places = places_of(batch);
            for (Entity& entity : batch.entities) resolve_names(entity, places);
            std::move(batch.entities.begin(), batch.entities.end(),
                      std::back_inserter(block.entities));
        }
        drawing_.blocks.put(name, Shared<Block>(std::move(block)));
    }

    /// Returns the index in the drawing for each layer name of `batch`. Adds layers that the
    /// drawing lacks.
    std::vector<std::uint32_t> places_of(const EntityBatch& batch) {
        std::vector<std::uint32_t> places;
        for (const std::string& name : batch.layer_names) {
            places.push_back(layers_.index_or_add(name));
        }
        return places;
    }

    /// Replaces the layer index of an object. Objects are read in batches, and each batch has its
    /// own list of layers. Instead of the index in this list, the object gets the index of its
    /// layer in the drawing. Also spells the name of a referenced block as the block itself does:
    /// "DOOR" may become "Door".
    void resolve_names(Entity& entity, const std::vector<std::uint32_t>& places) const {
        entity.layer = places[entity.layer];
        Insert* insert = std::get_if<Insert>(&entity.geom);
        const auto* block = insert ? blocks_.find(insert->name) : nullptr;
        if (block && insert->name.view() != block->first) insert->name = block->first;
    }

    /// Gives the objects their layers in the drawing, and ids that ascend in the order of
    /// `batches`, the lists in which the objects were read.
    void number(std::vector<EntityBatch>& batches) {
        std::vector<std::uint64_t> first_ids;
        std::vector<std::vector<std::uint32_t>> places;
        for (const EntityBatch& batch : batches) {
            places.push_back(places_of(batch));
            first_ids.push_back(drawing_.next_id);
            drawing_.next_id += batch.entities.size();
        }
        tasks::for_each_index(batches.size(), [&](std::size_t i) {
            std::uint64_t id = first_ids[i];
            for (Entity& entity : batches[i].entities) {
                entity.id = id++;
                resolve_names(entity, places[i]);
            }
        });
    }

    void move_to_layouts(EntityBatch& batch) {
        if (batch.on_layouts.empty()) return;
        std::vector<Entity> in_model;
        auto next = batch.on_layouts.begin();
        for (std::size_t i = 0; i < batch.entities.size(); ++i) {
            const bool on_layout = next != batch.on_layouts.end() && next->first == i;
            if (on_layout) {
                layout(next++->second).entities.append(std::move(batch.entities[i]));
            } else {
                in_model.push_back(std::move(batch.entities[i]));
            }
        }
        batch.entities = std::move(in_model);
    }

    void store(std::vector<EntityBatch>& batches) {
        std::vector<std::size_t> starts;  // index of each batch's first object among all objects
        std::size_t count = 0;
        for (const EntityBatch& batch : batches) {
            starts.push_back(count);
            count += batch.entities.size();
        }
        drawing_.entities =
            EntityStore::build(count, [&](std::size_t first, std::span<Entity> slots) {
                auto batch =
                    std::upper_bound(starts.begin(), starts.end(), first) - starts.begin() - 1;
                std::size_t next = first - starts[batch];
                for (Entity& slot : slots) {
                    while (next == batches[batch].entities.size()) ++batch, next = 0;
                    slot = std::move(batches[batch].entities[next++]);
                }
                // Frees the memory of a batch as soon as all its objects are in the drawing, so
                // that the next objects can use this memory. `EntityStore::build` calls this
                // function once for each page of the store, and most batches have exactly the
                // objects of one page.
                if (first == starts[batch] && next == batches[batch].entities.size()) {
                    batches[batch].entities = std::vector<Entity>();
                }
            });
    }

    Layout& layout(const std::string& name) {
        const auto [place, added] = layouts_.try_emplace(folded(name), drawing_.layouts.size());
        if (added) {
            Layout sheet;
            sheet.name = name;
            drawing_.layouts.push_back(std::move(sheet));
        }
        return drawing_.layouts[place->second];
    }

    const DxfGroups& file_;
    const Linetypes& linetypes_;
    Document& drawing_;
    LayerIndex layers_;
    DrawOrder draw_order_;
    NameIndex blocks_;
    DimStyles dim_styles_;
    std::map<std::string, std::size_t> layouts_;  // indices of layouts, by case-folded name
};

}  // namespace

Result<Document> read_dxf(std::string_view bytes) {
    std::string storage;
    const Result<std::string_view> text = text_of_file(bytes, storage);
    if (!text) return Failure{text.reason()};
    DxfGroups file = split_groups(*text);
    if (file.count == 0) return Failure{"This is not a DXF file."};
    file.is_own_export = begins_as_ours(*text);
    const Sections sections = find_sections(file);
    const Linetypes linetypes(file, sections.tables);
    const Result<std::string> left_out = survey(file, sections, linetypes);
    if (!left_out) return Failure{left_out.reason()};

    Document drawing;
    read_units(sections, drawing);
    file.pattern_units = pattern_units(sections, drawing);
    DrawingBuilder builder(file, sections, linetypes, drawing);
    builder.build(sections);

    // The most serious loss comes first, because a window may have room for only one sentence.
    std::vector<std::string> notes;
    if (file.ends_too_early) {
        notes.emplace_back(
            "The file is incomplete, so part of the drawing is missing. Ask the sender for a new "
            "copy.");
    }
    notes.push_back(note_on_attached(file, sections, drawing));
    notes.push_back(builder.note_on_dimensions());
    notes.push_back(*left_out);
    std::erase(notes, "");
    if (!notes.empty()) drawing.kept.set_text(import_warnings_key, join(notes, " "));
    return drawing;
}

}  // namespace quv::io_dxf
