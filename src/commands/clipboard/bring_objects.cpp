#include "commands/clipboard/bring_objects.h"

#include <algorithm>
#include <map>
#include <set>
#include <tuple>
#include <unordered_map>

#include "base/json.h"
#include "base/name_list.h"
#include "base/numbers.h"
#include "base/tasks.h"
#include "base/text.h"
#include "commands/annotate/named_styles.h"
#include "commands/clipboard/equal_blocks.h"
#include "commands/picks.h"
#include "display/tess/unit.h"
#include "model/annotation.h"
#include "model/blocks/annotated_blocks.h"
#include "model/blocks/blocks.h"
#include "model/settings.h"
#include "model/stored_names.h"
#include "model/units.h"

namespace quv::commands {
namespace {

double transparency_of(const Layer& layer) {
    return std::clamp(layer.kept.number("transparency").value_or(0), 0.0, 90.0);
}

/// Whether objects look the same on both layers. Ignores whether the layers are locked or off.
bool look_alike(const Layer& one, const Layer& other) {
    const auto look = [](const Layer& layer) {
        return std::tuple(layer.color, layer.lineweight, linetype::index_from_name(layer.linetype),
                          transparency_of(layer));
    };
    return look(one) == look(other);
}

class Import {
  public:
    Import(EditContext& edit, const Origin& origin)
        : edit_(edit), origin_(origin), conversion_(origin.conversion(edit.document())) {}

    void adapt(std::vector<Entity>& objects) {
        is_attached() ? take_all(objects) : look_through(objects);
        NamedBlocks blocks;
        for (const auto& [name, free] : block_names_) {
            if (const Block* there = origin_.blocks.find(name)) blocks.emplace(name, *there);
        }
        bring_styles(objects, blocks);
        if (!is_attached()) {
            map_layers();
            name_blocks(blocks);
        }
        tasks::for_each_index(
            objects.size(), [&](std::size_t i) { adapt_entity(objects[i]); }, 256);
        if (!is_attached()) regroup(objects);
        bring_blocks(blocks);
        if (origin_.takes_scale_of)
            annotate::add_scale_to_new_blocks(edit_, *origin_.takes_scale_of, objects);
    }

    ImportedNames result() const { return {new_blocks_, new_layers_}; }

  private:
    const Document& here() const { return edit_.document(); }
    /// Whether objects on a layer "Walls" use the layer "Walls" of the drawing into which they are
    /// copied, even if the two layers look different.
    bool layers_go_by_name() const {
        return origin_.same_drawing || origin_.is_template || is_attached();
    }

    bool is_attached() const { return !origin_.attached_as.empty(); }
    std::string dependent(std::string_view name) const {
        return message("{}|{}", origin_.attached_as, name);
    }
    void take_all(std::span<const Entity> objects) {
        rename_references(objects);
        for (const BlockMap::Entry& entry : origin_.blocks) {
            block_names_.try_emplace(entry.name, dependent(entry.name));
            rename_references(entry.block->entities);
        }
        // If the drawing has a layer "plan|Walls" from an earlier version of the attached drawing,
        // this layer is not replaced. So a Reload keeps the colours that the user has given to such
        // layers.
        std::unordered_map<std::string, std::size_t> places;
        for (std::size_t i = 0; i < here().layers.size(); ++i) {
            places.emplace(here().layers[i].name, i);
        }
        for (const Layer& layer : origin_.layers) {
            const std::string name = dependent(layer.name);
            const auto [place, is_new] = places.emplace(name, here().layers.size());
            layer_map_.push_back(static_cast<std::uint32_t>(place->second));
            if (is_new) edit_.layers_mut().emplace_back(layer).name = name;
        }
    }

    /// Chooses new names, such as "plan|Door", for all blocks to which the objects of the attached
    /// drawing "plan" refer. This includes blocks that "plan" lacks. If a reference kept the name
    /// "Door" of a missing block, it would show the block "Door" of the drawing to which "plan" is
    /// attached.
    void rename_references(std::span<const Entity> objects) {
        for (const Entity& entity : objects) {
            const Insert* insert = entity.as<Insert>();
            if (!insert || block_names_.contains(insert->name.view())) continue;
            block_names_.emplace(insert->name.view(), dependent(insert->name));
        }
    }
    /// Returns the new index of each layer by its old index, for objects in blocks. An object on
    /// the layer "0" of a block takes the colour of the block reference. It would not do so on a
    /// layer "plan|0", and so it stays on "0".
    std::vector<std::uint32_t> layers_in_blocks() const {
        std::vector<std::uint32_t> layers = layer_map_;
        if (is_attached() && !layers.empty()) layers.front() = 0;
        return layers;
    }

