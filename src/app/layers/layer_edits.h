#pragma once

#include <array>
#include <cstddef>
#include <cstdint>
#include <functional>
#include <optional>
#include <string>
#include <string_view>
#include <vector>

#include "base/result.h"
#include "model/edit.h"

namespace quv {

class App;
struct Drawing;

// Edits of layers, which the layer manager, the layer cards, lists and menus share. Each edit is
// one step of UNDO. If an edit is refused, it changes nothing and returns the reason.
namespace layers {

/// A property of layers that is on or off and changes with a click, such as "Lock".
struct Toggle {
    std::string_view title;
    /// The member of `Layer` that has the property. Null for "New VP Freeze", which is stored as a
    /// setting of the layer.
    bool Layer::*flag;
    /// The tooltip for lists that show one text for both states, such as "Lock or unlock".
    std::string_view shared_tooltip;
    struct Look {
        std::string_view icon, tooltip;
        /// Whether the icon is drawn paler than the others. Only the open lock is drawn so, since
        /// it looks much like the closed one.
        bool faint = false;
    } set, clear;

    bool is_set(const Layer& layer) const;
    void put(Layer& layer, bool on) const;
};
enum Toggles : std::uint8_t { On, Freeze, Lock, Plot, NewVpFreeze };
extern const std::array<Toggle, 5> toggles;

/// Whether a click can turn the property on or off. The answer is false only for freezing the
/// current layer.
bool can_turn(const Document& document, std::size_t layer, const Toggle& toggle);
Outcome turn(App& app, std::size_t layer, const Toggle& toggle,
             std::string_view step = "Layer properties");
/// Turns a property on or off for several layers. Leaves out the current layer if that would freeze
/// it.
void set_for_all(App& app, const std::vector<std::size_t>& chosen, const Toggle& toggle, bool on);

/// Returns the viewport in which layers can be frozen without freezing them elsewhere: the viewport
/// that is being edited, or else the active one of the sheet. Returns null in model space.
const Viewport* active_viewport(const Drawing& drawing);
void freeze_in_viewport(App& app, const std::vector<std::size_t>& chosen, bool frozen);

Outcome make_current(App& app, std::size_t layer);
/// Makes a layer the current one without a step of UNDO. Selected objects stay on their layers.
Outcome draw_on(App& app, std::size_t layer);
/// Whether a layer can get another name. A layer of an attached drawing can't: when that drawing is
/// loaded again, its layers are found by their names.
Outcome may_be_renamed(const Document& document, std::size_t layer);
Outcome rename(App& app, std::size_t layer, std::string_view typed,
               std::optional<EditRun> run = {});
/// Changes properties that need no check, such as colour and linetype.
void change(App& app, const std::vector<std::size_t>& chosen,
            const std::function<void(Layer&)>& change, std::optional<EditRun> run = {});

/// How `add` makes a layer. Its name is "Layer" with the first free number from `first_number` on.
struct NewLayer {
    std::size_t first_number = 1;
    bool current = false;
    bool frozen_in_viewports = false;
    std::optional<EditRun> run = {};
};
/// Adds a layer. Returns its index, or nothing if the edit has failed, such as for lack of memory.
std::optional<std::size_t> add(App& app, const NewLayer& wanted = {});
/// Carries out LAYDEL for these layers, and logs which ones were deleted and which ones stay.
void erase(App& app, const std::vector<std::size_t>& chosen);

/// Logs the reason if an edit of layers was refused.
void log_refusal(App& app, const Outcome& outcome);

/// Returns for each layer whether it has an object that can be visible somewhere in the drawing.
std::vector<bool> in_use(App& app);

}  // namespace layers
}  // namespace quv
