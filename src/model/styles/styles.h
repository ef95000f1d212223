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

// Collects all settings of a drawing that determine how its objects look. The settings are read
// once each time the drawing is displayed, exported or searched.
namespace quv {

enum class PointStyle : std::uint8_t { Dot, Cross, X, Circle, Square };
/// Names of the point styles in settings, in the order of `PointStyle`.
inline constexpr std::array<std::string_view, 5> point_style_names{"dot", "cross", "x", "circle",
                                                                   "square"};
/// Returns the point style of this name; Cross for an unknown name.
PointStyle point_style_named(std::string_view name);

/// Returns the font of the current text style. Texts have this font, too, if their style doesn't
/// exist in the drawing.
std::string_view current_text_font(const Props& settings);

class TessCache;

/// Toggles in the status bar that change what is drawn.
struct DisplayToggles {
    bool transparency = false;
    friend bool operator==(const DisplayToggles&, const DisplayToggles&) = default;
};

/// The styles of a drawing, and everything else that is needed to draw its objects. A context
/// refers to the layers and blocks of the document. So the document must neither change nor be
/// destroyed while the context is in use.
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
    double unit_factor = 1;  // length of the objects' unit in millimetres; 1 on paper
    /// Length of the drawing's unit in millimetres: 25.4 for inches. Unlike `unit_factor`, it
    /// doesn't become 1 on paper. Lengths in dimension styles and in most blocks are in this unit.
    double drawing_unit_factor = 1;
    PointStyle point_style = PointStyle::Cross;
    double point_size = 8;
    TessCache* cache = nullptr;
    bool plotting = false;
    /// Hatches with more strokes than this are filled instead. Plots and exports set a limit to
    /// keep their files small.
    double largest_pattern = std::numeric_limits<double>::infinity();
    DisplayToggles toggles;

    static StyleContext from_document(const Document& document, TessCache* cache,
                                      DisplayToggles toggles = {});

    /// Returns the length in millimetres of the unit in which the objects of a block are drawn.
    double unit_factor_in(const Block& block) const;

    bool is_visible(const Entity& entity) const;
    /// Whether an object of a block is visible. In a block, layer "0" stands for the layer of the
    /// block reference, so objects on layer "0" are visible even if layer "0" itself is off. If
    /// `in_any_view` is true, layers that are hidden only in the current view count as visible.
    bool shows_in_block(const Entity& entity, bool in_any_view = false) const;
    DimStyle dim_style(const Dim& dim) const;
    SharedText text_font(const Entity& entity) const;

    /// Returns the factor by which the stored sizes of an entity, such as its text height, are
    /// multiplied to draw the entity. The factor is 1 if the entity isn't annotative. Returns
    /// nothing if the entity is invisible at the current annotation scale.
    std::optional<double> annotation_factor(const Entity& entity) const;
    /// The form in which an entity is drawn at the current annotation scale: unchanged, as a scaled
    /// copy, or not at all.
    struct Variant {
        const Entity* entity = nullptr;  // the entity to draw; null if it is invisible
        std::optional<Entity> copy;      // a scaled copy of the entity, if it is drawn instead
        Variant() = default;
        Variant(const Variant&) = delete;
        Variant& operator=(const Variant&) = delete;
    };
    /// Determines how an entity is drawn at the current annotation scale, and stores this in
    /// `variant`.
    void annotative_variant(const Entity& entity, Variant& variant) const;
    /// Returns a copy of an annotative entity, with the sizes that the entity has at this
    /// annotation scale. The copy isn't annotative.
    Entity shown_at(const Entity& entity, double scale) const;
    /// Returns the factor from a dimension's own text height, as it is in the drawing, to the
    /// number that is stored. An annotative dimension stores its height on paper: at the scale
    /// 1:50, 125 mm in the drawing are stored as 2.5, so the factor is 0.02. If the dimension has
    /// several annotation scales, the first one counts. For all other dimensions the factor is 1.
    double stored_height_factor(const Entity& entity) const;
};

/// The styles for the objects of a block. The lengths of these objects may be in another unit than
/// those of the objects around the block reference.
class BlockStyles {
  public:
    BlockStyles(const Block& block, const StyleContext& around);
    const StyleContext& operator*() const { return own_ ? *own_ : around_; }
    const StyleContext* operator->() const { return &**this; }

  private:
    const StyleContext& around_;
    std::optional<StyleContext> own_;
};

/// Multiplies all sizes of an object that depend on the annotation scale, such as its text height.
void scale_annotation(Geom& geom, double factor);
/// Multiplies the text height of a dimension, if it has one of its own.
void scale_own_height(Geom& geom, double factor);

}  // namespace quv
