#include <algorithm>

#include "app/app.h"
#include "base/text.h"

// What a command's step asked of the application.
namespace quv {
namespace {

std::string_view on_or_off(bool on) { return on ? "on" : "off"; }

struct CarryOut {
    App& app;

    View& view() const { return app.space().view; }

    void operator()(const ZoomExtents&) const { view().zoom_box(app.space().scene.extents()); }
    void operator()(const ZoomWindow& zoom) const {
        if (!zoom.box.valid()) return;
        zoom.margin ? view().zoom_box(zoom.box) : view().zoom_window(zoom.box);
    }
    void operator()(const ZoomBy& zoom) const { view().zoom_by(zoom.factor); }
    void operator()(const RestoreView& saved) const {
        view().center = saved.center;
        view().scale = std::clamp(saved.scale, View::min_scale, View::max_scale);
    }
    void operator()(const RebuildScene&) const {
        app.space().scene.resync_all(app.space().doc, app.toggles);
    }
    void operator()(const SetSelection& selection) const { app.set_selection(selection.picks); }
    void operator()(const ToggleLineweights&) const {
        app.aids.lineweights = !app.aids.lineweights;
        app.say(message("<Lineweights {}>", on_or_off(app.aids.lineweights)));
    }
    void operator()(const SetDraftingToggle& toggle) const {
        using What = SetDraftingToggle::What;
        using To = SetDraftingToggle::To;
        bool& state = toggle.what == What::Grid   ? app.aids.grid
                      : toggle.what == What::Snap ? app.aids.snap
                                                  : app.aids.isometric;
        state = toggle.to == To::Toggle ? !state : toggle.to == To::On;
        app.say(message("<{} {}>",
                        toggle.what == What::Grid   ? "Grid"
                        : toggle.what == What::Snap ? "Snap"
                                                    : "Isometric drafting",
                        on_or_off(state)));
    }

    void operator()(const FillWithTestObjects& fill) const { app.add_test_objects(fill.count); }

    void operator()(const PublishClipboard&) const { app.copied = true; }

    void operator()(const OpenStyleManager&) const { missing("The style manager"); }
    void operator()(const EditBlock&) const { missing("The block editor"); }
    void operator()(const CloseBlockEditor&) const { missing("The block editor"); }
    void operator()(const WriteDrawing&) const { missing("Writing objects to a drawing"); }
    void operator()(const SwitchSpace&) const { missing("Switching to a layout"); }

    void missing(std::string_view what) const {
        app.say(message("{} is not available yet.", what));
    }
};

}  // namespace

void App::carry_out(const AppAction& action) { std::visit(CarryOut{*this}, action); }

}  // namespace quv
