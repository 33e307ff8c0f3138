import { waveformPeaks } from "./waveform.ts";

/** By address: every player of a sound waits for the same work. */
const waveforms = new Map<string, Promise<readonly number[] | null>>();

/** The waveform of a sound file, or null when it can't be read. */
export function decodeWaveform(url: string): Promise<readonly number[] | null> {
  const waveform = waveforms.get(url) ?? decode(url).catch(() => null);
  waveforms.set(url, waveform);
  return waveform;
}

async function decode(url: string): Promise<readonly number[] | null> {
  if (typeof OfflineAudioContext !== "function") return null;
  const response = await fetch(url);
  if (!response.ok) return null;
  const context = new OfflineAudioContext(1, 1, 44_100);
  const sound = await context.decodeAudioData(await response.arrayBuffer());
  const channels = Array.from({ length: sound.numberOfChannels }, (_, at) =>
    sound.getChannelData(at),
  );
  return waveformPeaks(channels);
}
