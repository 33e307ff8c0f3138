/*
 * Checks the conversion from microphone frames to chunks of 800 samples at 16,000 a second:
 * mixing, averaging, clamping, loudness, and how many chunks a given length of sound yields.
 */
import { expect, test } from "vitest";
import { type PcmChunk, PcmChunks } from "./pcm-chunks.ts";

function chunksOf(rate: number, ...channels: number[][]) {
  const chunks: PcmChunk[] = [];
  const pcm = new PcmChunks(rate, (chunk) => chunks.push(chunk));
  const length = channels[0]?.length ?? 0;
  // In blocks, as the audio thread gets them.
  for (let start = 0; start < length; start += 128)
    pcm.add(channels.map((channel) => Float32Array.from(channel.slice(start, start + 128))));
  return chunks.map(({ pcm, level }) => ({ samples: new Int16Array(pcm), level }));
}
const repeated = (values: number[], length: number) =>
  Array.from({ length }, (_, index) => values[index % values.length] ?? 0);

test("mixes channels, averages frames and keeps within 16 bits", () => {
  // Three frames make one sample at 48,000. Their mean is 0.25, halved to 0.125 by the silent
  // second channel, and 2400 frames fill exactly one chunk.
  const [mixed, ...others] = chunksOf(48_000, repeated([0.5, 0.25, 0], 2400), repeated([0], 2400));
  expect(others).toEqual([]);
  expect(new Set(mixed?.samples)).toEqual(new Set([Math.trunc(0.125 * 32_767)]));

  // At 16,000 each frame is a sample. The threes are clamped to one, so each square is 1 and so is
  // the level.
  const [square] = chunksOf(16_000, repeated([-1, 1, -3, 3], 800));
  expect(square?.samples.slice(0, 4)).toEqual(Int16Array.of(-32_768, 32_767, -32_768, 32_767));
  expect(square?.level).toBe(1);
  // The 801st sample waits in an unfinished chunk, which isn't emitted.
  expect(chunksOf(16_000, repeated([0], 801))).toMatchObject([{ level: 0 }]);
});

test("keeps the time over a second of sound at a rate that doesn't divide", () => {
  // One sample takes 2.75625 frames, so 44,110 frames give 16,003 samples: twenty full chunks and
  // three left over.
  expect(chunksOf(44_100, repeated([0.1], 44_110))).toHaveLength(20);
  // What is slower isn't stretched.
  expect(chunksOf(8000, repeated([0.1], 8000))).toHaveLength(10);
});
