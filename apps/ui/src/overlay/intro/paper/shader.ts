/** One triangle that covers the canvas. */
export const VERTEX = `
attribute vec2 position;
void main() {
  gl_Position = vec4(position, 0.0, 1.0);
}`

/** Four fields of colour drift over paper with a fine grain. Colours are mixed in Oklab, where mixtures stay clean. */
export const FRAGMENT = `
precision highp float;

uniform vec2 uResolution;
uniform float uTime;
uniform float uGrain;
uniform float uBloom;
uniform float uScale;
uniform vec3 uPaper;
uniform vec3 uField1;
uniform vec3 uField2;
uniform vec3 uField3;
uniform vec3 uField4;

float hash(vec2 p) {
  vec3 q = fract(vec3(p.xyx) * 0.1031);
  q += dot(q, q.yzx + 33.33);
  return fract((q.x + q.y) * q.z);
}

float weight(vec2 at, float aspect, vec2 home, vec2 drift, float speed, float phase) {
  vec2 centre = home + drift * vec2(sin(uTime * speed + phase), cos(uTime * speed * 0.83 + phase * 1.7));
  vec2 distance = at - centre;
  distance.x *= aspect;
  return exp(-1.55 * dot(distance, distance));
}

vec3 linearOf(vec3 lab) {
  float l = lab.x + 0.3963377774 * lab.y + 0.2158037573 * lab.z;
  float m = lab.x - 0.1055613458 * lab.y - 0.0638541728 * lab.z;
  float s = lab.x - 0.0894841775 * lab.y - 1.2914855480 * lab.z;
  vec3 cone = vec3(l * l * l, m * m * m, s * s * s);
  return vec3(
    dot(cone, vec3(4.0767416621, -3.3077115913, 0.2309699292)),
    dot(cone, vec3(-1.2684380046, 2.6097574011, -0.3413193965)),
    dot(cone, vec3(-0.0041960863, -0.7034186147, 1.7076147010))
  );
}

vec3 encoded(vec3 colour) {
  vec3 inRange = clamp(colour, 0.0, 1.0);
  return mix(1.055 * pow(inRange, vec3(1.0 / 2.4)) - 0.055, 12.92 * inRange, vec3(lessThan(inRange, vec3(0.0031308))));
}

void main() {
  vec2 uv = gl_FragCoord.xy / uResolution;
  float aspect = uResolution.x / uResolution.y;
  vec2 at = 0.5 + (uv - 0.5) / uScale;

  float w1 = weight(at, aspect, vec2(0.0, 1.0), vec2(0.10, 0.07), 0.21, 0.0);
  float w2 = weight(at, aspect, vec2(1.0, 1.0), vec2(0.09, 0.10), 0.17, 1.3);
  float w3 = weight(at, aspect, vec2(1.0, 0.0), vec2(0.11, 0.07), 0.24, 2.1);
  float w4 = weight(at, aspect, vec2(0.0, 0.0), vec2(0.08, 0.10), 0.19, 3.7);
  float total = max(w1 + w2 + w3 + w4, 0.0001);

  vec3 blend = (w1 * uField1 + w2 * uField2 + w3 * uField3 + w4 * uField4) / total;
  // Averaging hues pulls them towards grey.
  float chroma =
    (w1 * length(uField1.yz) + w2 * length(uField2.yz) + w3 * length(uField3.yz) + w4 * length(uField4.yz)) / total;
  blend.yz *= chroma / max(length(blend.yz), 0.0001);

  vec3 lab = mix(uPaper, blend, (1.0 - exp(-1.6 * total)) * uBloom);
  lab.x += 0.035 * smoothstep(0.35, 1.1, uv.y) * uBloom;
  vec3 colour = encoded(linearOf(lab));

  vec2 pixel = floor(gl_FragCoord.xy);
  float grain = hash(pixel) + hash(pixel + 71.3) - 1.0;
  float luma = dot(colour, vec3(0.299, 0.587, 0.114));
  colour += grain * uGrain * (0.45 + 0.55 * smoothstep(0.0, 0.6, luma));
  // Against banding.
  colour += (hash(pixel + 13.7) - 0.5) / 255.0;
  gl_FragColor = vec4(colour, 1.0);
}`
