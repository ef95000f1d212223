/*
 * Turns each action that a command asks for into a call on the view, the scene or the module in
 * charge. `carry_out` gives the variant to `std::visit`, which picks the overload of `CarryOut`
 * for the type it holds. The visitor has no state but the reference to `App`. Some calls only
 * begin the work: sharing the clipboard starts a job, and writing objects first asks for a file.
 */
#include "app/input/actions.h"

#include "app/app.h"
#include "app/dialogs/style_editors.h"
#include "app/drawings/block_editor.h"
#include "app/drawings/selecting.h"
#include "app/drawings/test_drawing.h"
#include "app/files/attached_drawings.h"
#include "app/files/shared_clipboard.h"
#include "app/files/written_objects.h"
#include "app/plotting/plot.h"
#include "app/pointer/drafting_aids.h"
#include "app/sheets/sheets.h"

namespace quv {
namespace {

drafting::Aid aid_of(SetDraftingToggle::What what) {
    using What = SetDraftingToggle::What;
    switch (what) {
        case What::Grid:
            return &DraftingAids::grid;
        case What::Snap:
            return &DraftingAids::snap;
        case What::Isometric:
            return &DraftingAids::isometric;
        case What::Lineweights:
            // Leaves the switch for the return below it, so that every path returns a value.
            break;
    }
    return &DraftingAids::lineweights;
}

// `std::visit` needs an overload for every type in `AppAction`, so a new kind of action must be
// handled here before the program compiles.
struct CarryOut {
    App& app;

    View& view() const { return app.space().view; }

    void operator()(const ZoomExtents&) const { sheets::zoom_extents(app); }
    void operator()(const ZoomWindow& zoom) const {
        // An invalid box leaves the view as it is.
        if (!zoom.box.valid()) return;
        zoom.margin ? view().zoom_box(zoom.box) : view().zoom_window(zoom.box);
    }
    void operator()(const ZoomBy& zoom) const { view().zoom_by(zoom.factor); }
    void operator()(const RestoreView& saved) const { view().look_at(saved.center, saved.scale); }
    void operator()(const RebuildScene&) const {
        app.space().scene.resync_all(app.space().doc, app.toggles);
    }
    void operator()(const SetSelection& selection) const {
        const std::string others = selecting::select_shown(app, selection.picks);
        if (!others.empty()) app.say(others);
    }
    void operator()(const SetDraftingToggle& toggle) const {
        using To = SetDraftingToggle::To;
        const drafting::Aid aid = aid_of(toggle.what);
        // `Toggle` inverts the present state. Otherwise the result depends on the request alone:
        // with the grid on, `Toggle` gives false and `To::On` gives true.
        const bool on = toggle.to == To::Toggle ? !drafting::is_on(app, aid) : toggle.to == To::On;
        drafting::set(app, aid, on, drafting::Tell::State);
    }

    void operator()(const FillWithTestObjects& fill) const { stress::add_objects(app, fill.count); }

    void operator()(const PlotWindowPicked& picked) const { plot::take_window(app, picked.window); }
    void operator()(const TellUnsaved& file) const { attached::tell_unsaved(app, file.read); }
    // The job gets a copy of `App::memory.clipboard` as it is now, so the objects must be there
    // before this action.
    void operator()(const PublishClipboard&) const { shared_clipboard::share(app); }

    void operator()(const OpenStyleManager& manager) const {
        manager.dimensions ? style_editors::open_dim_styles(app)
                           : style_editors::open_text_styles(app);
    }
    void operator()(const EditBlock& block) const { block_editor::open(app, block.name); }
    void operator()(const CloseBlockEditor& how) const { block_editor::close(app, how); }
    void operator()(const WriteDrawing& drawing) const { files::write_objects(app, drawing); }
    void operator()(const SwitchSpace& to) const { sheets::activate_layout(app, to.layout); }
};

}  // namespace

void carry_out(App& app, const AppAction& action) { std::visit(CarryOut{app}, action); }

}  // namespace quv
