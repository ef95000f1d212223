#include "base/text.h"
#include "commands/blocks/named_block.h"
#include "commands/conversations.h"
#include "model/blocks/annotated_blocks.h"

namespace quv::commands {
namespace {

/// The block reference that INSERT is about to add, without its insertion point.
struct Draft {
    SharedText name;
    double scale = 1;
    double degrees = 0;
    Entity like = {};  // template with the layer and colour of new objects

    Insert at(P point) const { return {name, point, scale, scale, degrees * pi / 180, {}}; }
};

/// Asks for the scale factor of the reference if `scale` is true, and otherwise for its rotation
/// angle. Enter keeps the current value.
Conversation change(Draft& draft, bool scale) {
    Prompt next = scale ? ask::number("Specify scale factor <{}>:").with_default(draft.scale)
                        : ask::number("Specify rotation angle <{}>:").with_default(draft.degrees);
    Answer a = co_await next;
    if (!scale) {
        draft.degrees = a.number();
    } else if (a.number() != 0) {
        draft.scale = a.number();
    }
}

}  // namespace

Conversation insert_block(CommandStart) {
    Prompt ask_name = ask::text("Enter block name or [?]:").enter_ends();
    Draft draft;
    while (draft.name.empty()) {
        Answer a = co_await ask_name;
        if (!asks_for_names(a)) {
            if (const BlockMap::Entry* found = named_block(a)) draft.name = found->name;
            draft.like = a.edit().new_entity(Other{});
        } else if (!say_names(a)) {
            a.say(Failure{"This drawing has no blocks yet. Use BLOCK (B) to make one."});
            co_return;
        }
    }
    for (;;) {
        Prompt next = ask::point("Specify insertion point or", {"Scale", "Rotate"});
        const Shared<std::vector<Entity>> shown(std::vector{draft.like.with_geom(draft.at({}))});
        next.new_objects = [shown] { return shown; };
        next.live_transform = [](P cursor) { return std::optional(Affine::move(cursor)); };
        Answer a = co_await next;
        if (a.is_point()) {
            const Entity reference = a.edit().new_entity(draft.at(a.point()));
            annotate::add_scale_to_new_blocks(a.edit(), *a.here().whole_drawing, {&reference, 1});
            a.edit().add_entity(reference);
            a.say(message("Inserted \"{}\".", draft.name));
            co_return;
        }
        co_await change(draft, a.chose("Scale"));
    }
}

}  // namespace quv::commands
