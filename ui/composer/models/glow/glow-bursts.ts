import { glowMaxBursts } from "./glow-program.ts";

/** Light that spreads from one cell. */
export interface GlowBurst {
  readonly column: number;
  readonly row: number;
  /** In seconds of the field's time. */
  readonly start: number;
  /** From 0 to 1. */
  readonly strength: number;
}

/** How long a burst lives, and a pause after which the pattern changes. */
export const glowBurstSeconds = 5;

/** A burst next to the thumb. They grow during the first moments after the lighting up at `litAt`. */
export function newBurst(
  { width, height }: { readonly width: number; readonly height: number },
  start: number,
  litAt: number,
  random = Math.random,
): GlowBurst {
  const columns = Math.max(1, Math.floor(width / 4));
  const rows = Math.max(1, Math.floor(height / 4));
  const draw = 1 - random() * 0.04;
  const ramp = Math.min((start - litAt) / 1.6, 1);
  const jitter = start === litAt ? 1 : 0.85 + random() * 0.3;
  return {
    column: Math.min(columns - 1, Math.floor(draw * columns)),
    row: Math.floor((0.35 + random() * 0.3) * rows),
    start,
    strength: Math.min((0.15 + 0.7 * draw) * (0.45 + 0.55 * ramp) * jitter, 1),
  };
}

/** The bursts that are still alive, the newest where there are too many. */
export const livingBursts = (bursts: readonly GlowBurst[], time: number) =>
  bursts.filter(({ start }) => time - start <= glowBurstSeconds).slice(-glowMaxBursts);
