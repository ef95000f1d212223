#pragma once

namespace quv {

class App;

/// DATAEXTRACTION: lists all objects in a CSV file, in the background.
void extract_data(App& app);

}  // namespace quv
