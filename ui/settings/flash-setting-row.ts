import { prefersReducedMotion } from "../client/use-reduced-motion.ts";

const flashDuration = 1200;

/** Lights a row up; the light fades by itself, or goes at once for those who want no motion. */
export function flashSettingRow(row: HTMLElement): void {
  row.dataset.flash = "";
  const end = () => delete row.dataset.flash;
  if (prefersReducedMotion()) setTimeout(end, flashDuration);
  // The first frame has to show the light before it can fade.
  else requestAnimationFrame(() => requestAnimationFrame(end));
}
