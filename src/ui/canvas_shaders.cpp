/*
 * Holds the GLSL sources that the canvas renderer compiles. The text from head() goes before each
 * stage; it brings the version, the dash table generated from LINETYPES, the uniforms of the view
 * and the choice of ink. Vertex stages turn positions relative to an origin into clip space by
 * scale, shift and offset, and fragment stages decide on gaps, glyph coverage and colour. Names
 * and types passed between the two stages of a pair must agree.
 */
#include "ui/canvas_shaders.h"

#include "base/numbers.h"
#include "model/appearance.h"

namespace quv::ui::shaders {
namespace {

/// The dashes of all linetypes behind one another, and where each one begins.
std::string dash_table() {
    // begins holds one entry more than there are linetypes, so the last one has an end too.
    // Linetypes with 0, 2 and 4 dashes give 0, 0, 2, 6, and an empty one begins where it ends.
    std::string dashes, begins = "0";
    std::size_t count = 0;
    for (const Linetype& linetype : LINETYPES) {
        for (float dash : linetype.dashes) {
            if (count++ > 0) dashes += ", ";
            // Fixed decimals make each number a float literal in GLSL, such as 6.00; lengths are
            // rounded to hundredths.
            dashes += format_fixed_decimals(static_cast<double>(dash), 2);
        }
        begins += ", " + std::to_string(count);
    }
    const std::string patterns = std::to_string(LINETYPES.size());
    const std::string size = std::to_string(count);
    return "const int patterns = " + patterns + ";\n" +                               //
           "const int dash_begin[" + patterns + " + 1] = int[](" + begins + ");\n" +  //
           "const float dashes[" + size + "] = float[](" + dashes + ");\n";
}

}  // namespace

// Widths and dashes are measured in points of the screen, so that zooming needs
// no new geometry for them.
std::string head() {
    // The version line has to come first in a shader. The block View below it is filled from
    // CanvasUniforms byte for byte, so fields must be changed in both together.
    return "#version 330 core\n" + dash_table() + R"(
layout(std140) uniform View {
    vec2 scale;     // clip space for each drawing unit
    vec2 offset;    // where the view's centre stands
    vec2 view;      // size in points
    float ltscale;
    float lwt;      // lineweights are shown
    float inv;      // the background is light
    float p0, p1, p2;
};
uniform vec2 shift;  // of the positions' origin from the view's centre, in clip space

// 1: dark on a light ground, light on a dark one; 3: the ground itself.
vec4 ink(vec4 color, uint adaptive) {
    if (inv > 0.5 && adaptive == 3u) return vec4(1);
    if (inv > 0.5 && adaptive == 1u) return vec4(0, 0, 0, color.a);
    return color;
}
)";
}

// The turn is applied in drawing units, before the scale. Clip space has different scales in x and
// y on a canvas that is not square, and turning there would skew the objects.
const char* const plain_vertex = R"(
layout(location = 0) in vec2 p;
layout(location = 1) in vec4 color;
layout(location = 2) in uint adaptive;
uniform mat2 turn = mat2(1);  // of objects that are being moved
out vec4 paint;
flat out uint adapt;

void main() {
    gl_Position = vec4(turn * p * scale + shift + offset, 0, 1);
    paint = color;
    adapt = adaptive;
}
)";

const char* const plain_fragment = R"(
in vec4 paint;
flat in uint adapt;
out vec4 result;

void main() { result = ink(paint, adapt); }
)";

// style packs three numbers: the pattern in bits 0 to 7, the width in quarter points in bits 8 to
// 15, the adaptive code in bits 16 to 23. A width of 6 gives 1.5 points, and 2 is raised to 1.
// Each vertex moves half the width to its side. A line without length takes the direction (1, 0),
// since a zero vector cannot be normalized. A larger ltscale shrinks along and so stretches the
// dashes.
const char* const styled_vertex = R"(
layout(location = 0) in vec2 p;
layout(location = 1) in vec2 dir;
layout(location = 2) in float dist;
layout(location = 3) in float side;
layout(location = 4) in uint style;
layout(location = 5) in vec4 color;
out vec4 paint;
out float along;
flat out uint pattern;
flat out uint adapt;

