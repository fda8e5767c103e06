/** Covers the picture with one triangle. */
export const COVER = `#version 300 es
void main() {
  gl_Position = vec4(vec2(gl_VertexID & 1, gl_VertexID >> 1) * 4.0 - 1.0, 0.0, 1.0);
}`

/**
 * `RING` and `DUST` both start with this text, and `#version` has to be the first thing in a
 * shader's source, so nothing may come before it here or before `${SHARED}` there. `random` hashes
 * a whole number to a fraction from 0 to 1 and relies on 32-bit unsigned products that wrap, hence
 * `highp int`. It keeps no state: the same input gives the same result in each frame. `DUST` uses
 * that to keep a particle's chances steady, while `RING` mixes `uFrame` in so its jitter changes.
 * Both multiply what they write by `uEncode`, and `COMPOSITE` divides by it again.
 */
const SHARED = `#version 300 es
precision highp float;
precision highp int;
uniform vec2 uCentre;
uniform float uRadius, uRatio, uEncode, uFill, uInside, uTime, uGlow;
uniform vec3 uRim;

float random(uint value) {
  uint state = value * 747796405u + 2891336453u;
  uint word = ((state >> ((state >> 28u) + 4u)) ^ state) * 277803737u;
  return float((word >> 22u) ^ word) / 4294967295.0;
}
`

