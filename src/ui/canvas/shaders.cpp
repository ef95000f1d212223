/*
 * Holds the GLSL sources that draw triangles, lines, markers, wide or dashed lines, and texts. A
 * shader is the text of `head` followed by one of the constants below, which call functions that
 * `head` defines. The vertex shaders convert drawing units to clip space with `turn`, `scale`,
 * `shift` and `offset`, and all but the one for triangles build a rectangle around the shape. They
 * pass the place within that shape on as `at`, from which the fragment shader computes the covered
 * share. This share is multiplied into the alpha, so edges are only smooth if blending is on.
 */
#include "ui/canvas/shaders.h"

#include "base/numbers.h"
#include "model/appearance.h"
#include "ui/canvas/renderer.h"

// The shaders draw each line, marker and glyph as a rectangle that is slightly larger than the
// shape. For each pixel of the rectangle they compute which share of it the shape covers, and the
// colour becomes as opaque as that share. So edges are smooth without multisampling.
//
// Example: a horizontal line is one pixel wide. If it lies on a row of pixels, it covers that row
// completely. Between two rows it would cover half of both, and look thick and pale. So
// `onto_pixels` moves horizontal and vertical lines to the nearest row or column.
namespace quv::ui::shaders {
namespace {

/// Returns GLSL constants with the dashes of all linetypes in one array, and the index at which
/// each linetype begins.
std::string dash_table() {
    // The first linetype begins at index 0. The loop then adds one number after each linetype, so
    // `begins` gets one number more than there are linetypes.
    std::string dashes, begins = "0";
    std::size_t count = 0;
    // The position of a linetype in `LINETYPES` is its number in the shaders, where the lowest
    // byte of a line's style selects it. Another order here would change the dashes of lines whose
    // style keeps its number.
    for (const Linetype& linetype : LINETYPES) {
        // `drawn_until` reads the values in pairs, first the length that is drawn and then the
        // gap. So each linetype needs an even number of values, or the last gap would be read from
        // the next linetype.
        for (float dash : linetype.dashes) {
            if (count++ > 0) dashes += ", ";
            dashes += format_fixed_decimals(static_cast<double>(dash), 2);
        }
        // `count` is now the end of this linetype and the beginning of the next one. Example:
        // linetypes with 0, 2 and 4 values give "0, 0, 2, 6". The first one has the empty range
        // from 0 to 0, so `dash_period` returns 0 and the line is continuous. The last number
        // closes the range of the last linetype, which needs no special case in the shaders.
        begins += ", " + std::to_string(count);
    }
    const std::string patterns = std::to_string(LINETYPES.size());
    const std::string size = std::to_string(count);
    // The declared sizes must agree with the number of values in the lists, or the shaders do not
    // compile. For the same reason, at least one linetype must have dashes, since GLSL has no
    // arrays of size 0.
    return "const int patterns = " + patterns + ";\n" +                               //
           "const int dash_begin[" + patterns + " + 1] = int[](" + begins + ");\n" +  //
           "const float dashes[" + size + "] = float[](" + dashes + ");\n";
}

}  // namespace

// Returns the beginning of every shader: the uniforms and the functions that all share. Line widths
// and dashes are measured in points of the screen, so that zooming needs no new geometry.
std::string head() {
    // The shaders take this distance from the C++ constant, so the two cannot differ. It is in
    // points, and `ink` multiplies it by `ppp`: with 4 points and 2 pixels per point, adaptive
    // lines stay black up to 8 pixels beside the paper.
    const std::string edge = format_fixed_decimals(double{CanvasPicture::paper_edge}, 1);
    return "#version 330 core\n" + dash_table() + "const float paper_edge = " + edge + ";\n" + R"(
layout(std140) uniform View {
    vec2 scale;   // size of a drawing unit in clip space
    vec2 offset;  // the centre of the view in clip space
    vec2 view;    // size of the canvas in pixels
    float ltscale;
    float lwt;   // 1 if lineweights are shown
    vec4 paper;  // lower left and upper right corner of the paper, in pixels of the window
    vec3 desk;   // colour of the ground beside the paper
    float ppp;   // pixels for each point of the screen
};
uniform vec2 shift;  // from the view's centre to the origin of the coordinates, in clip space
uniform mat2 turn;   // rotation and scale of objects that are being moved

// Converts clip space to pixels from the lower left corner of the canvas, and back.
vec2 to_pixels(vec2 clip) { return (clip * 0.5 + 0.5) * view; }
vec2 to_clip(vec2 pixels) { return pixels / view * 2.0 - 1.0; }

// Returns the position nearest to `place` at which horizontal and vertical lines of this width fill
// whole pixels. If two such positions are equally near, returns the one farther up or to the right.
// Otherwise, rounding errors could move a line down and its highlight up.
vec2 whole_pixel(vec2 place, float width) {
    float odd = mod(max(round(width), 1.0), 2.0) * 0.5;
    return floor(place + 0.51 - odd) + odd;
}

// Moves the end of a long horizontal or vertical line onto whole pixels. Between two rows of pixels
// the line would look thick and pale. Where two of these lines meet, neither sticks out.
vec2 onto_pixels(vec2 place, vec2 way, float width) {
    if (min(abs(way.x), abs(way.y)) >= 0.02) return place;
    return mix(place, whole_pixel(place, width), smoothstep(12.0, 24.0, length(way)));
}

// Returns a corner of the rectangle in which a line is drawn. `at` becomes the place of the corner
// along the line and across it, in pixels.
vec4 line_corner(int corner, vec2 from, vec2 to, float width, out vec2 at, out float length_) {
    vec2 way = to - from;
    from = onto_pixels(from, way, width);
    to = onto_pixels(to, way, width);
    length_ = length(to - from);
    vec2 along = length_ < 1e-4 ? vec2(1, 0) : (to - from) / length_;
    float reach = width * 0.5 + 0.5;
    at = vec2((corner & 1) == 0 ? -reach : length_ + reach, (corner & 2) == 0 ? -reach : reach);
    return vec4(to_clip(from + along * at.x + vec2(-along.y, along.x) * at.y), 0, 1);
}

// Returns the width of a styled line in pixels.
float line_width(uint style) {
    return ppp * (lwt < 0.5 ? 1.0 : max(float((style >> 8) & 255u) / 4.0, 1.0));
}

// Returns how far a line is drawn beyond one of its ends. `end` is the LineEnd at this end. At the
// edge of a hatched area, the result is `at_edge`, since the line must not stick out of the area.
// Elsewhere it is `free`, but 0 for a translucent line that meets another line.
float reach_beyond(uint end, float alpha, float free, float at_edge) {
    if (end == 1u) return at_edge;
    return end == 2u || alpha == 1.0 ? free : 0.0;
}

// Returns the length of a dash pattern, or 0 for a continuous line.
float dash_period(uint pattern) {
    float period = 0.0;
    if (pattern >= uint(patterns)) return period;
    for (int i = dash_begin[pattern]; i < dash_begin[pattern + 1u]; ++i) period += dashes[i];
    return period;
}

// Returns the colour of a pixel at the place `at`. The colour may depend on whether the pixel lies
// on the white paper or on the dark ground beside it. `adaptive` is a number of the namespace
// `adapts`:
// - 1, `like_foreground`: black on the paper.
// - 3, `like_ground`: white on the paper, and the colour of the ground beside it.
// - 4, `like_dark_line`: lighter on the dark ground, where dark lines could hardly be seen.
// - With any other number, the colour stays the same.
vec4 ink(vec4 color, uint adaptive, vec2 at) {
    float edge = adaptive == 1u ? paper_edge * ppp : 0.0;
    bool on_paper = all(greaterThan(at, paper.xy - edge)) && all(lessThan(at, paper.zw + edge));
    if (adaptive == 3u) return vec4(on_paper ? vec3(1) : desk, 1);
    if (adaptive == 1u && on_paper) return vec4(0, 0, 0, color.a);
    if (adaptive == 4u && !on_paper) {
        float lightness = dot(color.rgb, vec3(0.3, 0.59, 0.11));
        return vec4(color.rgb + max(100.0 / 255.0 - lightness, 0.0), color.a);
    }
    return color;
}
)";
}

