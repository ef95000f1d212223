#pragma once

#include "display/tess/tess.h"
#include "model/document.h"

namespace quv::tess {

/// Looks through the blocks that a drawing is about to have. That takes long for an
/// attached plan, and can be done in the background.
class ComingBlocks {
  public:
    explicit ComingBlocks(const Document& document);
    /// The cache of a scene that will show them.
    void hand_over(TessCache& cache);

  private:
    TessCache own_;
};

/// What was known of the blocks before the last edits: UNDO and REDO bring them back.
class EarlierBlocks {
  public:
    EarlierBlocks();
    ~EarlierBlocks();
    /// What the cache knows, and the settings with which that was found.
    void take_from(TessCache& cache, const Props& settings);
    void bring_back(TessCache& cache, const Document& document);
    void clear();

  private:
    struct Known;
    std::vector<Known> known_;
};

}  // namespace quv::tess