/** The light inside the sphere, the glow of its rim, two crackling strands on it, and sparks. The fourth channel tells what is hot. */
export const RING = `${SHARED}
uniform float uLine, uBins, uFrame, uCrackle, uHaze, uPresence, uUnfold, uBloom;
uniform vec3 uRimHot, uRimMid, uRimDeep, uSpark, uSparkGlow, uHazeColor, uEdgeColor;
uniform vec4 uHarmonics[2], uRates[2], uPhases[2], uFlareHarmonics[2], uFlareRates[2], uFlarePhases[2];
uniform vec4 uSparks[4];
out vec4 light;

const float TURN = 6.283185307;
const vec4 BANDS = vec4(0.35, 0.3, 0.22, 0.13);

float bell(float distance, float width) { return exp(-distance * distance / (width * width)); }

float pool(vec2 at) {
  float far = length(at - vec2(0.0, -1.0 + 0.34 * uFill)) / (0.8 + 0.55 * uFill);
  return far < 0.6 ? mix(0.5, 0.22, far / 0.6) : max(0.0, 0.22 * (1.0 - (far - 0.6) / 0.4));
}

vec3 insideLight(vec2 at) {
  float haze = pool(at) * (0.55 + 0.45 * sqrt(max(0.0, 1.0 - dot(at, at))));
  float edge = 0.5 * pow(smoothstep(0.62, 1.0, length(at - vec2(0.0, 0.2)) / 1.2), 1.4);
  return uInside * (uHazeColor * haze * uHaze + uEdgeColor * edge * (0.5 + 0.5 * uHaze));
}

vec3 rimLight(float off, float dimming) {
  float halo = 1.0 - smoothstep(0.05 * uRadius, 0.105 * uRadius, abs(off - 0.0213 * uRadius));
  return uRimDeep * 0.18 * halo * dimming * uGlow * uBloom
    + uRim * 0.12 * bell(off + 0.0383 * uRadius, 0.032 * uRadius) * uGlow * uBloom
    + uRim * 0.32 * bell(off, max(0.0117 * uRadius, uLine)) * uPresence * uUnfold;
}

float offsetAt(int strand, float bin, float angle, float wave, float jitter) {
  vec4 sines = sin(uHarmonics[strand] * angle + uRates[strand] * uTime + uPhases[strand]);
  uint place = uint(mod(bin, uBins)) + uint(strand) * 1013u + uint(uFrame) * 7919u;
  return wave * uFlareHarmonics[strand].w * dot(BANDS, sines) + jitter * (random(place) - 0.5);
}

vec4 strandLight(int strand, float radius, float angle, float dimming, float wave, float jitter, float flare) {
  float step = TURN / uBins;
  float bin = floor(angle / step);
  float first = offsetAt(strand, bin, bin * step, wave, jitter);
  float second = offsetAt(strand, bin + 1.0, (bin + 1.0) * step, wave, jitter);
  float middle = uRadius + mix(first, second, angle / step - bin);
  float slope = (second - first) / (step * max(radius, 1.0));
  float steep = sqrt(1.0 + slope * slope);
  float off = abs(radius - middle) / steep;

  float swell = 0.5 + 0.5 * sin(3.0 * angle + 0.7 * uTime + 1.7 * uFlarePhases[strand].x);
  float width = uLine * uFlareRates[strand].w * (0.8 + 0.4 * swell);
  float brightness = uFlarePhases[strand].w * uPresence;
  float core = bell(off, width) * brightness;
  vec3 color = uRimHot * 0.8 * core + uRim * 0.32 * exp(-off * off / (3.0 * width * width)) * brightness;

  vec3 waves = sin(uFlareHarmonics[strand].xyz * angle + uFlareRates[strand].xyz * uTime + uFlarePhases[strand].xyz);
  float rise = max(0.0, dot(waves, vec3(1.0 / 3.0)));
  float out1 = rise * rise * flare;
  float far = abs(radius - middle - out1) / steep;
  float near = abs(radius - middle - 0.6 * out1) / steep;
  float close = abs(radius - middle - 0.25 * out1) / steep;
  color += (uRimDeep * (0.07 * bell(far, 0.09 * uRadius) + 0.16 * bell(far, 0.05 * uRadius))
    + uRimMid * 0.28 * bell(near, 0.027 * uRadius)
    + uRim * 0.38 * bell(close, 0.013 * uRadius)) * dimming * uGlow * uBloom;
  return vec4(color, core);
}

vec2 around(float angle, float radius) { return vec2(cos(angle), sin(angle)) * radius * uRadius; }

vec4 sparkLight(vec4 spark, vec2 at) {
  float middle = spark.x + 0.5 * spark.y;
  if (spark.w <= 0.002 || distance(at, around(middle, 0.93)) > uRadius * (0.6 * abs(spark.y) + 0.1) + 12.0) return vec4(0.0);
  vec2 start = around(spark.x, 0.955), bend = around(middle, 0.955 - spark.z), end = around(spark.x + spark.y, 0.955);
  vec2 from = start;
  float nearest = 1e6, along = 0.0;
  for (int piece = 1; piece <= 10; piece++) {
    float part = float(piece) / 10.0;
    vec2 to = mix(mix(start, bend, part), mix(bend, end, part), part);
    vec2 way = to - from;
    float on = clamp(dot(at - from, way) / max(dot(way, way), 1e-6), 0.0, 1.0);
    float off = distance(at, from + way * on);
    if (off < nearest) {
      nearest = off;
      along = (float(piece) - 1.0 + on) / 10.0;
    }
    from = to;
  }
  float taper = sqrt(max(sin(3.14159265 * along), 0.0));
  float width = uLine * (0.55 + 0.6 * taper);
  float core = bell(nearest, width);
  float glow = exp(-nearest * nearest / (12.0 * width * width));
  return vec4((uSpark * 0.95 * core + uSparkGlow * 0.4 * glow) * spark.w * taper, core * spark.w * taper * 0.6);
}

void main() {
  vec2 at = gl_FragCoord.xy / uRatio - uCentre;
  float radius = length(at);
  float angle = mod(atan(at.y, at.x) + TURN, TURN);
  float off = radius - uRadius;
  float dimming = 1.0 - 0.35 * pow(max(at.y / max(radius, 1e-4), 0.0), 1.5);
  float roughness = 0.3 + 1.4 * uCrackle;
  float wave = 0.016 * uRadius * roughness * uUnfold;
  float jitter = 0.0048 * uRadius * roughness * uUnfold;
  float flare = 0.064 * uRadius * (0.4 + 1.2 * uCrackle) * 0.35 * 1.6 * uUnfold;

  vec4 sum = vec4(rimLight(off, dimming), 0.0);
  if (off < 0.0) sum.rgb += insideLight(at / uRadius);
  if (abs(off) < 2.0 * wave + flare + 0.3 * uRadius)
    for (int strand = 0; strand < 2; strand++) sum += strandLight(strand, radius, angle, dimming, wave, jitter, flare);
  for (int spark = 0; spark < 4; spark++) sum += sparkLight(uSparks[spark], at);
  light = sum * uEncode;
}`

