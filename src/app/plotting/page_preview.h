#pragma once

#include <cstdint>
#include <memory>
#include <optional>
#include <string>

#include "formats/output/output.h"
#include "model/layouts/plot_set.h"

namespace quv {

class App;

/// A picture of a page of the current drawing. Equal wishes mean the same picture.
struct PageWish {
    PlotSet settings;
    std::optional<LayoutNumber> sheet;  // which the area Layout means
    int longest_side = 300;             // pixels
    friend bool operator==(const PageWish&, const PageWish&) = default;
};

struct PagePicture {
    output::Picture picture;
    std::string why_not;       // there is no picture
    std::uint64_t serial = 0;  // of this picture alone
};

/// The page in a dialog, painted in the background as it will be written.
class PagePreview {
  public:
    /// Called in every frame. While a picture is being made, only the newest wish waits.
    void want(App& app, const PageWish& wish);

    /// Null until there is a first one; then the last one until the next is ready.
    const PagePicture* shown() const { return state_->shown ? &*state_->shown : nullptr; }

  private:
    struct State {
        std::optional<PageWish> wanted;
        bool making = false;
        std::optional<PagePicture> shown;
    };
    static void make(App& app, const std::shared_ptr<State>& state);

    /// A job may end after the dialog has closed.
    std::shared_ptr<State> state_ = std::make_shared<State>();
};

}  // namespace quv
