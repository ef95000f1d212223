#include "display/scene/viewport_scenes.h"

#include <algorithm>

namespace quv {

ViewportScenes::Known& ViewportScenes::known(const SceneLook& look) {
    const auto found =
        std::ranges::find(known_, look, [](const auto& known) { return known->look; });
    if (found != known_.end()) return **found;
    known_.push_back(std::make_unique<Known>());
    known_.back()->look = look;
    return *known_.back();
}

std::vector<const Scene*> ViewportScenes::all() const {
    std::vector<const Scene*> scenes;
    for (const auto& known : known_) scenes.push_back(&known->scene);
    return scenes;
}

/// Destroys scenes that no viewport needs any more, because each viewport now has other hidden
/// layers or another annotation scale. Keeps the last two of them. They may soon be needed again,
/// for instance when the user hides a layer and shows it again.
void ViewportScenes::forget_old() {
    constexpr std::size_t most_unwanted = 2;
    std::ranges::stable_sort(known_, std::greater<>(),
                             [](const auto& known) { return known->asked; });
    const auto wanted =
        std::ranges::count(known_, calls_, [](const auto& known) { return known->asked; });
    known_.resize(std::min(known_.size(), static_cast<std::size_t>(wanted) + most_unwanted));
}

std::vector<Scene*> ViewportScenes::of(Scene& model, const std::vector<SceneLook>& looks) {
    ++calls_;
    std::vector<Scene*> scenes;
    for (const SceneLook& look : looks) {
        Known& known = this->known(look);
        known.scene.show_as(model, look, all());
        known.asked = calls_;
        scenes.push_back(known.scene.shares_all_with(model) ? &model : &known.scene);
    }
    forget_old();
    return scenes;
}

void ViewportScenes::change_look(Scene& model, const Document& document, DisplayToggles toggles) {
    Known& before = known(model.look());
    before.scene.show_as(model, model.look(), all());
    before.asked = calls_;
    model.change_look(document, all(), toggles);
}

}  // namespace quv
