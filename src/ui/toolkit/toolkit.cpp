/*
 * Runs Dear ImGui for one window. Events go through `hear` into its input state, `begin_frame`
 * adds size, time and modifier keys and starts the frame, and `end_frame` passes the cursor and
 * caret to the window and draws. `begin_frame` also calls `bake` when the scale has changed or
 * characters are missing, and `use_gpu` forces this by setting `baked_scale_` to 0. Requests such
 * as `leave_field` are only noted, and take effect in the next `begin_frame`.
 */
#include "ui/toolkit/toolkit.h"

#include <backends/imgui_impl_opengl3.h>
#include <imgui_freetype.h>

#include <algorithm>
#include <array>
#include <bitset>
#include <cmath>
#include <utility>

#include "base/fonts/fonts.h"
#include "base/text.h"
#include "platform/clock.h"
#include "ui/toolkit/clicks.h"
#include "ui/toolkit/fields.h"
#include "ui/toolkit/icons.h"
#include "ui/toolkit/inside.h"
#include "ui/toolkit/interface_font.h"
#include "ui/toolkit/picture.h"
#include "ui/toolkit/typed_text.h"
#include "ui/toolkit/widgets.h"

namespace quv::ui {
namespace {

/// Tells Dear ImGui which modifier keys are held. With Shift, for example, the wheel scrolls
/// sideways.
void tell_modifiers(ImGuiIO& io, platform::Modifiers mods) {
#if IMGUI_VERSION_NUM >= 18900  // newer versions take modifier keys as events
    io.AddKeyEvent(ImGuiMod_Ctrl, mods.ctrl);
    io.AddKeyEvent(ImGuiMod_Shift, mods.shift);
    io.AddKeyEvent(ImGuiMod_Alt, mods.alt);
#else
    io.KeyCtrl = mods.ctrl;
    io.KeyShift = mods.shift;
    io.KeyAlt = mods.alt;
#endif
}

}  // namespace

Toolkit::Toolkit(platform::Window& window, std::function<std::string()> copied)
    : window_(window),
      context_(ImGui::CreateContext()),
      last_time_(platform::seconds_now()),
      copied_(std::move(copied)) {
    Renewable::renew_all();
    ImGuiIO& io = ImGui::GetIO();
    // Without a file name, Dear ImGui neither reads nor writes a settings file.
    io.IniFilename = nullptr;
    io.LogFilename = nullptr;
    io.ConfigWindowsMoveFromTitleBarOnly = true;
    io.BackendFlags |= ImGuiBackendFlags_HasMouseCursors;
    // Allows draw lists of more than 65,536 vertices. With a GPU, the OpenGL backend allows them
    // itself.
    io.BackendFlags |= ImGuiBackendFlags_RendererHasVtxOffset;
    io.MouseDoubleClickTime = 0.5f;  // seconds, as on most desktops
    // Dear ImGui takes this position as "no mouse", so nothing is hovered before the first
    // `PointerMove`.
    io.MousePos = {-FLT_MAX, -FLT_MAX};
    // The callbacks are plain function pointers and can't capture anything, so they get the
    // toolkit through this pointer. It has to stay at the same address as long as the context
    // exists.
    io.ClipboardUserData = this;
    io.GetClipboardTextFn = [](void* self) {
        auto& toolkit = *static_cast<Toolkit*>(self);
        // The caller gets a bare pointer to the characters. `pasted_` keeps them alive after the
        // return, until the next paste replaces them.
        toolkit.pasted_ = toolkit.copied_();
        return toolkit.pasted_.c_str();
    };
    io.SetClipboardTextFn = [](void* self, const char* text) {
        static_cast<Toolkit*>(self)->window_.set_clipboard(text);
    };
    apply_theme(ImGui::GetStyle());
    use_gpu();
}

Toolkit::~Toolkit() {
    // The OpenGL backend keeps its data in the context of Dear ImGui, so it has to shut down
    // before the context is destroyed.
    leave_gpu();
    ImGui::DestroyContext(context_);
    Renewable::renew_all();
}

void Toolkit::use_gpu() {
    has_gpu_ = window_.begin_drawing() && ImGui_ImplOpenGL3_Init("#version 330 core");
    // No real scale is 0, so the next `begin_frame` bakes the fonts again and gives the new
    // graphics context its texture.
    baked_scale_ = 0;
}

void Toolkit::leave_gpu() {
    // Clears the flag at once, so a second call, such as the one from the destructor, does
    // nothing.
    if (!std::exchange(has_gpu_, false)) return;
    release_images();
    ImGui_ImplOpenGL3_Shutdown();
}

void Toolkit::hear(const platform::Event& event) {
    ImGuiIO& io = ImGui::GetIO();
    // Has one overload for each kind of event, including those that do nothing here. `std::visit`
    // doesn't compile if a kind has none, so a new event can't be forgotten.
    struct Hear {
        ImGuiIO& io;
        void operator()(const platform::KeyPress& e) const { note_held_keys(e.mods); }
        void operator()(const platform::KeyRelease& e) const { note_held_keys(e.mods); }
        void operator()(const platform::Typed&) const {}
        void operator()(const platform::PointerMove& e) const { io.MousePos = {e.x, e.y}; }
        void operator()(const platform::PointerLeave&) const { io.MousePos = {-FLT_MAX, -FLT_MAX}; }
        void operator()(const platform::PointerButton& e) const {
            note_held_keys(e.mods);
            io.MouseDown[static_cast<int>(e.button)] = e.down;
            if (e.is_lost) drop_held();
        }
        void operator()(const platform::Wheel& e) const {
            note_held_keys(e.mods);
            // Adds up, because several wheel events can come before one frame: two steps of 1
            // scroll by 2.
            io.MouseWheelH += e.x;
            io.MouseWheel += e.y;
        }
        void operator()(const platform::FilesDropped&) const {}
        void operator()(const platform::CloseRequest&) const {}
        void operator()(const platform::EndRequest&) const {}
        void operator()(const platform::Exposed&) const {}
    };
    std::visit(Hear{io}, event);
    hear_in_field(event);
    // Stays at the last known position when the pointer leaves the window, unlike `io.MousePos`.
    if (const auto* move = std::get_if<platform::PointerMove>(&event))
        pointer_ = {move->x, move->y};
}

void Toolkit::begin_frame() {
    ImGuiIO& io = ImGui::GetIO();
    const platform::Window::Size size = window_.size();
    io.DisplaySize = {size.width, size.height};
    io.DisplayFramebufferScale = {size.pixels_per_point, size.pixels_per_point};
    const double time = platform::seconds_now();
    // Dear ImGui demands a time above 0, but `allow_for_frame` can move `last_time_` past the
    // present. A difference of -0.1 then becomes 0.00001. After a long pause, the step is at most
    // one second.
    io.DeltaTime = static_cast<float>(std::clamp(time - last_time_, 1e-5, 1.0));
    last_time_ = time;
    tell_modifiers(io, held_keys());
    // Has to happen before `NewFrame`, which locks the font atlas until the frame ends.
    if (baked_scale_ != size.pixels_per_point || glyphs_are_missing()) {
        bake(size.pixels_per_point);
    }
    ImGui::NewFrame();
    redirect_clicks();
    // The typing in the open field has to end after the frame has begun, so that the field returns
    // the typed text in this frame.
    if (std::exchange(leaves_field_, false) && field_has_focus()) end_field(drops_text_);
}

void Toolkit::end_frame(bool shown) {
    note_clicks();
    choose_cursor();
    if (!shown) return ImGui::EndFrame();
    const ScreenPoint caret = below_caret();
    window_.set_caret(caret.x, caret.y);
    // Also needed without a graphics context, because it ends the frame. The next `NewFrame`
    // relies on that.
    ImGui::Render();
    if (!has_gpu_ || !window_.begin_drawing()) return;
    ImGui_ImplOpenGL3_RenderDrawData(ImGui::GetDrawData());
    window_.present();
}

void Toolkit::bake(float pixels_per_point) {
    ImGuiIO& io = ImGui::GetIO();
    ImFontAtlas& atlas = *io.Fonts;
    // The lines were broken with the character widths of the old fonts.
    forget_all_wrapped_texts();
    atlas.Clear();
    atlas.Flags |= ImFontAtlasFlags_NoMouseCursors;
    atlas.FontBuilderIO = ImGuiFreeType::GetBuilderForFreeType();
    atlas.FontBuilderFlags = ImGuiFreeTypeBuilderFlags_LightHinting;
    add_fonts(atlas, pixels_per_point);
    reserve_icons(atlas, pixels_per_point);
    atlas.Build();
    finish_fonts(atlas);
    // Scales the glyphs, which are baked for the pixels of the screen, back to points: by 0.5 if a
    // point has 2 pixels.
    io.FontGlobalScale = 1 / pixels_per_point;
    io.FontDefault = font(TextSize::Body);
    baked_scale_ = pixels_per_point;
    // Without a graphics context the atlas is still built, since the layout needs the sizes of the
    // characters.
    if (has_gpu_) {
        ImGui_ImplOpenGL3_NewFrame();  // creates the shaders and buffers the first time
        ImGui_ImplOpenGL3_DestroyFontsTexture();
        ImGui_ImplOpenGL3_CreateFontsTexture();
    }
}

void Toolkit::choose_cursor() {
    using Cursor = platform::Window::Cursor;
    const auto wanted = [] {
        switch (ImGui::GetMouseCursor()) {
            case ImGuiMouseCursor_None:
                return Cursor::Hidden;
            case ImGuiMouseCursor_TextInput:
                return Cursor::Text;
            case ImGuiMouseCursor_Hand:
                return Cursor::Hand;
            case ImGuiMouseCursor_ResizeAll:
                return Cursor::Move;
            case ImGuiMouseCursor_ResizeEW:
                return Cursor::SizeHorizontal;
            case ImGuiMouseCursor_ResizeNS:
                return Cursor::SizeVertical;
            default:
                return Cursor::Arrow;
        }
    };
    window_.set_cursor(wanted());
}

bool Toolkit::field_has_focus() const { return field_is_open(); }

void Toolkit::leave_field(bool drop) {
    leaves_field_ = true;
    drops_text_ = drop;
}

// Without `ui::`, this would call itself without end.
void Toolkit::forget_clicks() { ui::forget_clicks(); }

void Toolkit::allow_for_frame(double seconds) {
    constexpr double usual = 0.05;
    // A frame of 0.35 seconds moves the clock forward by 0.3, so that Dear ImGui counts only the
    // usual 0.05. Frames up to that length change nothing.
    last_time_ += std::max(seconds - usual, 0.0);
}

// The value of `TextSize` is the index in the atlas, so the fonts have to be added in the order of
// the enum.
ImFont* font(TextSize size) { return ImGui::GetIO().Fonts->Fonts[static_cast<int>(size)]; }

}  // namespace quv::ui