// Draws filled triangles. Example for x: with a scale of 0.002, a shift of 0.1 and no offset or
// turn, a point at 100 comes to 0.3 in clip space, which is pixel 650 on a canvas 1000 pixels
// wide. With a `glow`, `adapt` becomes 0, so that `ink` leaves the colour alone. Otherwise an
// adaptive triangle would turn black or white instead of showing the highlight.
const char* const plain_vertex = R"(
layout(location = 0) in vec2 p;
layout(location = 1) in vec4 color;
layout(location = 2) in uint adaptive;
uniform vec4 glow;  // colour for all triangles; if its alpha is 0, they keep their own colours
out vec4 paint;
flat out uint adapt;

void main() {
    gl_Position = vec4(turn * p * scale + shift + offset, 0, 1);
    paint = glow.a > 0.0 ? glow : color;
    adapt = glow.a > 0.0 ? 0u : adaptive;
}
)";

// Computes no coverage, unlike the other fragment shaders. `gl_FragCoord` counts pixels from the
// lower left corner of the render target, so `paper` must be given in the same coordinates.
const char* const plain_fragment = R"(
in vec4 paint;
flat in uint adapt;
out vec4 result;

void main() { result = ink(paint, adapt, gl_FragCoord.xy); }
)";

// Draws each line as a rectangle. Each pixel computes which share of the pixel the line covers. An
// opaque line is extended at both ends by half its width, which fills the corners between lines. A
// translucent line is not extended, since a darker spot would appear where two of them overlap.
const char* const line_vertex = R"(
layout(location = 0) in vec2 a;
layout(location = 1) in vec4 color;
// The lowest byte says how the colour adapts to the background, which is white on the paper and
// dark beside it (`adaptive` in the function `ink`). The bits above it are the LineEnd at the end
// `a`.
layout(location = 2) in uint look_a;
layout(location = 3) in vec2 b;
layout(location = 4) in uint look_b;
out vec4 paint;
out vec2 at;  // place along the line and across it, in pixels
flat out float length_;
flat out float width;
flat out vec2 reach;  // how far the line reaches beyond each end, in pixels
flat out uint adapt;

