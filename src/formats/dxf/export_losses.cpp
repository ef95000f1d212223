#include <array>
#include <cmath>

#include "base/text.h"
#include "display/hatch/hatch.h"
#include "display/tess/curves.h"
#include "display/tess/tess.h"
#include "formats/dxf/dxf.h"
#include "model/blocks/shown_blocks.h"
#include "model/constraints/constraints.h"
#include "model/every_entity.h"
#include "model/stored_names.h"

// Tells the user what an export to DXF release 12 loses.
namespace quv::io_dxf {
namespace {

// --- what release 12 cannot hold -------------------------------------------

bool has_own_lineweight(const Entity& entity) {
    return entity.lw != lineweight::by_layer && entity.lw != lineweight::standard;
}

template <class Item>
bool has_true_color(const Item& item) {
    return item.color.kind() == Color::Kind::Rgb;
}

bool is_transparent(const Layer& layer) {
    const double percent = std::clamp(layer.kept.number("transparency").value_or(0), 0.0, 90.0);
    return std::round(255 * (1 - percent / 100)) != 255;
}

bool is_array(const Entity& entity) {
    const Insert* insert = entity.as<Insert>();
    return insert && insert->arr;
}

bool has_external_block(const Document& document) {
    return std::any_of(document.blocks.begin(), document.blocks.end(),
                       [](const auto& entry) { return entry.block->kept.has(stored::xref_path); });
}

/// Whether the model has block references that quvCAD hides, but other programs will show in part.
/// quvCAD hides a whole block reference if its layer is off. Other programs still show the objects
/// of the block that lie on other layers.
bool hides_blocks(const Document& document) {
    Document model = document;
    model.layouts.clear();
    return !layers_hiding_blocks(model).empty();
}

/// Something that an export loses, with the tests that find it. `text` is shown to the user if one
/// of the tests holds for an object, a layer or the drawing.
struct Loss {
    std::string_view text;
    bool (*entity)(const Entity&) = nullptr;
    bool (*layer)(const Layer&) = nullptr;
    bool (*drawing)(const Document&) = nullptr;
};
constexpr std::array losses{
    Loss{"lineweights", has_own_lineweight,
         [](const Layer& layer) { return layer.lineweight != lineweight::standard; }},
    Loss{"true colors (they become the nearest index color)", has_true_color<Entity>,
         has_true_color<Layer>},
    Loss{"layer plot settings", nullptr, [](const Layer& layer) { return !layer.plot; }},
    Loss{"object transparency",
         [](const Entity& entity) { return entity.object_transparency().has_value(); }},
    Loss{"layer transparency", nullptr, is_transparent},
    Loss{
        "hatch transparency",
        [](const Entity& entity) { return entity.hatch() && hatch::opacity(*entity.hatch()) < 1; }},
    Loss{"wipeouts (the objects behind them become visible)",
         [](const Entity& entity) { return entity.as<Wipeout>() != nullptr; }},
    Loss{"associative arrays (expanded into individual inserts)", is_array},
    Loss{"dimensional and geometric constraints", nullptr, nullptr,
         [](const Document& document) {
             const auto constraints = constraints::read_list(document.settings);
             return !constraints || !constraints->empty();
         }},
    Loss{"unbounded construction lines and rays (saved as finite segments)",
         [](const Entity& entity) { return entity.is_construction_line(); }},
    Loss{"external reference links (cached geometry only)", nullptr, nullptr, has_external_block},
    Loss{"hatch patterns with too many lines (they become plain fills)", nullptr, nullptr,
         simplifies_hatches},
    Loss{"annotative scaling",
         [](const Entity& entity) { return entity.anno_scales().has_value(); }},
    Loss{"object hiding (hidden objects become visible)",
         [](const Entity& entity) { return entity.hidden == Entity::Hidden; }},
    Loss{"hiding of blocks on layers that are off (parts of them become visible)", nullptr, nullptr,
         hides_blocks},
};

/// Whether an export turns an object into simpler ones, as it does with splines. Multiline texts
/// count, too: they lose their wrapping.
bool is_advanced(const Entity& entity) {
    switch (entity.kind()) {
        case GeomKind::Line:
        case GeomKind::Circle:
        case GeomKind::Arc:
        case GeomKind::Pline:
        case GeomKind::Point:
        case GeomKind::Insert:
        case GeomKind::Solid:
            return false;
        case GeomKind::Text:
            return entity.as<Text>()->multiline();
        default:
            return true;
    }
}

/// Whether a wide polyline has dashes in other programs. quvCAD shows it solid, whatever its
/// linetype is. Polylines that take their linetype from a block reference don't count. They are
/// mostly small, such as the ends of dimension lines.
bool is_dashed_elsewhere(const Entity& entity, std::span<const Layer> layers, bool in_block) {
    if (!entity.as<Pline>() || !(tess::half_width(entity.props) > 0)) return false;
    constexpr std::uint8_t of_reference = 255;
    const std::uint8_t pattern = tess::resolve_line_style(entity, layers, in_block).pattern;
    return pattern != 0 && pattern != of_reference;
}

struct Findings {
    std::array<bool, losses.size()> lost{};
    bool advanced = false, dashed_elsewhere = false;