    /// Finds the layers that the objects use, and the blocks that have to be added, including those
    /// inside other blocks. `name_blocks` chooses the new names of these blocks later.
    void look_through(std::span<const Entity> objects) {
        std::vector<std::span<const Entity>> lists{objects};
        for (std::size_t i = 0; i < lists.size(); ++i) {
            std::optional<std::uint32_t> last;  // layer of the previous entity
            for (const Entity& entity : lists[i]) {
                if (last != entity.layer) used_layers_.insert(*(last = entity.layer));
                const Insert* insert = entity.as<Insert>();
                if (!insert || block_names_.contains(insert->name.view())) continue;
                if (serves_here(insert->name)) continue;
                const Block* block = origin_.blocks.find(insert->name);
                if (!block) continue;
                block_names_.emplace(insert->name.view(), insert->name.view());
                lists.emplace_back(block->entities);
            }
        }
    }

    bool serves_here(std::string_view block) {
        return origin_.same_drawing && here().blocks.find(block) &&
               (!block.starts_with("*A") || still_has_array(block));
    }

    /// Whether the drawing still has the array whose items were in `block` when they were copied.
    /// It is not enough that the drawing has a block with this name: if the array was undone, a
    /// newer array may use the name. So the contents of the blocks are compared, too.
    bool still_has_array(std::string_view block) {
        const auto [known, is_new] = kept_arrays_.try_emplace(std::string(block), true);
        const Block* there = is_new ? origin_.blocks.find(block) : nullptr;
        if (!there) return known->second;
        const auto shows_another = [&](const Entity& entity) {
            const Insert* inside = entity.as<Insert>();
            return inside && origin_.blocks.find(inside->name) && !serves_here(inside->name);
        };
        return known->second = is_unchanged(here(), origin_, block) &&
                               std::ranges::none_of(there->entities, shows_another);
    }

    /// Chooses the names under which `blocks` are added to this drawing. If this drawing has an
    /// equal block, the objects use that one, and the block is removed from `blocks`.
    void name_blocks(NamedBlocks& blocks) {
        std::vector<Layer> layers;
        for (const std::uint32_t layer : layer_map_) layers.push_back(here().layers[layer]);
        PresentNames present;
        for (const BlockMap::Entry& entry : here().blocks) present.add(entry.name);
        block_names_ = equal_blocks(here(), present, origin_, blocks, layers);
        std::erase_if(blocks, [&](const auto& pair) { return block_names_.contains(pair.first); });
        std::set<std::string_view, ShorterFirst> names;
        for (const auto& [name, block] : blocks) names.insert(name);
        for (const std::string_view name : names) {
            block_names_.emplace(name, present.add_new(name, origin_.mark()));
        }
    }

    void map_layers() {
        layer_map_.assign(origin_.layers.size(), 0);
        std::vector<std::uint32_t> coming;
        for (std::uint32_t layer = 0; layer < layer_map_.size(); ++layer) {
            if (origin_.is_template || (layer != 0 && used_layers_.contains(layer)))
                coming.push_back(layer);
        }
        // Layers such as "Walls$paste2" come last, sorted by their numbers, so that they get new
        // names in this order.
        const auto pasted_name = [&](std::uint32_t layer) {
            const std::string_view name = origin_.layers[layer].name;
            return original_name(name) == name ? std::string_view() : name;
        };
        std::ranges::stable_sort(coming, ShorterFirst(), pasted_name);
        PresentNames present;
        for (const Layer& layer : here().layers) present.add(layer.name);
        for (const std::uint32_t layer : coming) {
            layer_map_[layer] = layer_here(origin_.layers[layer], present);
        }
    }

    /// Returns the index of the layer that takes the place of the layer `theirs` in this drawing.
    /// Adds a layer if no existing one is suitable. If the same objects are pasted again, finds the
    /// layer that was added the first time.
    std::uint32_t layer_here(const Layer& theirs, PresentNames& present) {
        const std::vector<Layer>& layers = here().layers;
        for (const std::string& name : present.related(theirs.name)) {
            const auto ours = std::ranges::find(layers, name, &Layer::name);
            const bool serves =
                layers_go_by_name() ? name == theirs.name : look_alike(*ours, theirs);
            if (serves) return static_cast<std::uint32_t>(ours - layers.begin());
        }
        Layer layer = theirs;
        if (keeps_name(theirs) && !present.contains(theirs.name)) {
            present.add(theirs.name);
        } else {
            layer.name = present.add_new(theirs.name);
        }
        if (is_beside_namesake(layer.name, theirs.name)) new_layers_.push_back(layer.name);
        edit_.layers_mut().push_back(std::move(layer));
        return static_cast<std::uint32_t>(here().layers.size() - 1);
    }

