#pragma once

#include "base/cached.h"
#include "commands/command.h"
#include "display/scene/block_contents.h"
#include "display/search/area_list.h"
#include "model/styles/hatch_settings.h"

namespace quv::commands {

/// The areas that HATCH or BOUNDARY has collected, and what becomes of them.
class AreaDraft {
  public:
    enum class Makes : std::uint8_t { Hatch, Outlines };
    AreaDraft(Makes makes, HatchSettings settings);
    AreaDraft(const AreaDraft&) = delete;

    HatchSettings settings;
    BlockContents blocks;  // as the first click has found them
    bool makes_hatch() const { return makes_ == Makes::Hatch; }

    bool empty() const { return areas_.empty(); }
    /// False when the picked area is there.
    bool add_picked(const Answer& a, hatch::Boundary area);
    void add_selected(const Answer& a, std::vector<hatch::Loop> outlines);
    void drop_last(const Answer& a);
    /// Whether there was an area.
    bool drop_at(const Answer& a, P point);

    /// The hatch over all areas, or the polylines around them, like any new objects now.
    std::vector<Entity> make(const Answer& a);
    /// The prompt shows them meanwhile, and lends out the settings of a hatch.
    Prompt over(Prompt prompt);

  private:
    struct Part {
        hatch::Boundary area;
        bool selected;                      // the outlines of objects, rather than a picked area
        std::optional<std::int32_t> order;  // in which it lies on fills
    };
    void add(const Answer& a, hatch::Boundary area, bool selected);
    void follow(const Answer& a);
    void take_looks(const Answer& a);
    std::vector<Entity> objects() const;
    std::int32_t draw_order(const Document& document) const;

    Makes makes_;
    std::vector<Part> areas_;
    std::vector<hatch::Loop> loops_;  // of all areas together
    Entity like_;                     // with the looks of a new object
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