    void look_at(const Entity& entity, std::span<const Layer> layers, bool in_block) {
        advanced = advanced || is_advanced(entity);
        dashed_elsewhere = dashed_elsewhere || is_dashed_elsewhere(entity, layers, in_block);
        for (std::size_t i = 0; i < losses.size(); ++i) {
            if (!lost[i] && losses[i].entity) lost[i] = losses[i].entity(entity);
        }
    }
    void add(const Findings& more) {
        advanced = advanced || more.advanced;
        dashed_elsewhere = dashed_elsewhere || more.dashed_elsewhere;
        for (std::size_t i = 0; i < losses.size(); ++i) lost[i] = lost[i] || more.lost[i];
    }
};

Findings look_over(const Document& document) {
    Findings found;
    for (std::size_t i = 0; i < losses.size(); ++i) {
        const Loss& loss = losses[i];
        found.lost[i] =
            (loss.drawing && loss.drawing(document)) ||
            (loss.layer && std::any_of(document.layers.begin(), document.layers.end(), loss.layer));
    }
    const auto look = [&](const Entity& entity, const EntitySpan& span, Findings& found) {
        if (span.in == EntitySpan::In::Sheet) return;
        found.look_at(entity, document.layers, span.in == EntitySpan::In::Block);
    };
    for (const Findings& some : look_through<Findings>(document, look)) found.add(some);
    return found;
}

/// Joins items to a list such as "a", "a and b" or "a, b and c".
std::string enumerate(std::vector<std::string> items) {
    const std::string last = items.back();
    items.pop_back();
    return items.empty() ? last : join(items, ", ") + " and " + last;
}

}  // namespace

std::optional<std::string> export_loss_notice(const Document& document) {
    const Findings found = look_over(document);
    std::vector<std::string> lost;
    for (std::size_t i = 0; i < losses.size(); ++i) {
        if (found.lost[i]) lost.emplace_back(losses[i].text);
    }
    std::vector<std::string> sentences;
    if (!document.layouts.empty()) {
        sentences.push_back("exports model space only and omits every layout and viewport");
    }
    if (found.advanced) {
        sentences.push_back(
            "converts advanced objects to basic geometry, so dimensions, hatches and splines lose "
            "their editable definitions");
    }
    if (!lost.empty()) sentences.push_back("drops " + enumerate(std::move(lost)));
    if (found.dashed_elsewhere)
        sentences.push_back("shows some wide polylines dashed that are solid here");
    if (sentences.empty()) return {};
    return message("This R12 DXF export {}. Keep a .quvcad copy. Continue?",
                   join(sentences, ". It also "));
}

}  // namespace quv::io_dxf