    /// Whether a layer must keep its exact name. Layers of attached drawings must, because the next
    /// Reload finds them by their names.
    bool keeps_name(const Layer& layer) const {
        return layers_go_by_name() || blocks::is_still_attached(origin_.blocks, layer);
    }

    /// Whether the new name `name` has a number that `before` didn't have, as in "Walls$paste1".
    static bool is_beside_namesake(std::string_view name, std::string_view before) {
        return name != before && name != original_name(before);
    }

    std::uint32_t layer_here(std::uint32_t layer) const {
        return layer < layer_map_.size() ? layer_map_[layer] : here().current_layer;
    }

    /// Gives an object the layer, the block name and the annotation scale that it needs in this
    /// drawing. An object on the layer "0" may come from a drawing in which "0" looks different. It
    /// then gets the colour and linetype of that layer "0" as its own, so that it looks as before.
    void adapt_entity(Entity& entity) const {
        if (entity.layer == 0 && !layers_go_by_name() && !origin_.layers.empty() &&
            !look_alike(here().layers.front(), origin_.layers.front())) {
            const Layer& layer = origin_.layers.front();
            if (entity.color.is_by_layer()) entity.color = layer.color;
            if (entity.lt == linetype::by_layer) {
                entity.lt = linetype::index_from_name(layer.linetype);
            }
            if (entity.lw == lineweight::by_layer) entity.lw = layer.lineweight;
            const double transparency = transparency_of(layer);
            if (!entity.object_transparency() &&
                transparency != transparency_of(here().layers.front())) {
                entity.props.set_number(stored::object_transparency, transparency);
            }
        }
        entity.layer = layer_here(entity.layer);
        tess::fit_pattern(entity, origin_.unit_ratio);
        if (origin_.takes_scale_of) annotate::add_scale(entity, here().annotation_scale());
        Insert* insert = std::get_if<Insert>(&entity.geom);
        if (!insert) return;
        const auto renamed = block_names_.find(insert->name.view());
        if (renamed != block_names_.end()) insert->name = renamed->second;
    }

    void regroup(std::vector<Entity>& objects) const {
        std::vector<std::uint32_t> groups;
        for (const Entity& entity : objects) {
            if (entity.group != 0) groups.push_back(entity.group);
        }
        const auto copies = groups_for_copies(edit_, groups);
        for (Entity& entity : objects) {
            if (entity.group != 0) entity.group = copies.at(entity.group);
        }
    }

    /// Converts the objects and blocks to the unit of this drawing, and adds their styles. So they
    /// keep their looks and their measured texts.
    void bring_styles(std::vector<Entity>& objects, NamedBlocks& blocks) {
        Props brought = origin_.settings, settings = here().settings;
        std::vector<std::span<Entity>> all{objects};
        for (auto& [name, block] : blocks) all.emplace_back(block.entities);
        if (conversion_.changes()) {
            using In = EntitySpan::In;
            std::vector<EntitySpan> spans{{origin_.on_paper ? In::Sheet : In::Model, {}, objects}};
            for (const auto& [name, block] : blocks)
                spans.push_back({In::Block, name, block.entities});
            // Dimensions have as many decimals as all other lengths, unless the user has chosen
            // another number for them. The decimals of a drawing in millimetres may be too few for
            // a drawing in metres. So the pasted dimensions get the decimals of their old drawing
            // or those of this drawing, whichever are more.
            const double decimals = setting::number(settings, "prec");
            const bool is_converted = conversion_.growth != 1 && !origin_.on_paper;
            if (is_converted && decimals > setting::number(brought, "prec"))
                brought.set_number("prec", decimals);
            conversion_.convert_dim_styles(brought, spans);
            tasks::for_each_index(
                objects.size(),
                [&](std::size_t i) { conversion_.convert(objects[i], origin_.on_paper); }, 256);
            for (auto& [name, block] : blocks) conversion_.convert(block);
        }
        if (!merge_named_styles(settings, brought, all)) return;
        for (const std::string_view key : {"dimStyles", "textStyles"}) {
            const Json* merged = settings.find(key);
            const Json* present = here().settings.find(key);
            if (merged && !(present && json_value_eq(*present, *merged)))
                edit_.set_setting(key, *merged);
        }
    }

