import { rootAttribute } from "../../../client/root-attribute.ts";

type Triple = readonly [number, number, number];

/** For a colour that can't be read. */
const glowColor: Triple = [0.72, 0.59, 1];

function hexToRgb(hex: string): Triple {
  const [, red, green, blue] = /^#([\da-f]{2})([\da-f]{2})([\da-f]{2})$/i.exec(hex.trim()) ?? [];
  if (!red || !green || !blue) return glowColor;
  const share = (part: string) => Number.parseInt(part, 16) / 255;
  return [share(red), share(green), share(blue)];
}

const fadeFromLeft = (until: string) => `linear-gradient(to right, transparent, black ${until})`;

/** In the dark, light adds up; on paper it is ink. */
const schemes = {
  dark: {
    ink: [0, 0.08, 0.85, 1],
    charge: [0.85, 1.1, 0],
    look: { mixBlendMode: "plus-lighter", opacity: "0.65", maskImage: fadeFromLeft("60%") },
  },
  light: {
    ink: [1, 0.28, 1, 1.18],
    charge: [0.92, 0.5, 1],
    look: { mixBlendMode: "normal", opacity: "1", maskImage: fadeFromLeft("45%") },
  },
} as const;

/** The colours of the theme that shows now, and how the canvas lies over the track in it. */
export function glowPalette(canvas: HTMLCanvasElement) {
  const isDark = rootAttribute("data-theme") === "dark";
  const styles = getComputedStyle(canvas);
  const color = (name: string) => hexToRgb(styles.getPropertyValue(`--vm-ultracode-${name}`));
  return {
    isDark,
    ...schemes[isDark ? "dark" : "light"],
    chargeStart: color("charged-start"),
    chargeEnd: color("charged-end"),
    inkCool: color("ink-cool"),
    inkHot: color("ink-hot"),
  };
}
