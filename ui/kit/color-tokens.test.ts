/*
 * Works out the contrast of text colours on their grounds in both themes and fails when a pair is
 * too faint. Colours may be partly transparent, so each is first blended with what lies below it.
 * The general text colours are tried on each surface, the others only on the ground they are made
 * for.
 */
import { expect, test } from "vitest";
import { type ColorName, type ColorTable, colorTokens } from "./color-tokens.ts";

type Rgb = readonly [number, number, number];

/** A colour of the table as it is seen on another: some are washes. */
function seenOn(color: string, below: Rgb): Rgb {
  // Six hex digits are an opaque colour. In any other notation the numbers are read in order, the
  // fourth as opacity: "rgba(0, 0, 0, 0.5)" on white gives 127.5 for each channel.
  const hex = /^#(..)(..)(..)$/.exec(color);
  const [red = 0, green = 0, blue = 0, opacity = 1] = hex
    ? hex.slice(1).map((part) => Number.parseInt(part, 16))
    : (color.match(/[\d.]+/g) ?? []).map(Number);
  const mix = (part: number, index: 0 | 1 | 2) => part * opacity + below[index] * (1 - opacity);
  return [mix(red, 0), mix(green, 1), mix(blue, 2)];
}

const luminance = (color: Rgb) => {
  const [red, green, blue] = color.map((part) => {
    const share = part / 255;
    // Channel values aren't proportional to light, so they are made linear before they are
    // weighed: 128 of 255 is only about 0.22 of the light.
    return share <= 0.04045 ? share / 12.92 : ((share + 0.055) / 1.055) ** 2.4;
  }) as [number, number, number];
  return 0.2126 * red + 0.7152 * green + 0.0722 * blue;
};

function contrast(text: string, ground: string, below: string): number {
  // The layers are blended from the bottom up: the lower surface on white, the ground on that, and
  // the text on the result.
  const paper = seenOn(below, [255, 255, 255]);
  const under = seenOn(ground, paper);
  // Sorted with the lighter first, so the ratio is at least 1 whether the text or its ground is
  // the lighter one.
  const [light = 0, dark = 0] = [luminance(seenOn(text, under)), luminance(under)].sort(
    (one, other) => other - one,
  );
  // White on black gives 1.05 / 0.05 = 21, the highest ratio there is; equal colours give 1.
  return (light + 0.05) / (dark + 0.05);
}

const surfaces: ColorName[] = [
  "background",
  "background-sunken",
  "sidebar",
  "surface",
  "surface-raised",
  "surface-popover",
];
const everywhere: ColorName[] = [
  "text-primary",
  "text-secondary",
  "text-muted",
  "interactive-text",
  "danger-text",
  "success-text",
  "warning-text",
];
/** What lies on a ground of its own. */
const pairs: [text: ColorName | "white", ground: ColorName][] = [
  ["on-primary", "fill-primary"],
  ["on-primary", "fill-primary-hover"],
  ["on-accent", "accent"],
  ["on-accent", "accent-hover"],
  ["white", "danger"],
  ["white", "danger-hover"],
  ["on-interactive", "interactive"],
  ["text-primary", "fill-secondary-hover"],
  ["text-primary", "fill-ghost-selected"],
  ["text-muted", "fill-ghost-hover"],
  ["text-muted", "segmented-track"],
  ["text-primary", "user-message"],
  ["tooltip-fg", "tooltip-bg"],
  ["text-secondary", "badge-bg"],
  ["interactive-text", "interactive-subtle"],
  ["danger-text", "danger-subtle"],
  ["success-text", "success-subtle"],
  ["warning-text", "warning-subtle"],
  ["diff-added-text", "diff-added-bg"],
  ["diff-removed-text", "diff-removed-bg"],
];

test.each(["light", "dark"] as const)("all text can be read in the %s theme", (theme) => {
  const colors: ColorTable = colorTokens[theme];
  const faint: string[] = [];
  const check = (text: ColorName | "white", ground: ColorName, below: ColorName = "surface") => {
    const ratio = contrast(
      text === "white" ? "#FFFFFF" : colors[text],
      colors[ground],
      colors[below],
    );
    // 4.5 is the least contrast that WCAG level AA asks of normal text. Faint pairs are collected,
    // so that one run names them all.
    if (ratio < 4.5) faint.push(`${text} on ${ground}: ${ratio.toFixed(2)}`);
  };
  for (const surface of surfaces) for (const text of everywhere) check(text, surface);
  for (const pair of pairs) check(...pair);
  expect(faint).toEqual([]);
});
