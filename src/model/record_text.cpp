/*
 * Builds the text by overload resolution. record_text puts the kind's name first and then visits
 * the geometry with a RecordWriter, whose fields function calls add for each value in turn.
 * Overloads for composite values call fields or add again, until only numbers, flags and strings
 * are left to append to the shared string `text`. A field that an overload doesn't list has no
 * influence on the result.
 */
#include "base/json.h"
#include "base/numbers.h"
#include "model/entity.h"

// Writes a geometry as text: the name of its kind, and then every field in a fixed order. Equal
// texts must mean equal geometries. So numbers are written with all their digits, and each text
// field begins with its length.
namespace quv {

namespace {

class RecordWriter {
  public:
    std::string text;

    template <class... Fields>
    RecordWriter& fields(const Fields&... values) {
        (add(values), ...);
        return *this;
    }

  private:
    void add(double value) {
        append_shortest(text, value);
        text += ' ';
    }
    // A string literal passed to add would land here, because a pointer converts to bool more
    // readily than to a string_view. Wrap it in a string_view first.
    void add(bool value) { text += value ? "yes " : "no "; }
    void add(std::uint64_t value) { text += std::to_string(value) + ' '; }
    // Enums are written as their numbers, so reordering the enumerators changes the texts.
    template <class Enum>
    requires std::is_enum_v<Enum>
    void add(Enum value) { add(static_cast<std::uint64_t>(value)); }
    void add(std::string_view value) {
        // The length tells where the value ends even if it contains spaces: "a b" becomes "3 a b
        // ".
        add(std::uint64_t{value.size()});
        text.append(value) += ' ';
    }
    void add(const std::string& value) { add(std::string_view(value)); }
    void add(const SharedText& value) { add(value.view()); }
    void add(P value) { fields(value.x, value.y); }
    void add(Color value) { text += value.record_text() + ' '; }
    void add(OptionalAngle value) { value ? add(*value) : none(); }
    void add(const Props& value) {
        for (const auto& [key, entry] : value.entries()) fields(key, json_text(entry));
    }
    template <class T>
    void add(const std::optional<T>& value) {
        value ? add(*value) : none();
    }
    template <class T>
    void add(const SharedList<T>& values) {
        add_list(values);
    }
    template <class T>
    void add(const std::vector<T>& values) {
        add_list(values);
    }
    template <class T>
    void add(const Shared<T>& value) {
        value ? add(*value) : none();
    }
    template <class List>
    void add_list(const List& values) {
        // The count keeps neighbouring lists apart. Without it, {1, 2} followed by {3} would read
        // the same as {1} followed by {2, 3}.
        add(std::uint64_t{values.size()});
        for (const auto& value : values) add(value);
    }
    // Marks a missing value. It can't be mistaken for a negative number, which has no space after
    // its minus sign.
    void none() { text += "- "; }

    template <class Record>
    requires requires(const Record& record) { members_of(record); }
    void add(const Record& record) {
        std::apply([this](const auto&... members) { this->fields(members...); },
                   members_of(record));
    }
    void add(const Hatch& h) {
        // The cast selects the overload for the base part. Passing `h` itself would call this
        // function again without end.
        fields(h.loops, h.pattern, h.angle, static_cast<const HatchFill&>(h));
    }
    void add(const Dim& d) {
        fields(d.kind, d.projection, d.a, d.b, d.loc, d.c, d.r, d.a1, d.a2, d.text_h, d.over, d.l1,
               d.l2, d.arclen, d.ar, d.jog, d.axis_y, d.style, d.k);
    }
    void add(const Table& t) { fields(t.p, t.rows, t.cols, t.cells, t.title, t.th, t.s, t.rot); }
    void add(const ArrayDef::Rect& r) { fields(r.cols, r.rows, r.dx, r.dy); }
    void add(const ArrayDef::Polar& p) { fields(p.n, p.fill, p.rot_items, p.b); }
    void add(const ArrayDef::Path& p) {
        fields(p.pts, p.closed, p.n, p.sp, p.divide, p.align, p.path_id);
    }
    void add(const ArrayDef& a) {
        // The index records which kind of array follows, as the fields alone don't say it.
        add(std::uint64_t{a.k.index()});
        std::visit([this](const auto& kind) { add(kind); }, a.k);
        fields(a.o, a.extra);
    }

    void add(const Line& l) { fields(l.a, l.b); }
    void add(const Circle& c) { fields(c.c, c.r); }
    void add(const Arc& a) { fields(a.c, a.r, a.a1, a.a2); }
    void add(const Pline& p) { fields(p.pts, p.bulges, p.closed); }
    void add(const Ellipse& e) { fields(e.c, e.rx, e.ry, e.rot, e.a1, e.a2); }
    void add(const Text& t) {
        fields(t.p, t.h, t.rot, t.s, t.align, t.mw);
        // `src` counts only while has_src is set. Texts that differ in an unused `src` get the
        // same record.
        t.has_src ? add(t.src) : none();
    }
    void add(const Point& p) { add(p.p); }
    void add(const Spline& s) { fields(s.pts, s.degree, s.knots, s.weights); }
    void add(const Insert& i) { fields(i.name, i.p, i.sx, i.sy, i.rot, i.arr); }
    void add(const Solid& s) { add(s.pts); }
    void add(const Donut& d) { fields(d.c, d.ri, d.ro); }
    void add(const Wipeout& w) { add(w.pts); }
    void add(const Leader& l) { fields(l.pts, l.s, l.h); }
    void add(const Other&) {}
};

}  // namespace

std::string record_text(const Geom& geom) {
    RecordWriter writer;
    // The cast relies on GeomKind listing the kinds in the same order as the alternatives of the
    // variant Geom.
    writer.text = kind_info(static_cast<GeomKind>(geom.index())).record_name;
    writer.text += ' ';
    std::visit([&](const auto& kind) { writer.fields(kind); }, geom);
    // A member of a local object isn't moved implicitly on return, so without std::move the string
    // would be copied.
    return std::move(writer.text);
}

}  // namespace quv