void main() {
    vec2 from = to_pixels(turn * a * scale + shift + offset);
    vec2 to = to_pixels(turn * b * scale + shift + offset);
    width = ppp;
    gl_Position = line_corner(gl_VertexID, from, to, width, at, length_);

    // Lines of a hatch have square ends. If a slanting line ends at the edge of the hatched area,
    // one corner of this end would stick out of the area, so the line is made shorter. `slant` is 0
    // for a horizontal or vertical line, and 1 at 45 degrees. The line then has the right length if
    // the edge of the area is horizontal or vertical, as most edges are.
    vec2 way = abs(to - from);
    float slant = min(way.x, way.y) / max(max(way.x, way.y), 1e-4);
    reach = vec2(reach_beyond(look_a >> 8, color.a, 1.0, -slant),
                 reach_beyond(look_b >> 8, color.a, 1.0, -slant)) * width * 0.5;
    paint = color;
    adapt = look_a & 255u;
}
)";

// Its inputs match the outputs of both `line_vertex` and `marker_vertex`. The covered share is the
// product of the share across the line and the share along it. Example: for a width of 1, a pixel
// on the axis has `beside` = -0.5 and is fully covered, and one 0.75 pixels away has 0.25 and is
// covered by a quarter. A negative `reach` shortens the line. An opaque line of length 0 with free
// ends still appears, as a square as wide as the line.
const char* const line_fragment = R"(
in vec4 paint;
in vec2 at;
flat in float length_;
flat in float width;
flat in vec2 reach;
flat in uint adapt;
out vec4 result;

void main() {
    float beside = abs(at.y) - width * 0.5;
    float beyond = max(-at.x - reach.x, at.x - length_ - reach.y);
    float covered = clamp(0.5 - beside, 0.0, 1.0) * clamp(0.5 - beyond, 0.0, 1.0);
    vec4 color = ink(paint, adapt, gl_FragCoord.xy);
    result = vec4(color.rgb, color.a * covered);
}
)";

