/*
 * Checks the calculations behind the waveform without a browser: peaks, bars, the number of bars
 * and the made-up heights.
 */
import { expect, test } from "vitest";
import { waveformBarCount } from "./use-waveform-bar-count.ts";
import { placeholderWaveform, waveformBins, waveformPeaks } from "./waveform.ts";

test("a waveform shows where a sound is loud, in as many bars as fit", () => {
  // The sound is in the second channel only and below zero, so it is found only if all channels
  // are read and the sign is ignored.
  const silenceThenSound = Float32Array.from({ length: 4000 }, (_, at) => (at < 2000 ? 0 : -0.25));
  const peaks = waveformPeaks([new Float32Array(4000), silenceThenSound]);
  expect(peaks).toHaveLength(480);
  // The loudest peak, 0.25, is raised to 1.
  expect(waveformBins(peaks, 4)).toEqual([0, 0, 1, 1]);
  // With more bars than values, a value is repeated: bars 0 and 1 both take the first.
  expect(waveformBins([0.2, 0.8], 3)).toEqual([0.2, 0.2, 0.8]);
  expect([waveformPeaks([]), waveformBins([], 4), waveformBins(peaks, 0)]).toEqual([[], [], []]);
  // At 4 pixels a bar, 60 pixels would give 15 and 2000 would give 500, so the limits apply.
  expect([200, 60, 2000].map(waveformBarCount)).toEqual([50, 24, 240]);
});

test("the waveform of a sound that isn't there yet is always the same", () => {
  const bars = placeholderWaveform("call-1", 64);
  expect(placeholderWaveform("call-1", 64)).toEqual(bars);
  expect(placeholderWaveform("call-2", 64)).not.toEqual(bars);
  expect(bars.every((bar) => bar >= 0.12 && bar <= 1)).toBe(true);
});
