#pragma once

#include "display/hatch/hatch.h"

// Hatch patterns that repeat a small drawing, called a tile. Lengths are in inches. Irregular
// patterns, such as sand, come from random numbers with a fixed seed. So they look the same on
// every computer.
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
