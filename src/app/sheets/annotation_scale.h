#pragma once

namespace quv {

class App;

namespace annotate {

/// Returns the annotation scale that the status bar shows. While the user zooms inside a viewport,
/// this is already the new scale of the viewport, but annotative objects get it only when he leaves
/// the viewport.
double shown_scale(const App& app);
/// Sets the annotation scale of the drawing. While a viewport is edited, sets only the scale of
/// that viewport instead.
void viewport_anno_scale(App& app, double scale);

}  // namespace annotate
}  // namespace quv
