#include "model/payload.h"

namespace quv {
namespace {

template <class Item>
std::size_t size_of(const SharedList<Item>& list) {
    return list.size() * sizeof(Item);
}

/// Finds the payload of a geometry: the memory that it holds outside its entity, such as a list of
/// vertices. Kinds of geometry whose payload is always small are treated as if they had none.
struct PayloadFinder {
    Payload operator()(const Pline& g) const {
        return {g.pts.data(), size_of(g.pts) + size_of(g.bulges)};
    }
    Payload operator()(const Spline& g) const {
        return {g.pts.data(), size_of(g.pts) + size_of(g.knots) + size_of(g.weights)};
    }
    Payload operator()(const Solid& g) const { return {g.pts.data(), size_of(g.pts)}; }
    Payload operator()(const Wipeout& g) const { return {g.pts.data(), size_of(g.pts)}; }
    Payload operator()(const Leader& g) const { return {g.pts.data(), size_of(g.pts)}; }
    Payload operator()(const Text& g) const { return {g.s.view().data(), g.s.size()}; }
    Payload operator()(const Shared<Hatch>& g) const {
        std::size_t bytes = sizeof(Hatch);
        for (const auto& loop : g->loops) bytes += loop.size() * sizeof(P);
        return {g.get(), bytes};
    }
    Payload operator()(const Shared<Table>& g) const {
        std::size_t bytes = sizeof(Table);
        for (const auto& row : g->cells) {
            for (const std::string& cell : row) bytes += sizeof(cell) + cell.size();
        }
        return {g.get(), bytes};
    }
    Payload operator()(const Shared<Dim>& g) const { return {g.get(), sizeof(Dim)}; }
    Payload operator()(const auto&) const { return {}; }
};

}  // namespace

Payload payload_of(const Geom& geom) { return std::visit(PayloadFinder{}, geom); }

}  // namespace quv
