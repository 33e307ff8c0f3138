const BINS = 480;
/** So many samples of a bin tell its loudness well enough. */
const SAMPLES_PER_BIN = 256;

/** How loud a sound is from its beginning to its end, as values up to 1. */
export function waveformPeaks(channels: readonly Float32Array[], bins = BINS): number[] {
  const length = channels[0]?.length ?? 0;
  if (length === 0) return [];
  const peaks = Array.from({ length: bins }, (_, bin) => {
    const start = Math.floor((bin * length) / bins);
    const end = Math.max(start + 1, Math.floor(((bin + 1) * length) / bins));
    const step = Math.max(1, Math.floor((end - start) / SAMPLES_PER_BIN));
    let peak = 0;
    for (const samples of channels) {
      for (let at = start; at < end; at += step) peak = Math.max(peak, Math.abs(samples[at] ?? 0));
    }
    return peak;
  });
  return normalizePeaks(peaks);
}

/** Quiet sounds fill the strip too, and quiet parts of loud ones can be seen. */
function normalizePeaks(peaks: readonly number[]): number[] {
  const loudest = peaks.reduce((most, peak) => Math.max(most, peak), 0.000001);
  return peaks.map((peak) => Math.min(1, (peak / loudest) ** 0.7));
}

/** The values as so many bars, each as high as the highest of its share. */
export function waveformBins(values: readonly number[], count: number): number[] {
  if (count <= 0 || values.length === 0) return [];
  return Array.from({ length: count }, (_, bar) => {
    const start = Math.floor((bar * values.length) / count);
    const end = Math.max(start + 1, Math.floor(((bar + 1) * values.length) / count));
    return Math.max(0, ...values.slice(start, end));
  });
}

/** A made-up waveform, which looks the same each time for the same text. */
export function placeholderWaveform(text: string, count: number): number[] {
  let hash = 2_166_136_261;
  for (const character of text) {
    hash = Math.imul(hash ^ character.charCodeAt(0), 16_777_619);
  }
  return Array.from({ length: count }, (_, at) => {
    hash = Math.imul(hash ^ (hash >>> 13), 1_274_126_177);
    const random = ((hash >>> 0) % 1000) / 1000;
    const envelope = 0.55 + 0.3 * Math.sin(at / 7) * Math.sin(at / 19);
    return Math.max(0.12, Math.min(1, envelope * (0.6 + random * 0.5)));
  });
}