/** Where each particle of dust floats now, and how it shines. */
export const DUST = `${SHARED}
uniform sampler2D uHome, uSeed;
uniform vec2 uSize, uTurn;
uniform float uReveal;
uniform vec3 uTones[5];
out vec3 shine;
out float size;

float chance(int number) { return random(uint(7 * gl_VertexID + number)); }

/** Gives the place, and how far the dust is spread there. */
vec4 settled(vec3 home) {
  float bend = exp2((0.5 - uFill) * 1.8);
  float height = clamp((home.y + 1.0) / 2.0, 0.0, 1.0);
  float y = 2.0 * pow(height, bend) - 1.0;
  float scale = sqrt(max(0.0, 1.0 - y * y)) / sqrt(max(0.0001, 1.0 - home.y * home.y));
  float spread = clamp(bend * pow(max(height, 0.001), bend - 1.0) * scale, 0.25, 1.0);
  return vec4(home.x * scale, y, home.z * scale, spread);
}

vec3 turned(vec3 at) {
  vec2 yaw = vec2(cos(uTurn.x), sin(uTurn.x)), pitch = vec2(cos(uTurn.y), sin(uTurn.y));
  at = vec3(yaw.x * at.x + yaw.y * at.z, at.y, yaw.x * at.z - yaw.y * at.x);
  return vec3(at.x, pitch.x * at.y + pitch.y * at.z, pitch.x * at.z - pitch.y * at.y);
}

void main() {
  ivec2 texel = ivec2(gl_VertexID % 256, gl_VertexID / 256);
  vec4 home = texelFetch(uHome, texel, 0), seed = texelFetch(uSeed, texel, 0);
  vec4 rest = settled(home.xyz);
  float part = fract(uTime / seed.z + seed.y);
  float life = sin(3.14159265 * part);
  float wobble = 0.002 + 0.006 * chance(1);
  vec2 pace = 0.8 + 2.4 * vec2(chance(2), chance(4));
  vec3 at = rest.xyz + vec3(0.0, seed.w * (part - 0.5), 0.0) + wobble * vec3(
    sin(pace.x * uTime + 40.0 * seed.y),
    cos(pace.y * uTime + 30.0 * seed.z),
    sin((pace.x + pace.y) / 2.0 * uTime + 20.0 * seed.w));
  at = turned(at);

  float out1 = length(at.xy);
  float within = 1.0 - smoothstep(0.955, 0.985, out1);
  if (length(at) > 0.975) at *= 0.975 / length(at);
  float front = at.z / 2.0 + 0.5;
  float twinkle = mix(1.0, smoothstep(-0.9, -0.6, sin(uTime * (2.0 + 6.0 * chance(5)) + 6.283185307 * chance(6))), 0.25);
  float order = (home.y + 1.0) / 2.0 * 0.55 + 0.25 * chance(8);
  float shown = smoothstep(order, order + 0.2, uReveal);
  float opacity = chance(9) < 0.5 || home.w == 4.0 ? 1.0 : 0.6;

  float wide = seed.x * 1.8 * (0.35 + 0.95 * life) * mix(1.0, 0.7 + 0.6 * front, 0.3) * mix(0.5, 1.0, shown);
  float rim = smoothstep(0.8, 0.97, out1);
  shine = (uTones[int(home.w)] + uRim * rim * rim * 0.12) * opacity * smoothstep(0.04, 0.12, life) * twinkle
    * mix(1.0, 0.35 + 0.8 * front, 0.3) * shown * within * uInside * sqrt(rest.w) * uEncode * 0.4;
  size = wide * uRatio;
  gl_PointSize = size + 2.0;
  gl_Position = vec4((uCentre + at.xy * uRadius) / uSize * 2.0 - 1.0, 0.0, 1.0);
}`

/**
 * Draws one particle from `DUST` as a soft disc; `shine` and `size` must match its outputs in name
 * and type. The `2.0` repeats the margin that `DUST` adds to `gl_PointSize`, so `off` comes out in
 * pixels and the soft edge has room; change both together. With `size` 4 the point is 6 pixels
 * wide: coverage is 1 up to 1.5 pixels from the middle, 0.5 at 2 and 0 from 2.5. The `max` keeps a
 * particle narrower than a pixel at a radius of half a pixel. The zero in the fourth channel marks
 * dust as not hot.
 */
export const DUST_POINT = `#version 300 es
precision highp float;
in vec3 shine;
in float size;
out vec4 light;
void main() {
  float off = length(gl_PointCoord - 0.5) * (size + 2.0);
  float coverage = clamp(max(size / 2.0, 0.5) - off + 0.5, 0.0, 1.0);
  if (coverage == 0.0) discard;
  light = vec4(shine * coverage, 0.0);
}`

/** Turns the gathered light into colour: ink on a light ground, a glow on a dark one. */
export const COMPOSITE = `#version 300 es
precision highp float;
uniform sampler2D uScene;
uniform float uEncode;
uniform bool uLight;
out vec4 color;

vec4 inked(vec3 light, float hot, float peak) {
  vec3 hue = light / max(peak, 0.0001);
  float cover = 1.0 - exp(-2.4 * peak);
  float core = clamp(0.7 * hot, 0.0, 1.0) * cover;
  vec3 ink = hue * mix(0.92, 0.72, cover);
  return vec4(mix(vec3(1.0), hue, 0.22) * core + ink * cover * (1.0 - core), core + cover * (1.0 - core));
}

vec4 glowing(vec3 light, float peak) {
  light += 0.25 * max(peak - 1.8, 0.0);
  light = min(light, 0.6) + 0.4 * (1.0 - exp(-max(light - 0.6, 0.0) / 0.4));
  return vec4(light, max(light.r, max(light.g, light.b)));
}

void main() {
  vec4 scene = texelFetch(uScene, ivec2(gl_FragCoord.xy), 0) / uEncode;
  vec3 light = max(scene.rgb, 0.0);
  float peak = max(light.r, max(light.g, light.b));
  color = uLight ? inked(light, scene.a, peak) : glowing(light, peak);
}`
