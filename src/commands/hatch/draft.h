#pragma once

#include "base/cached.h"
#include "commands/command.h"
#include "display/scene/block_contents.h"
#include "display/search/area_list.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// The areas that the user has picked in HATCH or BOUNDARY, and the objects that the command will
/// make from them.
class AreaDraft {
  public:
    enum class Makes : std::uint8_t { Hatch, Outlines };
    AreaDraft(Makes makes, HatchSettings settings);
    AreaDraft(const AreaDraft&) = delete;

    HatchSettings settings;
    BlockContents blocks;  // speeds up the search for areas
    bool makes_hatch() const { return makes_ == Makes::Hatch; }

    bool empty() const { return areas_.empty(); }
    /// Adds a picked area. Returns false if it is included already.
    bool add_picked(const Answer& a, hatch::Boundary area);
    void add_selected(const Answer& a, std::vector<hatch::Loop> outlines);
    void drop_last(const Answer& a);
    /// Removes the area in which a point lies. Returns false if there is none.
    bool drop_at(const Answer& a, P point);

    /// Returns the hatch over all areas, or the polylines around them. They get the present layer
    /// and colour for new objects.
    std::vector<Entity> make(const Answer& a);
    /// Lets a prompt preview the hatch or the polylines. The user can also change the settings of
    /// the hatch while the prompt waits.
    Prompt over(Prompt prompt);

  private:
    struct Part {
        hatch::Boundary area;
        /// Whether the loops are outlines of selected objects, and not a picked area.
        bool selected;
        /// Draw order above the fills on which the area lies, if it lies on any.
        std::optional<std::int32_t> order;
    };
    void add(const Answer& a, hatch::Boundary area, bool selected);
    void follow(const Answer& a);
    void take_looks(const Answer& a);
    std::vector<Entity> objects() const;
    std::int32_t draw_order(const Document& document) const;

    Makes makes_;
    std::vector<Part> areas_;
    std::vector<hatch::Loop> loops_;  // loops of all areas
    Entity like_;                     // has the layer and colour of new objects
    double annotation_scale_ = 1, unit_factor_ = 1;

    struct Key {
        HatchSettings settings;
        std::size_t changes;
        friend bool operator==(const Key&, const Key&) = default;
    };
    Cached<Key, Shared<std::vector<Entity>>> shown_;
    std::size_t changes_ = 0;
};

}  // namespace quv::commands
