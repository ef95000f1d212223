/*
 * Collects areas and turns them into new entities. A change to the list of parts goes through
 * `follow`, which counts the change, merges the loops of all parts again and refreshes the
 * template entity. `objects` then works from these members alone and needs no Answer, so the
 * preview can call it while a prompt waits. The preview is cached under the settings and the
 * change count, so a new setting rebuilds it as well as a new area.
 */
#include "commands/hatch/draft.h"

#include <algorithm>

#include "base/numbers.h"
#include "display/search/order_on_fills.h"
#include "display/tess/unit.h"

namespace quv::commands {

AreaDraft::AreaDraft(Makes makes, HatchSettings settings)
    : settings(std::move(settings)), makes_(makes) {}

bool AreaDraft::add_picked(const Answer& a, hatch::Boundary area) {
    if (hatch::is_included(loops_, area)) return false;
    add(a, std::move(area), false);
    return true;
}

void AreaDraft::add_selected(const Answer& a, std::vector<hatch::Loop> outlines) {
    add(a, {std::move(outlines)}, true);
}

void AreaDraft::add(const Answer& a, hatch::Boundary area, bool selected) {
    std::optional<std::int32_t> order;
    if (makes_hatch())
        order = hatch::order_on_fills({a.document(), a.here().scene, blocks}, area.loops);
    areas_.push_back({std::move(area), selected, order});
    follow(a);
}

void AreaDraft::drop_last(const Answer& a) {
    if (empty()) return;
    areas_.pop_back();
    follow(a);
}

bool AreaDraft::drop_at(const Answer& a, P point) {
    const auto found = std::ranges::find_if(areas_, [&](const Part& part) {
        return hatch::loop_at_point(part.area.loops, point).has_value();
    });
    if (found == areas_.end()) return false;
    areas_.erase(found);
    follow(a);
    return true;
}

/// Returns the draw order of the new hatch. If any of its areas lies on fills, the hatch covers
/// these fills. Otherwise the hatch lies below all other objects.
std::int32_t AreaDraft::draw_order(const Document& document) const {
    // An empty optional compares less than any number, so parts without fills do not count: no
    // order, 4 and 2 give 4.
    std::optional<std::int32_t> highest;
    for (const Part& part : areas_) highest = std::max(highest, part.order);
    if (highest) return *highest;
    if (document.entities.live_count() == 0) return 0;
    // Subtracts in double, because the lowest order may already be the smallest std::int32_t. A
    // lowest order of 0 gives -1.
    return saturate<std::int32_t>(static_cast<double>(document.draw_orders().first) - 1);
}

void AreaDraft::follow(const Answer& a) {
    ++changes_;
    // Merged loops do not tell which part they came from, so after a removal they can only be
    // rebuilt from the remaining parts.
    loops_.clear();
    for (const auto& [area, selected, order] : areas_) {
        if (makes_hatch() && !selected) {
            hatch::add_area(loops_, area);
        } else {
            hatch::add_outlines(loops_, area.loops, area.tolerance);
        }
    }
    take_looks(a);
}

void AreaDraft::take_looks(const Answer& a) {
    like_ = a.edit().new_entity(Other{});
    if (makes_hatch()) like_.dorder = draw_order(a.document());
    annotation_scale_ = a.document().annotation_scale();
    unit_factor_ = a.document().unit_factor();
}

std::vector<Entity> AreaDraft::make(const Answer& a) {
    take_looks(a);  // the current layer or scale may have changed
    return objects();
}

std::vector<Entity> AreaDraft::objects() const {
    std::vector<Entity> made;
    if (loops_.empty()) return made;
    if (!makes_hatch()) {
        for (const hatch::Loop& loop : loops_)
            made.push_back(like_.with_geom(Pline{loop, {}, true}));
        return made;
    }
    Entity entity = like_;
    if (settings.color) entity.color = *settings.color;
    if (settings.annotative) entity.set_anno_scales(std::vector{annotation_scale_});
    entity.geom = Shared<Hatch>(settings.to_hatch(loops_));
    const double unit = tess::unit_in_scale(entity, unit_factor_);
    // Changes the scale in the new entity only. `settings` keeps the scale that the user entered,
    // so repeated previews do not multiply it again.
    std::get<Shared<Hatch>>(entity.geom).edit().scale *= unit;
    made.push_back(std::move(entity));
    return made;
}

Prompt AreaDraft::over(Prompt prompt) {
    if (makes_hatch()) prompt.hatch_options = &settings;
    prompt.enter_adds_preview = true;
    prompt.shows_as_drawn = !empty();
    // The callback holds `this`, so the draft must stay alive as long as the prompt.
    prompt.new_objects = [this] {
        return shown_.get({settings, changes_}, [&] { return Shared(objects()); });
    };
    return prompt;
}

}  // namespace quv::commands
