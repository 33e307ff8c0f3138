/*
 * Checks how sound is found in an answer, by content type and by the content itself, and that an
 * oversized answer is refused.
 */
import { expect, test } from "vitest";
import { madeInstance } from "../made-media.ts";
import { soundFrom, soundResult } from "./sound-answers.ts";

const sound = Buffer.from("a sound that is long enough");
const base64 = sound.toString("base64");
const raw = (rate: number) => ({ type: "audio", bytes: "a sound", mime: `audio/L16;rate=${rate}` });
const file = { type: "audio", bytes: sound.toString() };

// A missing or wrong type doesn't hide a file, and base64 is found in nested objects and data
// URLs. A short string or one inside an array gives nothing, as does an empty body. `audio/pcm`
// names no rate and gets 24000.
test.each([
  ["audio/mpeg", sound, file],
  ["", sound, file],
  ["text/plain", sound, file],
  ["audio/L16; rate=16000; channels=1", "a sound", raw(16_000)],
  ["audio/pcm", "a sound", raw(24_000)],
  ["application/json", JSON.stringify({ data: { audio: base64 } }), file],
  ["application/problem+json; charset=utf-8", JSON.stringify({ b64: base64 }), file],
  ["text/plain", `{"audio":"data:audio/mpeg;base64,${base64}"}`, file],
  ["application/json", JSON.stringify({ audio: "0123456789abcdef", data: [base64] }), undefined],
  ["audio/mpeg", "", undefined],
])("the sound in an answer of %j", async (type, body, expected) => {
  const found = await soundFrom(new Response(body, { headers: { "content-type": type } }));
  const text = found?.bytes && Buffer.from(found.bytes).toString();
  expect(found && { ...found, bytes: text }).toEqual(expected);
});

test("an answer that is too large isn't read", async () => {
  // The declared 400 million bytes are enough to refuse, though the body has just 27.
  const response = new Response(sound, { headers: { "content-length": "400000000" } });
  const events = soundResult(madeInstance("cartesia", "https://speech.test"), response);
  await expect(events.next()).rejects.toThrow("The sound is larger than 256 MB.");
});
