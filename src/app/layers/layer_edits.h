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

// The one set of layer edits, for tables, cards, lists and menus. Each is a step of
// UNDO. What is refused changes nothing.
namespace layers {

/// What a click turns in a layer.
struct Toggle {
    std::string_view title;
    bool Layer::*flag;          // null: whether new viewports freeze it
    std::string_view switches;  // where one tooltip serves both states
    struct Look {
        std::string_view icon, tooltip;
        bool faint = false;  // where the icons of both states differ little
    } set, clear;

    bool is_set(const Layer& layer) const;
    void put(Layer& layer, bool on) const;
};
enum Toggles : std::uint8_t { On, Freeze, Lock, Plot, NewVpFreeze };
extern const std::array<Toggle, 5> toggles;

/// The current layer is never frozen.
bool can_turn(const Document& document, std::size_t layer, const Toggle& toggle);
Outcome turn(App& app, std::size_t layer, const Toggle& toggle,
             std::string_view step = "Layer properties");
/// Several at once, without those that can't be.
void put(App& app, const std::vector<std::size_t>& chosen, const Toggle& toggle, bool on);

/// The viewport in which layers can be frozen by themselves: the one that is edited, or
/// the sheet's active one. Null in model space.
const Viewport* active_viewport(const Drawing& drawing);
void freeze_in_viewport(App& app, const std::vector<std::size_t>& chosen, bool frozen);

Outcome make_current(App& app, std::size_t layer);
/// The same without a step of UNDO, as one chooses a pen. What is selected stays where it is.
Outcome draw_on(App& app, std::size_t layer);
/// Whatever its new name is. Reload finds the layers of attached drawings by their names.
Outcome may_be_renamed(const Document& document, std::size_t layer);
Outcome rename(App& app, std::size_t layer, std::string_view typed,
               std::optional<EditRun> run = {});
/// Colour, linetype and whatever else needs no check.
void change(App& app, const std::vector<std::size_t>& chosen,
            const std::function<void(Layer&)>& change, std::optional<EditRun> run = {});

/// The place of a new one, named by the first free number.
struct NewLayer {
    std::size_t first_number = 1;
    bool current = false;
    bool frozen_in_viewports = false;
    std::optional<EditRun> run = {};
};
std::size_t add(App& app, const NewLayer& wanted = {});
/// LAYDEL. It tells what it has deleted, and what stays.
void erase(App& app, const std::vector<std::size_t>& chosen);

/// Says in the messages why something was refused.
void tell(App& app, const Outcome& outcome);

/// Those with objects that show somewhere in the drawing.
std::vector<bool> in_use(App& app);

}  // namespace layers
}  // namespace quv
