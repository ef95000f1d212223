#pragma once

#include "display/hatch/hatch.h"

// Patterns that are drawings of their own, in inches. The irregular ones come
// from a generator with a fixed start, so they look the same everywhere.
namespace quv::hatch {

PatternTile concrete_tile();
PatternTile sand_tile();
PatternTile gravel_tile();
PatternTile escher_tile();
PatternTile grass_tile();
PatternTile hexagon_tile();
PatternTile honeycomb_tile();
PatternTile swamp_tile();
PatternTile parquet_tile();

}  // namespace quv::hatch
