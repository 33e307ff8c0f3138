/*
 * Draws a harbour whose colours, sun, boat and hills come from a hash of the text, so the same
 * text and size give the same picture. `drawnScene` only builds the SVG string; turning it into
 * pixels is left to the caller.
 */
import { createHash } from "node:crypto";

const palettes = [
  { sky: "#f6c28b", air: "#e9a07a", sea: "#2f5d6b", land: "#54423d", light: "#fff3dc" },
  { sky: "#bcd7e6", air: "#eef1e4", sea: "#4f8a93", land: "#6d7f58", light: "#ffffff" },
  { sky: "#20304f", air: "#5a4f7c", sea: "#14233a", land: "#0e1626", light: "#f3e3b5" },
  { sky: "#f3d9c8", air: "#f7efe1", sea: "#7fa8a0", land: "#b0674a", light: "#fff8ea" },
] as const;

/** A harbour as an SVG, which looks a little different for each text. */
export function drawnScene(text: string, width: number, height: number): string {
  // Each value is one byte of the digest, 0 to 255. A first byte of 6 picks palette 6 % 4 = 2, and
  // a second byte of 255 puts the sun at 0.8 of the width.
  const [hue = 0, sunAt = 0, boatAt = 0, hills = 0] = createHash("sha256").update(text).digest();
  const { sky, air, sea, land, light } = palettes[hue % palettes.length] ?? palettes[0];
  const side = Math.min(width, height);
  const horizon = height * 0.62;
  const sun = { x: width * (0.2 + (sunAt / 255) * 0.6), r: side * 0.09 };
  const boat = { x: width * (0.3 + (boatAt / 255) * 0.35), s: side / 400 };
  // This is the control point of a quadratic curve, so the hill rises only half as far. The
  // mirrored second half dips below the horizon, where the sea, drawn later, covers it.
  const peak = horizon - height * (0.1 + (hills / 255) * 0.16);
  return `<svg xmlns="http://www.w3.org/2000/svg" width="${width}" height="${height}">
    <defs><linearGradient id="s" x1="0" y1="0" x2="0" y2="1">
      <stop offset="0" stop-color="${sky}"/><stop offset="1" stop-color="${air}"/>
    </linearGradient></defs>
    <rect width="${width}" height="${height}" fill="url(#s)"/>
    <circle cx="${sun.x}" cy="${horizon * 0.45}" r="${sun.r}" fill="${light}"/>
    <path d="M0 ${horizon} Q${width * 0.25} ${peak} ${width * 0.5} ${horizon} T${width} ${horizon}
      V${horizon - height * 0.06} L${width} ${horizon}z" fill="${land}" opacity=".55"/>
    <rect y="${horizon}" width="${width}" height="${height - horizon}" fill="${sea}"/>
    <g transform="translate(${boat.x} ${horizon + side * 0.05}) scale(${boat.s})">
      <path d="M-60 0h130l-25 35H-35z" fill="${land}"/>
      <path d="M5 0V-110L65 0z" fill="${light}"/><path d="M0 5V-95l-40 100z" fill="${light}" opacity=".8"/>
    </g>
  </svg>`;
}
