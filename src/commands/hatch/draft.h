#pragma once

#include "base/cached.h"
#include "commands/command.h"
#include "display/scene/block_contents.h"
#include "display/search/area_list.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// The areas that the user has picked in HATCH or BOUNDARY. The command makes a hatch or polylines
/// from them.
class AreaDraft {
  public:
    enum class Makes : std::uint8_t { Hatch, Outlines };
    AreaDraft(Makes makes, HatchSettings settings);
    AreaDraft(const AreaDraft&) = delete;

    HatchSettings settings;
    BlockContents blocks;  // cache for the search for areas
    bool makes_hatch() const { return makes_ == Makes::Hatch; }

    bool empty() const { return areas_.empty(); }
    /// Adds an area that the user has picked. Returns false if the area is part of the hatch
    /// already.
    bool add_picked(const Answer& a, hatch::Boundary area);
    void add_selected(const Answer& a, std::vector<hatch::Loop> outlines);
    void drop_last(const Answer& a);
    /// Removes the picked area that contains a point. Returns false if no area contains the point.
    bool drop_at(const Answer& a, P point);

    /// Returns the objects that the command makes: one hatch over all areas for HATCH, or a
    /// polyline along each boundary for BOUNDARY. They get the current layer, and the current
    /// colour unless `settings` has another colour for the hatch.
    std::vector<Entity> make(const Answer& a);
    /// Returns `prompt` with a preview of the objects that the command makes. While this prompt
    /// waits, the user can also change the settings of a hatch.
    Prompt over(Prompt prompt);

  private:
    struct Part {
        hatch::Boundary area;
        /// Whether this part consists of the outlines of selected objects. Otherwise the user has
        /// picked an area by a point.
        bool selected;
        /// The draw order that a hatch needs to cover the fills below this area. Absent if no fills
        /// lie below.
        std::optional<std::int32_t> order;
    };
    void add(const Answer& a, hatch::Boundary area, bool selected);
    void follow(const Answer& a);
    void take_looks(const Answer& a);
    std::vector<Entity> objects() const;
    std::int32_t draw_order(const Document& document) const;

    Makes makes_;
    std::vector<Part> areas_;
    std::vector<hatch::Loop> loops_;  // boundaries of all areas
    Entity like_;                     // template with the layer and colour of new objects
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
