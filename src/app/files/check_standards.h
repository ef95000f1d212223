#pragma once

namespace quv {

class App;

/// CHECKSTANDARDS: compares layers and styles with those of another drawing, which the
/// user chooses, and tells the differences.
void check_standards(App& app);

}  // namespace quv
