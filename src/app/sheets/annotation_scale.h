#pragma once

namespace quv {

class App;

namespace annotate {

/// Returns the annotation scale at which annotative objects of the model are shown. While the user
/// zooms inside a viewport, returns the new scale of the viewport. The objects get this scale when
/// the user leaves the viewport.
double shown_scale(const App& app);
/// Sets the annotation scale of the drawing. While a viewport is edited, sets only the scale of
/// that viewport instead.
void viewport_anno_scale(App& app, double scale);

}  // namespace annotate
}  // namespace quv
