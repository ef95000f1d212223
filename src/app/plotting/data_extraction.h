#pragma once

namespace quv {

class App;

/// Carries out DATAEXTRACTION: asks for a CSV file, and writes a list of all objects to it in the
/// background.
void extract_data(App& app);

}  // namespace quv
