/*
 * Turns the bytes of a DXF file into a new `Document`. `read_dxf` gets the text, splits it into
 * groups, finds the sections and surveys them, and a failure on the way ends the import before a
 * drawing exists. A `DrawingBuilder` then adds layers, blocks and objects, in this order. Objects
 * arrive in batches with layer numbers of their own, which `find_layers` replaces before the
 * objects move into a block, a layout or the drawing.
 */
#include <array>
#include <map>

#include "base/json.h"
#include "base/text.h"
#include "formats/dxf.h"
#include "formats/dxf_entities.h"
#include "formats/dxf_notes.h"
#include "formats/dxf_tables.h"

namespace quv::io_dxf {
namespace {

/// Puts the objects of a file into a new drawing.
class DrawingBuilder {
  public:
    DrawingBuilder(const DxfGroups& file, Document& drawing)
        : file_(file), drawing_(drawing), layers_(drawing) {}

    void build(const Sections& sections) {
        // The file's own layers come first, since `find_layers` later adds any layer name that is
        // still missing.
        read_layers(file_, sections, drawing_, layers_);
        add_blocks(sections.blocks);
        for (const RecordRange range : sections.entities) {
            for (EntityBatch& batch : read_entities(file_, range)) place(std::move(batch));
        }
    }

  private:
    void add_blocks(RecordRange section) {
        for (std::size_t i = section.first; i < section.last; ++i) {
            const Record header(file_, i);
            if (header.name() != "BLOCK") continue;
            const std::size_t first = i + 1;
            // Stops at ENDBLK or at the end of the section. With BLOCK at record 4 and ENDBLK at
            // 9, the content is 5 to 8, and the outer loop goes on at 10.
            while (++i < section.last && Record(file_, i).name() != "ENDBLK") {
            }
            const std::string name = header.name(2);
            if (!name.empty() && !is_space(name)) add_block(name, header, {first, i});
        }
    }

    /// Model space and the sheets are blocks too, for other programs.
    static bool is_space(std::string_view name) {
        constexpr std::array<std::string_view, 4> starts{"*Model_Space", "*Paper_Space",
                                                         "*MODEL_SPACE", "*PAPER_SPACE"};
        // Only the start of the name counts, so "*Paper_Space0" is left out as well.
        return std::any_of(starts.begin(), starts.end(),
                           [&](std::string_view start) { return name.starts_with(start); });
    }

    void add_block(const std::string& name, const Record& header, RecordRange content) {
        Block block;
        block.base = header.point(10);
        for (EntityBatch& batch : read_entities(file_, content)) {
            find_layers(batch);
            std::move(batch.entities.begin(), batch.entities.end(),
                      std::back_inserter(block.entities));
        }
        drawing_.blocks.put(name, Shared<Block>(std::move(block)));
    }

    void find_layers(EntityBatch& batch) {
        std::vector<std::uint32_t> places;
        for (const std::string& name : batch.layer_names)
            places.push_back(layers_.index_or_add(name));
        // Before this line `layer` is a position in `layer_names`, after it an index in the
        // drawing. If the second name is layer 7, 1 becomes 7. It must therefore run once per
        // batch.
        for (Entity& entity : batch.entities) entity.layer = places[entity.layer];
    }

    void place(EntityBatch batch) {
        find_layers(batch);
        // Walks along with `i`, so the entries must be in ascending order of their object index.
        // With the single entry (2, "A1"), objects 0 and 1 go to the drawing and object 2 to the
        // layout.
        auto on_layout = batch.on_layouts.begin();
        for (std::size_t i = 0; i < batch.entities.size(); ++i) {
            Entity& entity = batch.entities[i];
            entity.id = drawing_.next_id++;
            if (on_layout != batch.on_layouts.end() && on_layout->first == i) {
                layout(on_layout->second).entities.push_back(std::move(entity));
                ++on_layout;
            } else {
                drawing_.entities.append(std::move(entity));
            }
        }
    }

    Layout& layout(const std::string& name) {
        // The size before the push is the index of the new layout. "Plan" and "PLAN" share one
        // layout, which keeps the spelling met first.
        const auto [place, added] =
            layouts_.try_emplace(ascii_lower(name), drawing_.layouts.size());
        if (added) {
            Layout sheet;
            sheet.name = name;
            drawing_.layouts.push_back(std::move(sheet));
        }
        return drawing_.layouts[place->second];
    }

    const DxfGroups& file_;
    Document& drawing_;
    LayerIndex layers_;
    std::map<std::string, std::size_t> layouts_;  // by name in lower case
};

}  // namespace

Result<Document> read_dxf(std::string_view bytes) {
    // Must live as long as `text`, which may point into it.
    std::string storage;
    const Result<std::string_view> text = text_of_file(bytes, storage);
    if (!text) return Failure{text.reason()};
    const DxfGroups file = split_groups(*text);
    if (file.count == 0) return Failure{"This is not a DXF file."};
    const Sections sections = find_sections(file);
    const Result<std::optional<std::string>> warnings = survey(file, sections);
    if (!warnings) return Failure{warnings.reason()};

    Document drawing;
    if (*warnings) drawing.kept.set_text(import_warnings_key, **warnings);
    read_units(sections, drawing);
    DrawingBuilder(file, drawing).build(sections);
    // Set last, so that an import doesn't count as a change by the user.
    drawing.modified = false;
    return drawing;
}

}  // namespace quv::io_dxf
