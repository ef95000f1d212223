#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "formats/output/output.h"
#include "model/layouts/plot_set.h"

namespace quv {

class App;

/// Describes the picture of a page of the current drawing. Equal descriptions give the same
/// picture.
struct PageRequest {
    PlotSet settings;
    std::optional<LayoutNumber> sheet;  // layout that the plot area "Layout" prints
    int longest_side = 300;             // longer side of the picture, in pixels
    friend bool operator==(const PageRequest&, const PageRequest&) = default;
};

struct PagePicture {
    output::Picture picture;
    std::string why_not;       // why there is no picture; empty if there is one
    std::uint64_t serial = 0;  // number that no other picture has
};

/// The picture of a page in a dialog. It is painted in the background, exactly as the page will be
/// plotted.
class PagePreview {
  public:
    /// Tells which picture the dialog needs. To be called in each frame. While another picture is
    /// being painted, only the last call counts.
    void request(App& app, const PageRequest& request);

    /// Returns the last picture that was finished; null before the first one.
    const PagePicture* shown() const { return state_->shown ? &*state_->shown : nullptr; }

  private:
    struct State {
        std::optional<PageRequest> wanted;
        bool making = false;
        std::optional<PagePicture> shown;
    };
    static void make(App& app, const std::shared_ptr<State>& state);

    /// The job that paints the page has a pointer to this state, too, because it may end after the
    /// dialog was closed and its `PagePreview` destroyed.
    std::shared_ptr<State> state_ = std::make_shared<State>();
};

}  // namespace quv
