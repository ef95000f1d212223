#include "commands/clipboard/equal_blocks.h"

#include <algorithm>

#include "base/json.h"
#include "formats/native/entity.h"
#include "model/blocks/blocks.h"
#include "model/stored_names.h"

namespace quv::commands {
namespace {

/// Converts objects to texts, so that they can be compared: equal objects have equal texts. Leaves
/// out ids and annotation scales. If `names` has a new name for a block, references to this block
/// are written with the new name.
class ComparableTexts {
  public:
    explicit ComparableTexts(std::span<const Layer> layers, const BlockNames* names = nullptr)
        : layers_({layers.begin(), layers.end()}), names_(names) {}
    std::string of(const Entity& entity) {
        Entity bare = entity;
        bare.id = 0;
        Insert* reference = names_ ? std::get_if<Insert>(&bare.geom) : nullptr;
        if (reference) {
            const auto name = names_->find(reference->name.view());
            if (name != names_->end()) reference->name = name->second;
        }
        // Ignores the annotation scales, because the drawing adds its own scale to pasted objects.
        if (bare.anno_scales()) bare.set_anno_scales(std::vector<double>{});
        std::string text;
        io_json::EntityWriter(layers_).write(bare, text);
        return text;
    }

  private:
    io_json::LayerTexts layers_;
    const BlockNames* names_;
};

/// Whether two objects are equal, after `ComparableTexts` has converted them to texts. Ignores
/// small differences between numbers, which appear when objects are converted to another unit and
/// back.
bool say_the_same(const std::string& a, const std::string& b) {
    if (a == b) return true;
    const Json one = json_parse(a).flatten(), other = json_parse(b).flatten();
    return std::ranges::equal(
        one.get_ref<const JsonMap&>(), other.get_ref<const JsonMap&>(),
        [](const auto& x, const auto& y) {
            const auto m = json_as_number(&x.second), n = json_as_number(&y.second);
            return x.first == y.first &&
                   (m && n ? std::abs(*m - *n) <= 1e-12 * std::max(1.0, std::abs(*m))
                           : x.second == y.second);
        });
}

bool look_alike(const Block& a, ComparableTexts& of_a, const Block& b, ComparableTexts& of_b) {
    return distance(a.base, b.base) < 1e-9 &&
           std::ranges::equal(a.entities, b.entities, [&](const Entity& one, const Entity& other) {
               return say_the_same(of_a.of(one), of_b.of(other));
           });
}

/// Returns the file of the attached drawing to which a block belongs. Returns an empty text for all
/// other blocks. Blocks from different files never count as equal, because the next Reload replaces
/// each of them by the content of its own file.
std::string_view attached_file(const BlockMap& blocks, const Block& block) {
    const Block* parent = blocks.find(block.kept.text("xrefParent").value_or(""));
    return (parent ? *parent : block).kept.text(stored::xref_path).value_or("");
}

}  // namespace

BlockNames equal_blocks(const Document& here, const PresentNames& present, const Origin& origin,
                        const NamedBlocks& coming, std::span<const Layer> their_layers) {
    BlockNames equal;
    ComparableTexts of_ours(here.layers), of_theirs(their_layers, &equal);
    const auto shows_new = [&](const Entity& entity) {
        const Insert* inside = entity.as<Insert>();
        return inside && coming.contains(inside->name.view()) &&
               !equal.contains(inside->name.view());
    };
    BlockMap shown;
    for (const auto& [name, block] : coming) shown.put(name, *origin.blocks.shared(name));
    // Compares the innermost blocks first. Two blocks are equal only if they refer to equal blocks,
    // which may have different names in the two drawings. So `equal` must already have the names of
    // the inner blocks.
    for (const BlockMap::Entry* entry : blocks::innermost_first(shown)) {
        const Block& theirs = coming.find(entry->name)->second;
        if (std::ranges::any_of(theirs.entities, shows_new)) continue;
        const auto serves = [&](const std::string& candidate) {
            const Block& ours = *here.blocks.find(candidate);
            return candidate != origin.edited_block &&
                   here.unit_factor(ours) == here.unit_factor(theirs) &&
                   attached_file(here.blocks, ours) == attached_file(origin.blocks, theirs) &&
                   look_alike(ours, of_ours, theirs, of_theirs);
        };
        const std::vector<std::string> related = present.related(entry->name);
        const auto found = std::ranges::find_if(related, serves);
        if (found != related.end()) equal.emplace(entry->name, *found);
    }
    return equal;
}

bool is_unchanged(const Document& here, const Origin& origin, std::string_view name) {
    const Shared<Block>*ours = here.blocks.shared(name), *theirs = origin.blocks.shared(name);
    if (!ours || !theirs) return false;
    if (ours->same(*theirs)) return true;
    ComparableTexts of_ours(here.layers), of_theirs(origin.layers);
    return look_alike(**ours, of_ours, **theirs, of_theirs);
}

}  // namespace quv::commands
