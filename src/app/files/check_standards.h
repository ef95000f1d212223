#pragma once

namespace quv {

class App;

/// Carries out CHECKSTANDARDS. Lets the user choose a drawing, compares its layers and styles with
/// those of the current one, and lists the differences in the log.
void check_standards(App& app);

}  // namespace quv
