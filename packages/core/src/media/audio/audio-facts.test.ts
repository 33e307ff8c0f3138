/*
 * Builds tiny sound files byte by byte and checks what is recognised, what the headers tell and
 * what is refused. The files are mostly headers followed by zeros, so each expected length follows
 * from numbers written here, not from real sound. The same hand-made frames serve several tests,
 * so changing one shifts the lengths expected elsewhere.
 */
import { mp4File, wavFile, webmFile } from "@velmora/testkit/media-files";
import { expect, test } from "vitest";
import { wavOf } from "../../wav-of.ts";
import { audioFacts, checkAudio, sniffAudio } from "./audio-facts.ts";
import { isPcm, pcmRate } from "./pcm.ts";

const bytes = (text: string) => Buffer.from(text, "latin1");
/**
 * The size in the tag has 7 bits to a byte: 0x20 in the third is 32 * 128 = 4,096 bytes, which
 * `padded` supplies.
 */
const id3 = bytes("ID3\x04\0\0\0\0\x20\0");
/** 128 kbit/s in stereo at 44.1 kHz. */
const mp3 = "\xff\xfb\x90\0";
/**
 * One whole frame that is only its header: its length field says 7, and it stands for 1,024
 * samples at 48 kHz in stereo.
 */
const aac = "\xff\xf1\x4c\x80\x00\xff\xfc";

const video = { width: 320, height: 180 };

test.each([
  ["a frame of another MPEG layer", bytes("\xff\xfd\x90\0"), undefined],
  ["a frame without a bit rate", bytes("\xff\xfb\0\0"), undefined],
  ["an M4A, whatever its tracks", mp4File({ video }, "M4A "), "audio/mp4"],
  ["an MP4 with sound alone", mp4File({ sound: true }), "audio/mp4"],
  ["an MP4 with pictures", mp4File({ sound: true, video }), undefined],
  ["a WebM with sound alone", webmFile({ sound: true }), "audio/webm"],
  ["a WebM with pictures", webmFile({ sound: true, video }), undefined],
  ["a picture", mp4File({ sound: true }, "heic"), undefined],
  ["a tag and zeros before the sound", padded(1_000), "audio/mpeg"],
  ["too many zeros", padded(70_000), undefined],
])("%s", (_, file, mime) => {
  expect(sniffAudio(file)).toBe(mime);
});

/**
 * `zeros` counts only those after the tag's own 4,096 bytes.
 */
function padded(zeros: number): Buffer {
  return Buffer.concat([id3, Buffer.alloc(4_096 + zeros), bytes(mp3)]);
}

test("each format tells its length in its own way", () => {
  // The last four bytes are the number of frames, 0x3e8 = 1,000, each of 1,152 samples.
  const info = Buffer.concat([bytes(mp3), Buffer.alloc(32), bytes("Info\0\0\0\x01\0\0\x03\xe8")]);
  const vbri = Buffer.concat([bytes(mp3), Buffer.alloc(32), bytes("VBRI"), Buffer.alloc(14)]);
  // The count of frames stands 14 bytes into the VBRI header, which begins at 4 + 32 = 36.
  vbri.writeUInt32BE(1000, 50);
  // Without a count, size and bit rate decide: 16,000 bytes * 8 / 128,000 = 1 second. The 128
  // bytes of the closing tag must not count.
  const tagged = Buffer.concat([bytes(mp3), Buffer.alloc(15_996), bytes("TAG"), Buffer.alloc(125)]);
  const flac = Buffer.concat([bytes("fLaC\0\0\0\x22"), Buffer.alloc(30)]);
  // Packed bits: 0x0ac44 is 44,100 Hz, the next three bits are the channels less one, and the end,
  // 0x6baa8, is 441,000 samples.
  flac.write("0ac442f00006baa8", 18, "hex");
  const cases: [file: Buffer, seconds: number, sampleRate?: number, channels?: number][] = [
    [info, (1000 * 1152) / 44_100, 44_100, 2],
    [vbri, (1000 * 1152) / 44_100, 44_100, 2],
    [tagged, 1, 44_100, 2],
    [bytes(aac.repeat(1500)), 32, 48_000, 2],
    [flac, 10, 44_100, 2],
    [ogg(`OpusHead\x01\x02\x38\x01${"\0".repeat(4)}`, 480_312), 10, 48_000, 2],
    [ogg("\x01vorbis\0\0\0\0\x02\x44\xac\0\0", 441_000), 10, 44_100, 2],
    [wavFile(2), 2, 8000, 1],
    [mp4File({ sound: true, seconds: 3 }), 3],
  ];
  for (const [file, seconds, sampleRate, channels] of cases) {
    expect(audioFacts(file)).toEqual({
      mime: sniffAudio(file),
      seconds,
      ...(sampleRate && { sampleRate, channels }),
    });
  }
});