// Draws the lines of markers, which have the same size at every zoom. Only the position of a marker
// is in units of the drawing.
const char* const marker_vertex = R"(
layout(location = 0) in vec2 p;
layout(location = 1) in vec4 ways;  // from `p` to both ends of the line, in screen points
layout(location = 2) in uint style;
layout(location = 3) in vec4 color;
out vec4 paint;
out vec2 at;
flat out float length_;
flat out float width;
flat out vec2 reach;
flat out uint adapt;

void main() {
    width = line_width(style);
    vec2 place = whole_pixel(to_pixels(turn * p * scale + shift + offset), width);
    gl_Position = line_corner(gl_VertexID, place + ways.xy * ppp, place + ways.zw * ppp, width, at,
                              length_);
    reach = vec2(color.a < 1.0 ? 0.0 : width * 0.5);
    paint = color;
    adapt = (style >> 16) & 255u;
}
)";

// Draws wide and dashed lines. Their ends are round, so that there is no notch where two lines
// meet.
const char* const styled_vertex = R"(
layout(location = 0) in vec4 ends;
// x: the length of the connected lines before this one, so that their dashes continue on this line.
// y: the linetype scale.
layout(location = 1) in vec2 chain;
layout(location = 2) in uint style;  // the highest byte has the LineEnd of both ends
layout(location = 3) in vec4 color;
out vec4 paint;
out vec2 at;  // place along the line and across it, in pixels
flat out float length_;
flat out float half_width;
flat out vec2 reach;        // how far the line reaches beyond each end, in pixels
flat out float dash_start;  // place in the dash pattern where the line begins
flat out float dash_step;   // size of a pixel, in the unit in which the dashes are measured
flat out uint pattern;
flat out uint adapt;

void main() {
    vec2 from = to_pixels(turn * ends.xy * scale + shift + offset);
    vec2 to = to_pixels(turn * ends.zw * scale + shift + offset);
    float width = line_width(style);
    half_width = width * 0.5;
    gl_Position = line_corner(gl_VertexID, from, to, width, at, length_);
    float round_end = half_width + 1.0;
    reach = vec2(reach_beyond((style >> 24) & 3u, color.a, round_end, 0.0),
                 reach_beyond(style >> 26, color.a, round_end, 0.0));
    pattern = style & 255u;
    adapt = (style >> 16) & 255u;
    paint = color;

    dash_step = 1.0 / (ppp * max(ltscale, 1e-6) * chain.y);
    float pixels_per_unit = scale.x * view.x * 0.5;
    dash_start = chain.x * pixels_per_unit * dash_step;
    float period = dash_period(pattern);
    if (period > 0.0) dash_start = mod(dash_start, period);
}
)";

// The distance to the nearest point of the line makes the ends round, and `reach` can then cut
// them off straight. For the dashes, `on_dashes` subtracts two values of `drawn_until`, which
// gives the drawn length within one pixel. Example: 4 drawn, 2 gap, and a pixel of size 1 at 4.2.
// It extends from 3.7 to 4.7, so the share is 4 - 3.7 = 0.3. If a pixel spans many periods, the
// line becomes evenly paler instead of flickering. The test for a period of 0 must come first,
// since `drawn_until` divides by it.
const char* const styled_fragment = R"(
in vec4 paint;
in vec2 at;
flat in float length_;
flat in float half_width;
flat in vec2 reach;
flat in float dash_start;
flat in float dash_step;
flat in uint pattern;
flat in uint adapt;
out vec4 result;

// Returns how much of the dash pattern is drawn from its start up to a place.
float drawn_until(float place, float period) {
    float all = 0.0, part = 0.0, rest = mod(place, period);
    for (int i = dash_begin[pattern]; i < dash_begin[pattern + 1u]; i += 2) {
        all += dashes[i];
        part += clamp(rest, 0.0, dashes[i]);
        rest -= dashes[i] + dashes[i + 1];
    }
    return floor(place / period) * all + part;
}

