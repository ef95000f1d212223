#pragma once

namespace quv {

class App;

namespace annotate {

/// At which annotative objects of the model show. While a viewport is zoomed it is that of
/// the viewport, which they follow when one leaves it.
double shown_scale(const App& app);
/// Sets it for the drawing. Inside of a viewport only for that one, which then shows the
/// model at this scale.
void viewport_anno_scale(App& app, double scale);

}  // namespace annotate
}  // namespace quv
