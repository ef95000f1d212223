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

// Text and dimension styles live as named entries in the drawing's settings.
// They are resolved once for each display, export or query pass.
namespace quv {

enum class PointStyle : std::uint8_t { Dot, Cross, X, Circle, Square };
/// As settings name them, in their order.
inline constexpr std::array<std::string_view, 5> point_style_names{"dot", "cross", "x", "circle",
                                                                   "square"};
/// A cross for any other name.
PointStyle point_style_named(std::string_view name);

/// The font of texts without a style of the drawing.
std::string_view current_text_font(const Props& settings);

class TessCache;

/// Status-bar toggles that change what is drawn.
struct DisplayToggles {
    bool transparency = false;
    friend bool operator==(const DisplayToggles&, const DisplayToggles&) = default;
};

/// The drawing's styles, resolved. It refers to the document's layers and
/// blocks, so the document must neither change nor end while it is in use.
struct StyleContext {
    DimStyle current_dim_style;
    std::unordered_map<std::string, DimStyle> dim_styles;
    LayerSet hidden_layers;
    SharedText current_font;
    std::unordered_map<std::string, SharedText> text_fonts;  // by style name
    std::span<const Layer> layers;
    const BlockMap* blocks = nullptr;
    double anno_scale = 1;
    bool all_anno_scales = true;
    double unit_factor = 1;  // millimetres per unit of the objects; 1 on paper
    /// The same of the drawing, in whose unit dimension styles and most blocks count.
    double drawing_unit_factor = 1;
    PointStyle point_style = PointStyle::Cross;
    double point_size = 8;
    TessCache* cache = nullptr;
    bool plotting = false;
    /// An output has a limit for all its hatches: those with more strokes are fills there.
    double largest_pattern = std::numeric_limits<double>::infinity();
    DisplayToggles toggles;

    static StyleContext from_document(const Document& document, TessCache* cache,
                                      DisplayToggles toggles = {});

    /// For the objects of a block.
    double unit_factor_in(const Block& block) const;

    bool is_visible(const Entity& entity) const;
    /// The same for an object of a block, where layer "0" stands for that of the reference.
    /// `in_any_view` leaves out what only this view hides.
    bool shows_in_block(const Entity& entity, bool in_any_view = false) const;
    DimStyle dim_style(const Dim& dim) const;
    SharedText text_font(const Entity& entity) const;

    /// By which the sizes of an entity show larger than they are stored; nothing when it
    /// doesn't show at the current annotation scale.
    std::optional<double> annotation_factor(const Entity& entity) const;
    /// How an entity shows at the current annotation scale: as it is, as a
    /// scaled copy, or not at all.
    struct Variant {
        const Entity* entity = nullptr;  // null: not shown
        std::optional<Entity> copy;      // what `entity` points to when scaled
        Variant() = default;
        Variant(const Variant&) = delete;
        Variant& operator=(const Variant&) = delete;
    };
    void annotative_variant(const Entity& entity, Variant& variant) const;
    /// An annotative entity as it shows at one of its scales, and never grows with another one.
    Entity shown_at(const Entity& entity, double scale) const;
    /// By what the own text height of a dimension is multiplied where an annotative one
    /// keeps it: that of its first scale, since all else that it shows grows with the scale.
    double own_height_factor(const Entity& entity) const;
};

/// The styles for the objects of a block, which may count in another unit than what
/// is around them.
class BlockStyles {
  public:
    BlockStyles(const Block& block, const StyleContext& around);
    const StyleContext& operator*() const { return own_ ? *own_ : around_; }
    const StyleContext* operator->() const { return &**this; }

  private:
    const StyleContext& around_;
    std::optional<StyleContext> own_;
};

/// Multiplies the sizes that follow the annotation scale.
void scale_annotation(Geom& geom, double factor);
/// Multiplies the text height that a dimension has of its own.
void scale_own_height(Geom& geom, double factor);

}  // namespace quv
