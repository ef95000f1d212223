#include <algorithm>
#include <array>

#include "base/text.h"
#include "ui/frame/frame.h"
#include "ui/toolkit/toolkit.h"
#include "ui/toolkit/widgets.h"
#include "ui/toolkit/windows.h"

// The panel at the right of the canvas with one of several lists.
namespace quv::ui {
namespace {

constexpr float strip_width = 24, narrowest = 342, widest = 520;

/// Both keep red in the lowest byte.
ImU32 screen_color(Color color) { return IM_COL32_A_MASK | color.resolve_rgb(Color::aci(7)); }

void layer_card(App& app, std::size_t index) {
    const Document& doc = app.space().doc;
    const Layer layer = doc.layers[index];  // a click changes the drawing's own
    const bool is_current = index == doc.current_layer;
    constexpr float height = 34, toggles = 134;
    const ImVec2 at = ImGui::GetCursorScreenPos();
    const float right = at.x + ImGui::GetContentRegionAvail().x;
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    if (is_current) draw.AddRectFilled(at, {right, at.y + height}, theme::selected, 6);
    draw.AddRectFilled({at.x + 8, at.y + 12.5f}, {at.x + 17, at.y + 21.5f},
                       screen_color(layer.color), 2);

    const auto place = [&](float x) { ImGui::SetCursorScreenPos({x, at.y + 4}); };
    place(at.x + 22);
    ImGui::PushClipRect(at, {right - toggles - 4, at.y + height}, true);
    if (button(layer.name, {.style = ButtonLook::Flat, .tooltip = "Make this layer current"})) {
        palettes::make_layer_current(app, index);
    }
    ImGui::PopClipRect();
    const auto toggle = [&](std::string_view shown, bool on, bool Layer::*flag,
                            std::string_view action) {
        const ButtonLook look{.style = ButtonLook::Flat,
                              .size = TextSize::Label,
                              .color = on ? theme::text : theme::disabled,
                              .shown = shown,
                              .tooltip = action};
        if (button(action, look)) palettes::toggle_layer(app, index, flag);
    };
    place(right - toggles);
    toggle(layer.on ? "Visible" : "Hidden", layer.on, &Layer::on,
           layer.on ? "Hide layer" : "Show layer");
    place(right - toggles / 2);
    toggle(layer.locked ? "Locked" : "Unlocked", !layer.locked, &Layer::locked,
           layer.locked ? "Unlock layer" : "Lock layer");
    ImGui::SetCursorScreenPos({at.x, at.y + height + 3});
}

void layer_list(Frame& frame) {
    App& app = frame.app;
    for (std::size_t i = 0; i < app.space().doc.layers.size(); ++i) {
        if (app.palettes.finds(app.space().doc.layers[i].name)) layer_card(app, i);
    }
    const float width = ImGui::GetContentRegionAvail().x;
    if (button("+  New layer", {.width = width, .height = 30})) palettes::add_layer(app);
}

void block_list(Frame& frame) {
    App& app = frame.app;
    const BlockMap blocks = app.space().doc.blocks;
    text("Choose a block, then place it in the drawing.",
         {.size = TextSize::Label, .color = theme::muted});
    if (blocks.empty()) text("No blocks in this drawing.");
    for (const BlockMap::Entry& entry : blocks) {
        if (!app.palettes.finds(entry.name)) continue;
        const float width = ImGui::GetContentRegionAvail().x;
        if (button(entry.name, {.width = width, .height = 31, .shown = "◇   " + entry.name})) {
            palettes::run_with_block(app, "INSERT", entry.name);
        }
        const Menu menu(entry.name, ImGui::IsItemClicked(ImGuiMouseButton_Right),
                        Menu::At::Pointer);
        if (!menu) continue;
        if (menu_row("Insert")) palettes::run_with_block(app, "INSERT", entry.name);
        if (menu_row("Edit Block")) palettes::run_with_block(app, "BEDIT", entry.name);
        if (menu_row("Select References")) palettes::select_references(app, entry.name);
        tooltip("Select every insert of this block");
    }
    if (button("Create a block…")) frame.ui.chosen_command = "BLOCK";
}

struct Row {
    Palettes::Kind kind;
    std::string_view name, title;
    void (*draw)(Frame&);
};
constexpr Row rows[]{
    {Palettes::Layers, "Layer List", "LAYER LIST", layer_list},
    {Palettes::Blocks, "Blocks", "BLOCKS", block_list},
};

/// Text that reads upwards from a point.
void upright_text(ImVec2 from, std::string_view shown) {
    ImDrawList& draw = *ImGui::GetWindowDrawList();
    const int first = draw.VtxBuffer.Size;
    draw.AddText(from, theme::text, shown.data(), shown.data() + shown.size());
    for (ImDrawVert* vertex = draw.VtxBuffer.Data + first; vertex < draw.VtxBuffer.end();
         ++vertex) {
        const ImVec2 beside{vertex->pos.x - from.x, vertex->pos.y - from.y};
        vertex->pos = {from.x + beside.y, from.y - beside.x};
    }
}

void strip(Frame& frame, const ScreenRect& place, const Row& shown) {
    Palettes& state = frame.app.palettes;
    const ImVec2 corner{place.left, place.top};
    ImGui::GetWindowDrawList()->AddRectFilled(corner, {corner.x + strip_width, place.bottom},
                                              theme::strip);
    const float text_height = text_extent(shown.title).y;
    upright_text({corner.x + (strip_width - text_height) / 2, place.bottom - 12}, shown.title);

    const ButtonLook small{.style = ButtonLook::Flat, .width = strip_width, .height = 24};
    ButtonLook look = small;
    look.shown = "×";
    look.tooltip = "Close Palette";
    ImGui::SetCursorScreenPos(corner);
    if (button("Close Palette", look)) state.open = false;
    look.shown = "≡";
    look.tooltip = "Switch Palette";
    ImGui::SetCursorScreenPos({corner.x, corner.y + 25});
    const Menu menu("switch-palette", button("Switch Palette", look));
    if (!menu) return;
    for (const Row& row : rows) {
        if (!menu_row(row.name, {.checked = row.kind == state.kind})) continue;
        state.kind = row.kind;
        state.search.clear();
    }
}

/// The left edge can be dragged.
void resize(Frame& frame, const ScreenRect& place) {
    constexpr float grip = 4;
    ImGui::SetCursorScreenPos({place.left, place.top});
    ImGui::InvisibleButton("width", {grip, place.height()});
    if (ImGui::IsItemHovered() || ImGui::IsItemActive())
        ImGui::SetMouseCursor(ImGuiMouseCursor_ResizeEW);
    if (!ImGui::IsItemActive()) return;
    const float width = place.right - frame.toolkit.pointer().x;
    frame.ui.palettes_width = std::clamp(width, narrowest, widest);
}

}  // namespace

void palettes(Frame& frame) {
    const ScreenRect place = frame.take_right(frame.ui.palettes_width);
    const Panel panel("palettes", place, {theme::panel, {0, 0}});
    const Row& shown = *std::ranges::find(rows, frame.app.palettes.kind, &Row::kind);
    if (!frame.app.options.contains("lockui")) resize(frame, place);
    strip(frame, place, shown);

    const float left = place.left + strip_width + 8, width = place.right - left - 8;
    ImGui::SetCursorScreenPos({left, place.top + 8});
    field("Search", frame.app.palettes.search, {.width = width, .hint = "Search"});
    ImGui::SetCursorScreenPos({left, place.top + 42});
    const ScrollArea area(shown.name, {width, place.height() - 50});
    shown.draw(frame);
}

}  // namespace quv::ui
