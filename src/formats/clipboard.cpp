/*
 * Turns copied objects into a clipboard text and back. Writing packs the objects into a temporary
 * document, whose native JSON goes into an envelope behind the tag, together with the base point,
 * the sheet flag, the process and the source drawing. Reading checks the tag, takes the envelope
 * apart, loads the drawing inside it and only then fills the content. Both directions must use the
 * same keys in the envelope.
 */
#include "formats/clipboard.h"

#include <algorithm>

#include "base/json_cursor.h"
#include "base/numbers.h"
#include "base/text.h"
#include "formats/native/native.h"
#include "formats/outside.h"
#include "model/editable_text.h"
#include "model/styles/dim_style.h"
#include "platform/process.h"

namespace quv::clipboard {
namespace {

/// The keys of a drawing's settings that are copied with its objects. `drawing_of` also copies the
/// settings of the current dimension style, such as its text height.
constexpr std::string_view object_settings[] = {"dimStyle", "dimStyles", "textStyles", "units",
                                                "prec"};

Document drawing_of(const ClipboardContent& content) {
    Document document;
    document.layers = content.layers;
    document.blocks = content.blocks;
    const auto hand_over = [&](std::string_view key) {
        // A setting that the content lacks stays unset in the document as well, instead of being
        // stored as null.
        if (const Json* value = content.settings.find(key)) document.settings.set(key, *value);
    };
    std::ranges::for_each(object_settings, hand_over);
    for (const DimStyleMember& member : dim_style_members) hand_over(member.key);
    const std::span<const Entity> objects = content.objects();
    document.entities =
        EntityStore::build(objects.size(), [&](std::size_t first, std::span<Entity> slots) {
            // Each call fills one run of slots, which begins at index `first` of the copied
            // objects. This keeps their order.
            std::ranges::copy(objects.subspan(first, slots.size()), slots.begin());
        });
    // The objects keep their ids, so the counter has to move past all of them. Otherwise, the next
    // new object could get an id that is already taken.
    for (const Entity& entity : objects) {
        document.next_id = std::max(document.next_id, Document::number_after(entity.id));
    }
    return document;
}

/// The members of a clipboard text. `drawing` is the JSON of the copied objects. The others are
/// null if the text lacks them.
struct Envelope {
    Json source, process, base, sheet;
    // This is a view and not a copy, so the text given to `read` must outlive the envelope.
    std::string_view drawing;

    // Accepts the members in any order. The result is checked only once, at the end, so after a
    // failure some members may already be set.
    bool read(std::string_view text) {
        JsonCursor json(text);
        std::string unescaped;
        if (json.ahead() != '{') return false;
        for (bool more = json.open('{'); more; more = json.more('}')) {
            const std::string_view key = json.key(unescaped);
            if (key == "drawing") {
                drawing = json.skip();
            } else if (key == "source") {
                source = json.value();
            } else if (key == "pid") {
                process = json.value();
            } else if (key == "base") {
                base = json.value();
            } else if (key == "sheet") {
                sheet = json.value();
            } else {
                // `app` and `clip` end up here, like any other key that reading doesn't need.
                json.skip();
            }
        }
        json.end();
        // Without a `drawing` member, the whole text counts as the drawing.
        if (drawing.empty()) drawing = text;
        return json.ok();
    }
    double coordinate(std::string_view axis) const {
        return json_as_number(json_member(&base, axis)).value_or(0);
    }
};

}  // namespace

std::string write(const ClipboardContent& content) {
    std::string text(tag);
    text += R"({"app":"quvCAD","base":{"x":)";
    append_json_number(text, content.base.x);
    text += R"(,"y":)";
    append_json_number(text, content.base.y);
    text += R"(},"clip":2,"sheet":)";
    text += content.from_sheet ? "true" : "false";
    text += R"(,"drawing":)";
    text += io_json::write_drawing(drawing_of(content));
    text += message(R"(,"pid":{},"source":{}})", platform::process_id(),
                    content.source ? std::to_string(*content.source) : "null");
    return text;
}

bool holds_objects(std::string_view text) { return trim(text).starts_with(tag); }

std::optional<ClipboardContent> read(std::string_view text) {
    if (!holds_objects(text)) return {};
    text = trim(text);
    Envelope envelope;
    if (!envelope.read(text.substr(tag.size()))) return {};
    const auto loaded = outside::load(envelope.drawing, outside::Format::Native);
    if (!loaded) return {};

    const Document& drawing = loaded->document;
    ClipboardContent content;
    std::vector<Entity>& objects = content.entities.edit();
    objects.reserve(drawing.entities.live_count());
    drawing.entities.for_each(
        [&](EntityIndex, const Entity& entity) { objects.push_back(entity); });
    if (content.empty()) return {};
    // Every process numbers its drawings by itself, so a serial number counts only in the same
    // process.
    const bool ours = envelope.process == platform::process_id();
    // `write` stores null for content without a source. Null fails this test, so `source` stays
    // absent.
    if (ours && envelope.source.is_number_unsigned()) content.source = envelope.source;
    content.layers = drawing.layers;
    content.blocks = drawing.blocks;
    content.settings = drawing.settings;
    content.base = {envelope.coordinate("x"), envelope.coordinate("y")};
    content.from_sheet = json_as_flag(&envelope.sheet).value_or(false);
    return content;
}

std::string texts_as_lines(const ClipboardContent& content) {
    std::vector<std::string> lines;
    for (const Entity& entity : content.objects()) {
        for (const std::string_view text : geom::texts_of(entity.geom)) {
            // Skips empty texts, so that they leave no blank lines: "A", "" and "B" become two
            // lines.
            if (!text.empty()) lines.emplace_back(text);
        }
    }
    return join(lines, "\n");
}

}  // namespace quv::clipboard