    /// Whether the user may search for a block by its name, and so has to be told the new name.
    /// Users don't search for blocks of arrays, or for blocks that came with an attached drawing.
    bool is_looked_for(std::string_view name, const Block& block) const {
        return blocks::is_listed(name) && (blocks::is_attached_drawing(block) ||
                                           !blocks::is_still_attached(origin_.blocks, block));
    }

    /// Updates the name of the attached drawing that is stored in a block. A block that came with
    /// an attached drawing stores the name of that drawing. When both are copied into another
    /// drawing, the attached drawing may get a new name.
    void rename_attached_drawing(Block& block) const {
        const auto renamed = block_names_.find(block.kept.text("xrefParent").value_or(""));
        if (renamed != block_names_.end()) block.kept.set_text("xrefParent", renamed->second);
    }

    void bring_blocks(NamedBlocks& blocks) {
        const std::vector<std::uint32_t> layers = layers_in_blocks();
        for (auto& [name, drawn] : blocks) {
            Block block = copy_remapped(drawn, layers, here().current_layer, block_names_);
            drawn = {};
            if (is_attached()) {  // drawings within an attached drawing lose their links
                block.kept.erase(stored::xref_path);
                block.kept.erase(annotate::added_scales);
                block.kept.set_text("xrefParent", origin_.attached_as);
            }
            const std::string& free = block_names_.at(name);
            if (is_beside_namesake(free, name) && is_looked_for(name, block)) {
                new_blocks_.push_back(free);
            }
            if (!is_attached()) rename_attached_drawing(block);
            edit_.put_block(free, std::move(block));
        }
    }

    EditContext& edit_;
    const Origin& origin_;
    UnitConversion conversion_;
    std::set<std::uint32_t> used_layers_;
    std::vector<std::uint32_t> layer_map_;  // new index of each layer, by its old index
    BlockNames block_names_;                // new names of added blocks, by the old names
    std::map<std::string, bool, std::less<>> kept_arrays_;
    std::vector<std::string> new_blocks_, new_layers_;  // new names that the user will be told
};

}  // namespace

Origin origin_of(const Answer& a, bool into_paper) {
    const ClipboardContent& content = a.here().memory.clipboard;
    const bool same_drawing = content.source == a.here().drawing_serial;
    const bool same_space = same_drawing && content.from_sheet == a.document().paper_space;
    const bool shows_elsewhere = into_paper != a.document().paper_space;
    const bool on_paper = content.from_sheet || into_paper;
    const std::string unit = UnitFormat::from_settings(content.settings).unit;
    const double unit_before = content.from_sheet ? 1 : units::mm_per_unit(unit);
    const double unit_now = into_paper ? 1 : a.here().whole_drawing->unit_factor();
    return {.layers = content.layers,
            .blocks = content.blocks,
            .settings = content.settings,
            .same_drawing = same_drawing,
            .on_paper = on_paper,
            .unit_ratio = on_paper ? unit_now / unit_before : 1,
            .takes_scale_of = same_space || shows_elsewhere ? nullptr : a.here().whole_drawing,
            .edited_block = a.here().edited_block.value_or("")};
}

void tell_scaling(const Answer& a, std::string_view drawing, const Props& its_settings,
                  double scale) {
    scale = units::tidy(scale);
    if (scale == 1) return;
    const std::string unit = UnitFormat::from_settings(its_settings).unit;
    a.say(message("{} is in {} and was scaled by {} to match this drawing.", drawing,
                  units::long_name(units::short_name(unit)), format_readable(scale)));
}

void ImportedNames::tell_new_names(const Answer& a) const {
    const auto tell = [&](std::string_view kind, const std::vector<std::string>& names) {
        const std::size_t count = names.size();
        if (count == 0) return;
        a.say(message("{} {}{} came in under {}: {}", count, kind, plural(count),
                      count == 1 ? "a new name" : "new names", list_at_end(names)));
    };
    tell("layer", new_layers);
    tell("block", new_blocks);
}

ImportedNames adapt_to_drawing(EditContext& edit, std::vector<Entity>& objects,
                               const Origin& origin) {
    Import coming(edit, origin);
    coming.adapt(objects);
    return coming.result();
}

Brought bring_objects(EditContext& edit, std::vector<Entity> objects, const Origin& origin,
                      P offset, const FinishObjects& finish) {
    ImportedNames imported = adapt_to_drawing(edit, objects, origin);
    move_all(objects, offset);
    if (finish) finish(objects);
    return {edit.add_entities(std::move(objects)), std::move(imported)};
}

}  // namespace quv::commands
