/*
 * Checks what the Gemini sound adapter sends and what it makes of the answers. `asked` runs one
 * job against a trial service and returns the JSON body that was sent, which the speech and music
 * tests compare. The other two look at the listed models and at the events that come from prepared
 * answers.
 */
import { expect, test } from "vitest";
import type { AudioJob } from "../media-adapter.ts";
import { trialSounds } from "./trial-sounds.ts";

const asked = async (audio: AudioJob, prompt: string, model = "gemini-3.8-flash-tts") =>
  (await (await trialSounds("gemini-audio")).sent(audio, { prompt, model })).json;

test("one voice reads the whole text", async () => {
  // The text looks like a dialogue, but no `speakers` were given, so it stays in one piece and the
  // usual voice reads it.
  expect(await asked({ kind: "speech", direction: "softly" }, "Ann: Hi\nBob: Hello")).toEqual({
    model: "gemini-3.8-flash-tts",
    input: [
      {
        type: "user_input",
        content: [
          {
            type: "text",
            text: "Ann: Hi\nBob: Hello",
            annotations: [{ type: "speech_metadata", style: "softly" }],
          },
        ],
      },
    ],
    response_format: { type: "audio" },
    generation_config: { speech_config: [{ voice: "Kore" }] },
  });
});

test("each speaker reads their own lines", async () => {
  const speakers = [
    { name: "Joe", voice: "Puck" },
    { name: "Jane", voice: "Leda" },
  ];
  // The name matches in spite of its small letter, and the last line, which has no name, stays
  // with Jane. Her two lines are joined by a space.
  const text = "Joe: How's it going?\njane: Not bad,\nyou?";
  const part = (speaker: string, words: string) => ({
    ...{ type: "text", text: words },
    annotations: [{ type: "speech_metadata", speaker }],
  });
  expect(await asked({ kind: "speech", speakers }, text)).toMatchObject({
    input: [{ content: [part("Joe", "How's it going?"), part("Jane", "Not bad, you?")] }],
    generation_config: {
      speech_config: {
        speakers: [
          { speaker: "Joe", voice: "Puck" },
          { speaker: "Jane", voice: "Leda" },
        ],
      },
    },
  });
});

// Lengths from a minute up are told in minutes: 90 seconds are 3 halves, so 1.5. In the last row
// the lyrics are given but missing from the input, because instrumental goes first.
test.each<readonly [Omit<AudioJob, "kind">, string]>([
  [{ seconds: 90 }, "Folk\n\nAbout 1.5 minutes long."],
  [{ seconds: 120, lyrics: "la" }, "Folk\n\nAbout 2 minutes long.\n\nWith these lyrics:\nla"],
  [{ seconds: 30 }, "Folk\n\nAbout 30 seconds long."],
  [{ lyrics: "la", instrumental: true }, "Folk\n\nInstrumental only, no vocals."],
])("music of %j", async (audio, input) => {
  expect(await asked({ kind: "music", ...audio }, "Folk", "lyria-3.5")).toMatchObject({ input });
});

test("a clip of music has one length", async () => {
  // The same 30 seconds that add a sentence for `lyria-3.5` add nothing here.
  const body = await asked({ kind: "music", seconds: 30 }, "Folk", "lyria-3-clip-preview");
  expect(body).toMatchObject({ input: "Folk" });
});

test("models that somebody typed in are known by their names", async () => {
  // `imagen-5` fits neither speech nor music and is left out. `gemini-4-TTS` fits in spite of its
  // capitals, and lands behind the known speech models, ahead of the music.
  const typed = ["lyria-4-preview", "imagen-5", "gemini-4-TTS"];
  const models = await (
    await trialSounds("gemini-audio", { instance: { models: typed } })
  ).models();
  expect(Object.keys(models)).toEqual([
    ...["gemini-3.8-flash-tts", "gemini-3.8-flash-lite-tts", "gemini-4-TTS"],
    ...["lyria-3.5", "lyria-3-clip-preview", "lyria-4-preview"],
  ]);
  // A typed model gets the same voices as the known speech models.
  expect(models["gemini-4-TTS"]?.voices).toHaveLength(30);
});

test("the last sound of an answer counts, and else the reason for having none", async () => {
  const step = (type: string, ...content: readonly object[]) => ({ type, content });
  const sound = (data: string, mime_type: string) => ({ type: "audio", data, mime_type });
  // The second sound of the `model_output` step is the one expected. The sound in the later
  // `thought` step must not replace it.
  const steps = [
    step("model_output", sound("Zmlyc3Q=", "audio/wav"), sound("bGFzdA==", "audio/wav")),
    step("thought", sound("bm8=", "audio/wav")),
  ];
  // One answer is used up by each call of `next`, so their order has to match the expectations
  // below.
  const { events } = await trialSounds("gemini-audio", {
    answers: [
      { json: { status: "SAFETY", steps } },
      { json: { status: "blocked by safety" } },
      { json: { status: "failed", error: { message: "Against our policy" } } },
      { json: { status: "failed", error: { message: "Oh" } } },
    ],
  });
  const next = async () => (await events({ kind: "speech" }))[0];
  // The first answer's status speaks of safety, yet a sound that is there goes before the status.
  expect(await next()).toEqual({ type: "audio", bytes: new Uint8Array(Buffer.from("last")) });
  expect(await next()).toMatchObject({
    reason: "refused",
    error: { message: "Painter refused this: blocked by safety" },
  });
  // The status "failed" says nothing about a refusal here; the word "policy" in the message does.
  expect(await next()).toMatchObject({ reason: "refused" });
  // Neither status nor message hints at a refusal, so it counts as an ordinary error.
  expect(await next()).toMatchObject({ reason: "error" });
});