/**
 * The position counts samples. In the Opus case 312 of them (0x138 in its header) are skipped at
 * the start, so 480,312 gives 10 seconds.
 */
function ogg(packet: string, position: number): Buffer {
  const page = Buffer.alloc(27);
  page.write("OggS");
  page.writeUInt32LE(position, 6);
  const first = Buffer.concat([page, bytes(packet)]);
  first.writeUInt8(0, 26);
  return Buffer.concat([first, page]);
}

test("a WAV may not know its length, or claim too much", () => {
  for (const claimed of [0, 0xffff_ffff, 5_000_000]) {
    const file = wavFile(2);
    // Byte 40 is the size of the data, the last field of a 44-byte header.
    file.writeUInt32LE(claimed, 40);
    expect(audioFacts(file).seconds).toBe(2);
  }
  const odd = wavFile(2);
  // The chunk says 3 bytes but takes 4, as chunks are padded to an even length. A reader that
  // forgets this misses the format behind it.
  const note = bytes("LIST\x03\0\0\0abc\0");
  expect(audioFacts(Buffer.concat([odd.subarray(0, 12), note, odd.subarray(12)])).seconds).toBe(2);
});

test("headers that are cut off tell nothing that isn't there", () => {
  const opus = ogg(`OpusHead\x01\x02\x38\x01${"\0".repeat(4)}`, 480_312);
  for (const file of [opus, wavFile(1), bytes("fLaC\0\0\0\x22"), mp4File({ sound: true })]) {
    for (let length = 4; length < Math.min(file.length, 300); length += 1) {
      // No whole file here lasts over 10 seconds, so a larger number could only come from misread
      // bytes.
      const part = file.subarray(0, length);
      if (sniffAudio(part)) expect(audioFacts(part).seconds ?? 0).toBeLessThan(11);
    }
  }
});

test("bare samples become a WAV", () => {
  expect(["audio/L16;rate=16000", "audio/x-raw", "audio/wav", undefined].map(isPcm)).toEqual([
    ...[true, true, false, false],
  ]);
  // At the 24,000 Hz assumed when the type names no rate, 48,000 bytes of 16-bit samples are one
  // second; the header adds 44.
  const wav = wavOf(new Uint8Array(48_000), pcmRate("audio/pcm"));
  expect(wav).toHaveLength(48_044);
  expect(audioFacts(wav)).toEqual({
    ...{ mime: "audio/wav", sampleRate: 24_000, channels: 1, seconds: 1 },
  });
  expect(pcmRate("audio/L16;Rate=16000")).toBe(16_000);
});

test("what can't be kept is refused with a sentence", () => {
  expect(() => checkAudio(Buffer.alloc(0))).toThrow("The sound came back empty.");
  const endless = new Uint8Array(256 * 1_048_576 + 1);
  expect(() => checkAudio(endless)).toThrow("The sound is larger than 256 MB.");
  expect(() => checkAudio(bytes("<html>"))).toThrow("isn't a sound file Velmora knows (MP3,");
});
