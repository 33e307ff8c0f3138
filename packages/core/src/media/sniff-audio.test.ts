/*
 * Feeds sniffAudio short made-up beginnings of files and checks the type it finds, or that it
 * finds none.
 */
import { expect, test } from "vitest";
import { sniffAudio } from "./sniff-audio.ts";

/**
 * In latin1 each character is one byte, so \xff stays 0xff; UTF-8 would make two bytes of it.
 */
const bytes = (text: string) => Buffer.from(text, "latin1");
/**
 * The last four bytes are the tag's size, with seven bits in each: 32 × 128 = 4,096, just what
 * padded puts behind it before the further zeros.
 */
const id3 = bytes("ID3\x04\0\0\0\0\x20\0");
const mp3 = "\xff\xfb\x90\0";

test.each([
  ["RIFF", "RIFF\0\0\0\0WAVE", "audio/wav"],
  ["an MP3 frame", mp3, "audio/mpeg"],
  ["a frame of another layer", "\xff\xfd\x90\0", undefined],
  ["AAC", "\xff\xf1\x50\x80\x02\x1f\xfc", "audio/aac"],
  ["an M4A brand", "\0\0\0\x18ftypM4A ", "audio/mp4"],
  ["MP4 with sound alone", "\0\0\0\x18ftypisom....smhd", "audio/mp4"],
  ["MP4 with pictures", "\0\0\0\x18ftypisom....vmhd....smhd", undefined],
  ["WebM with sound alone", "\x1aE\xdf\xa3....webm....A_OPUS", "audio/webm"],
  ["WebM with pictures", "\x1aE\xdf\xa3....webm....V_VP9....A_OPUS", undefined],
  ["a picture", "\0\0\0\x18ftypheic", undefined],
  ["nothing", "", undefined],
])("%s", (_, start, mime) => {
  expect(sniffAudio(bytes(start))).toBe(mime);
});

test("an MP3 may begin with a tag and zeros", () => {
  const padded = (zeros: number) => Buffer.concat([id3, Buffer.alloc(4_096 + zeros), bytes(mp3)]);
  expect(sniffAudio(padded(1_000))).toBe("audio/mpeg");
  // More zeros than the 65,536 that are skipped, so the search stops on a zero and finds no frame.
  expect(sniffAudio(padded(70_000))).toBeUndefined();
});