// Returns the share of a pixel that lies on dashes.
float on_dashes(float along) {
    float period = dash_period(pattern);
    if (period <= 0.0) return 1.0;
    float place = dash_start + clamp(along, 0.0, length_) * dash_step, half_ = dash_step * 0.5;
    return (drawn_until(place + half_, period) - drawn_until(place - half_, period)) / dash_step;
}

void main() {
    float beyond = max(max(-at.x, at.x - length_), 0.0);
    float covered = clamp(half_width + 0.5 - length(vec2(beyond, at.y)), 0.0, 1.0);
    covered *= clamp(0.5 - max(-at.x - reach.x, at.x - length_ - reach.y), 0.0, 1.0);
    vec4 color = ink(paint, adapt, gl_FragCoord.xy);
    result = vec4(color.rgb, color.a * covered * on_dashes(at.x));
}
)";

// Draws each glyph as a rectangle. Each pixel computes from the edges of the outline which share of
// the pixel the glyph covers. So texts are sharp at every size and rotation, and the time depends
// on the number of pixels, not of glyphs.
const char* const text_vertex = R"(
layout(location = 0) in vec2 p;      // beginning of the baseline
layout(location = 1) in vec2 right;  // vector along the baseline, as long as the text height
// The distance from the beginning of the baseline to the glyph, and a factor for the glyph's width.
layout(location = 2) in vec2 wide;
// The number of the glyph. The highest byte says how the colour adapts to the background, which is
// white on the paper and dark beside it (`adaptive` in the function `ink`).
layout(location = 3) in uint which;
layout(location = 4) in vec4 color;
uniform samplerBuffer glyphs;
out vec2 at;
out vec4 paint;
flat out int first;
flat out int count;
flat out uint adapt;

// Moves the beginning of a horizontal or vertical baseline onto whole pixels. Otherwise the glyphs
// would be blurred at one zoom and sharp at the next. All glyphs of a line move by the same
// distance.
vec2 baseline(vec2 start, vec2 along) {
    const float even = 1e-3;
    vec2 whole = whole_pixel(start, 2.0);
    if (abs(along.y) < even * abs(along.x)) return vec2(start.x, whole.y);
    if (abs(along.x) < even * abs(along.y)) return vec2(whole.x, start.y);
    return start;
}

void main() {
    int glyph = int(which & 0xFFFFFFu);
    vec4 box = texelFetch(glyphs, glyph * 2);
    vec4 edges = texelFetch(glyphs, glyph * 2 + 1);
    vec2 along = turn * right;
    float height = length(along * scale * view * 0.5);                // text height in pixels
    vec2 margin = vec2(1.0 / wide.y, 1.0) * 0.5 / max(height, 1e-3);  // half a pixel
    vec2 corner = vec2((gl_VertexID & 1) == 0 ? box.x - margin.x : box.z + margin.x,
                       (gl_VertexID & 2) == 0 ? box.y - margin.y : box.w + margin.y);
    vec2 start = to_pixels(turn * p * scale + shift + offset);
    if (glyph != 0) start = baseline(start, along);  // glyph 0 is a bar in place of tiny text
    vec2 way = along * (wide.x + corner.x * wide.y) + vec2(-along.y, along.x) * corner.y;
    gl_Position = vec4(to_clip(start) + way * scale, 0, 1);
    at = corner;
    bool is_small = height < 20.0 * ppp;
    first = int(is_small ? edges.z : edges.x);
    count = int(is_small ? edges.w : edges.y);
    adapt = which >> 24;
    paint = color;
}
)";

// Adds up, for each edge, the part of the pixel to the right of it, with a sign for up or down.
// Example: a stem from -0.2 to 2 pixels beside the pixel's centre gives 0.7 for its left edge and
// 0 for its right one, so 0.7 is covered. Outlines must be closed, or everything to the right of a
// gap would be filled, and holes must run the opposite way. Skipping edges with `low == high` also
// avoids dividing by zero for horizontal ones.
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
    vec4 color = ink(paint, adapt, gl_FragCoord.xy);
    result = vec4(color.rgb, color.a * min(abs(covered), 1.0));
}
)";

}  // namespace quv::ui::shaders