void main() {
    vec2 points_per_unit = scale * view * 0.5;
    vec2 d = dir * points_per_unit;
    if (length(d) < 1e-6) d = vec2(1, 0);
    vec2 normal = normalize(vec2(-d.y, d.x));
    float width = lwt < 0.5 ? 1.0 : max(float((style >> 8) & 255u) / 4.0, 1.0);
    vec2 clip = p * scale + shift + offset;
    gl_Position = vec4(clip + normal * side * (width * 0.5) * 2.0 / view, 0, 1);
    along = dist * points_per_unit.x / max(ltscale, 1e-6);
    pattern = style & 255u;
    adapt = (style >> 16) & 255u;
    paint = color;
}
)";

// Entries of a pattern are dash and gap in turn, so an odd index is a gap. For 6 and 3 the period
// is 9; along 16 leaves 7, which is past the dash by 1 and falls into the gap. A pattern that is
// empty or beyond the table is drawn solid.
const char* const styled_fragment = R"(
in vec4 paint;
in float along;
flat in uint pattern;
flat in uint adapt;
out vec4 result;

bool in_gap() {
    if (pattern >= uint(patterns)) return false;
    int begin = dash_begin[pattern], end = dash_begin[pattern + 1u];
    float period = 0.0;
    for (int i = begin; i < end; ++i) period += dashes[i];
    if (period <= 0.0) return false;
    float t = along - floor(along / period) * period;
    for (int i = begin; i < end; ++i) {
        if (t < dashes[i]) return ((i - begin) & 1) == 1;
        t -= dashes[i];
    }
    return false;
}

void main() {
    if (in_gap()) discard;
    result = ink(paint, adapt);
}
)";

// Every glyph is one rectangle. How much of a pixel its outline covers follows
// from the outline's edges: sharp at every size and rotation, and the cost is
// that of the pixels, not of the glyphs.
const char* const text_vertex = R"(
layout(location = 0) in vec2 p;        // on the baseline
layout(location = 1) in vec2 right;    // the text's direction, as long as its height
layout(location = 2) in float stretch; // of the width
layout(location = 3) in uint which;    // the glyph; its upper byte: adaptive
layout(location = 4) in vec4 color;
uniform samplerBuffer glyphs;
out vec2 at;
out vec4 paint;
flat out int first;
flat out int count;
flat out uint adapt;

void main() {
    int glyph = int(which & 0xFFFFFFu);
    vec4 box = texelFetch(glyphs, glyph * 2);
    vec4 edges = texelFetch(glyphs, glyph * 2 + 1);
    float height = length(right * scale * view * 0.5);  // in points
    float margin = 1.0 / max(height, 1e-3);
    vec2 corner = vec2((gl_VertexID & 1) == 0 ? box.x - margin : box.z + margin,
                       (gl_VertexID & 2) == 0 ? box.y - margin : box.w + margin);
    vec2 place = p + right * (corner.x * stretch) + vec2(-right.y, right.x) * corner.y;
    gl_Position = vec4(place * scale + shift + offset, 0, 1);
    at = corner;
    first = int(height < 20.0 ? edges.z : edges.x);
    count = int(height < 20.0 ? edges.w : edges.y);
    adapt = which >> 24;
    paint = color;
}
)";

// Sums the signed area that the outline's edges cover in this pixel. Each edge is measured in
// pixels from the pixel's centre and cut to its height; one that misses that height, or is level,
// adds nothing and is skipped before the division. Otherwise it adds its height times the share of
// the pixel to its right. With an upward edge at -3 and a downward one at 3, the sum is 1 + 0,
// fully covered; an upright edge through the centre gives 0.5. Edges of opposite direction cancel,
// which leaves holes open, and abs accepts either direction.
const char* const text_fragment = R"(
in vec2 at;
in vec4 paint;
flat in int first;
flat in int count;
flat in uint adapt;
uniform samplerBuffer outlines;
out vec4 result;

void main() {
    vec2 pixel = max(vec2(length(vec2(dFdx(at.x), dFdy(at.x))), length(vec2(dFdx(at.y), dFdy(at.y)))),
                     vec2(1e-7));
    float covered = 0.0;
    for (int i = first; i < first + count; ++i) {
        vec4 edge = (texelFetch(outlines, i) - at.xyxy) / pixel.xyxy;
        float low = clamp(edge.y, -0.5, 0.5), high = clamp(edge.w, -0.5, 0.5);
        if (low == high) continue;
        float t = ((low + high) * 0.5 - edge.y) / (edge.w - edge.y);
        covered += (high - low) * clamp(0.5 - mix(edge.x, edge.z, t), 0.0, 1.0);
    }
    vec4 color = ink(paint, adapt);
    result = vec4(color.rgb, color.a * min(abs(covered), 1.0));
}
)";

}  // namespace quv::ui::shaders
