/** How many bursts may be alive at once. */
export const glowMaxBursts = 8;

/** One triangle that covers the whole canvas. */
const glowVertexShader = `#version 300 es
void main() {
  vec2 corner = vec2(gl_VertexID == 1 ? 3.0 : -1.0, gl_VertexID == 2 ? 3.0 : -1.0);
  gl_Position = vec4(corner, 0.0, 1.0);
}`;

/**
 * Works out each pixel from its cell: the bursts' energies are summed, cut into five steps and
 * drawn as an ink square over a charge that grows to the right. An energy of 0.5 passes three
 * thresholds, so its level is 0.6. A burst of strength 1 travels 36 cells a second, so a cell 18
 * away lights up after 0.5 to 0.6 seconds. Burst slots with strength 0 add nothing, which lets the
 * caller leave unused ones zeroed. The colour comes out premultiplied by its alpha, as a canvas
 * expects by default. `#version` must stay the very first line of the string.
 */
const GLOW_FRAGMENT_SHADER = `#version 300 es
precision highp float;

uniform vec2 uSize;       // in CSS pixels
uniform float uScale;     // device pixels in one of them
uniform float uTime;
uniform float uEnvelope;
uniform float uSeed;
uniform vec4 uBursts[${glowMaxBursts}]; // column, row, start, strength
uniform vec3 uChargeStart;
uniform vec3 uChargeEnd;
uniform vec3 uInkCool;
uniform vec3 uInkHot;
uniform vec4 uInk;        // bed fill, floor, ceiling, energy gain
uniform vec3 uCharge;     // alpha ceiling, exponent, hue scatter
out vec4 color;

float random(vec2 cell, float draw) {
  vec3 p = fract(vec3(cell.xyx) * 0.1031 + draw * 0.173 + uSeed * 0.0137);
  p += dot(p, p.yzx + 33.33);
  return fract((p.x + p.y) * p.z);
}

// A wavefront that spreads cell by cell; each cell flashes when it comes, and glows on.
float burstEnergy(vec2 cell, vec4 burst, float index) {
  float strength = burst.w;
  float away = abs(cell.x - burst.x) + abs(cell.y - burst.y);
  float reach = mix(10.0, 55.0, strength);
  if (strength <= 0.0 || away > reach) return 0.0;
  if (random(cell, 1.0 + index) > mix(0.85, 0.3, away / reach)) return 0.0;
  float arrival = away / mix(20.0, 36.0, strength) + 0.1 * random(cell, 11.0 + index);
  float since = uTime - burst.z - arrival;
  if (since < 0.0) return 0.0;
  float flash = 1.25 * exp(-5.0 * since);
  float afterglow = 0.65 * exp(-mix(3.3, 0.77, strength) * since);
  return (flash + afterglow) * mix(0.55, 1.0, strength);
}

void main() {
  vec2 at = vec2(gl_FragCoord.x, uSize.y * uScale - gl_FragCoord.y) / uScale;
  // Whole rows fill the height.
  vec2 pitch = vec2(4.0, uSize.y / max(1.0, floor(uSize.y / 4.0)));
  vec2 cell = floor(at / pitch);
  vec2 fromMiddle = abs(at - (cell + 0.5) * pitch);
  vec2 corner = fromMiddle - (pitch - 1.0) * 0.5 + 0.9;
  float outside = length(max(corner, 0.0)) + min(max(corner.x, corner.y), 0.0) - 0.9;
  float inside = 1.0 - smoothstep(-0.5 / uScale, 0.5 / uScale, outside);

  float energy = 0.0;
  for (int i = 0; i < ${glowMaxBursts}; i++) energy += burstEnergy(cell, uBursts[i], float(i));
  float own = random(cell, 21.0);
  energy *= uEnvelope * uInk.w;
  energy *= 1.0 + 0.08 * sin(cell.x * 0.35 - uTime * 1.7);
  energy *= 1.0 + 0.08 * sin(uTime * 2.3 + own * 6.2832);

  float steps = step(0.04, energy) + step(0.2, energy) + step(0.4, energy) + step(0.6, energy) + step(0.8, energy);
  float level = steps / 5.0;
  float breath = 0.5 + 0.5 * sin(6.2832 * (uTime / mix(2.4, 3.8, own) + own));
  float dim = steps > 4.5 ? 1.0 - 0.28 * breath : 1.0;

  vec3 ink = mix(uInkCool, uInkHot, pow(level, 1.4));
  float lean = random(cell, 22.0);
  vec3 pale = lean < 0.28 ? vec3(0.72, 0.86, 1.0) : vec3(1.0, 0.78, 0.9);
  if (lean < 0.56) ink = mix(ink, pale, 0.5 * uCharge.z);
  float inkAlpha = steps > 0.5 ? mix(uInk.y, uInk.z, level) * dim * inside : 0.0;

  float along = clamp(at.x / uSize.x, 0.0, 1.0);
  vec3 charge = mix(uChargeStart, uChargeEnd, along);
  float depth = pow(clamp(energy * along, 0.0, 1.0), uCharge.y);
  float chargeAlpha = uCharge.x * depth * mix(uInk.x, 1.0, inside);

  float under = chargeAlpha * (1.0 - inkAlpha);
  color = vec4(ink * inkAlpha + charge * under, inkAlpha + under);
}`;

/** Null where the device can't run it. */
export function createGlowProgram(gl: WebGL2RenderingContext): WebGLProgram | null {
  // Compiles both shaders into one program and links it. The caller still has to make it current
  // with `useProgram` before setting uniforms.
  const program = gl.createProgram();
  for (const [kind, source] of [
    [gl.VERTEX_SHADER, glowVertexShader],
    [gl.FRAGMENT_SHADER, GLOW_FRAGMENT_SHADER],
  ] as const) {
    const shader = gl.createShader(kind);
    // Creating a shader can yield null, for instance on a lost context, so null here doesn't prove
    // that the device lacks support. `UltracodeField.create` tells the two apart with
    // `isContextLost`.
    if (!shader) return null;
    gl.shaderSource(shader, source);
    // The compile status isn't read here: a shader that failed to compile makes linking fail, and
    // the link status below catches both.
    gl.compileShader(shader);
    gl.attachShader(program, shader);
    // It lives on as long as the program.
    gl.deleteShader(shader);
  }
  // Both shaders have to be attached by now, as linking joins the vertex and the fragment stage.
  gl.linkProgram(program);
  return gl.getProgramParameter(program, gl.LINK_STATUS) ? program : null;
}

/** Browsers keep few contexts alive, so one that isn't needed goes at once. */
export const loseGlContext = (gl: WebGL2RenderingContext) =>
  gl.getExtension("WEBGL_lose_context")?.loseContext();
