#pragma once

#include <array>
#include <limits>
#include <optional>
#include <span>
#include <string>
#include <string_view>
#include <unordered_map>
#include <vector>

#include "model/document.h"
#include "model/styles/dim_style.h"

// All settings of a drawing that say how its objects look. They are read once for each pass that
// shows, exports or searches the drawing.
namespace quv {

enum class PointStyle : std::uint8_t { Dot, Cross, X, Circle, Square };
/// Names of the point styles in settings, in the order of `PointStyle`.
inline constexpr std::array<std::string_view, 5> point_style_names{"dot", "cross", "x", "circle",
                                                                   "square"};
/// Returns the point style of this name; Cross for an unknown name.
PointStyle point_style_named(std::string_view name);

/// Returns the font of the current text style. Texts that name no style of the drawing have it,
/// too.
std::string_view current_text_font(const Props& settings);

class TessCache;

/// Toggles in the status bar that change what is drawn.
struct DisplayToggles {
    bool transparency = false;
    friend bool operator==(const DisplayToggles&, const DisplayToggles&) = default;
};

/// The styles of a drawing, and all else that is needed to show its objects. It refers to the
/// layers and blocks of the document, so the document must neither change nor be destroyed while
/// this is in use.
struct StyleContext {
    DimStyle current_dim_style;
    std::unordered_map<std::string, DimStyle> dim_styles;
    LayerSet hidden_layers;
    SharedText current_font;
    std::unordered_map<std::string, SharedText> text_fonts;  // fonts by the names of text styles
    std::span<const Layer> layers;
    const BlockMap* blocks = nullptr;
    double anno_scale = 1;
    bool all_anno_scales = true;
    double unit_factor = 1;  // millimetres per unit in which the objects count; 1 on paper
    /// Millimetres per unit of the drawing, also on paper. Dimension styles and most blocks count
    /// in this unit.
    double drawing_unit_factor = 1;
    PointStyle point_style = PointStyle::Cross;
    double point_size = 8;
    TessCache* cache = nullptr;
    bool plotting = false;
    /// Hatches with more strokes than this are filled instead. Plots and exports set it to limit
    /// the size of their files.
    double largest_pattern = std::numeric_limits<double>::infinity();
    DisplayToggles toggles;

    static StyleContext from_document(const Document& document, TessCache* cache,
                                      DisplayToggles toggles = {});

    /// Returns how many millimetres one unit of the objects in a block is.
    double unit_factor_in(const Block& block) const;

    bool is_visible(const Entity& entity) const;
    /// Whether an object of a block shows. Layer "0" stands for the layer of the block reference,
    /// so an object on it shows even if layer "0" is off. With `in_any_view`, layers that are
    /// hidden only in the current view count as shown.
    bool shows_in_block(const Entity& entity, bool in_any_view = false) const;
    DimStyle dim_style(const Dim& dim) const;
    SharedText text_font(const Entity& entity) const;

    /// Returns the factor by which the stored sizes of an entity, such as its text height, are
    /// multiplied to show it; 1 if the entity isn't annotative. Returns nothing if it doesn't show
    /// at the current annotation scale.
    std::optional<double> annotation_factor(const Entity& entity) const;
    /// An entity as it shows at the current annotation scale: unchanged, as a scaled copy, or not
    /// at all.
    struct Variant {
        const Entity* entity = nullptr;  // the entity to draw; null if it doesn't show
        std::optional<Entity> copy;      // the scaled copy, to which `entity` then points
        Variant() = default;
        Variant(const Variant&) = delete;
        Variant& operator=(const Variant&) = delete;
    };
    /// Finds out how an entity shows at the current annotation scale.
    void annotative_variant(const Entity& entity, Variant& variant) const;
    /// Returns a copy of an annotative entity with the sizes that it shows at this scale. The copy
    /// isn't annotative.
    Entity shown_at(const Entity& entity, double scale) const;
    /// Returns the factor from a dimension's own text height to the number that is stored for it.
    /// For annotative dimensions, that is the height on paper at their first annotation scale; for
    /// all others the factor is 1.
    double own_height_factor(const Entity& entity) const;
};

/// The styles for the objects of a block. These may count in another unit than the objects around
/// the block reference.
class BlockStyles {
  public:
    BlockStyles(const Block& block, const StyleContext& around);
    const StyleContext& operator*() const { return own_ ? *own_ : around_; }
    const StyleContext* operator->() const { return &**this; }

  private:
    const StyleContext& around_;
    std::optional<StyleContext> own_;
};

/// Multiplies the sizes of an object that depend on the annotation scale, such as its text height.
void scale_annotation(Geom& geom, double factor);
/// Multiplies the text height of a dimension, if it has one of its own.
void scale_own_height(Geom& geom, double factor);

}  // namespace quv
