/*
 * Feeds hand-made provider lists to dictationChoices and checks which models come out, in what
 * order and under which ids. The resulting lists then go to pickDictation, to see where an id
 * leads when its provider is gone or its model has been replaced. No request is made, since a
 * choice depends only on the settings passed in.
 */
import { expect, test } from "vitest";
import { type DictationProviders, dictationChoices, pickDictation } from "./dictation-choices.ts";

const text = (id: string, type: string, baseUrl: string, enabled = true) =>
  ({ id, type, name: id, baseUrl, enabled }) as DictationProviders["text"][number];
const media = (id: string, preset: string, baseUrl: string, models?: string[]) => {
  const provider = { id, type: "openai-speech", name: id, baseUrl, enabled: true, preset, models };
  return provider as DictationProviders["media"][number];
};

test("live services come first, then local ones, then others, each model once", () => {
  // Five entries must vanish here: "off" is disabled, "claude" has a type that doesn't count even
  // at a known host, "vibe" and "again" repeat a model of an earlier provider, and "none" lists
  // nothing that sounds like speech-to-text. "unknown" goes too: its preset is a name that every
  // object inherits, not a listed one.
  const choices = dictationChoices({
    builtin: { label: "Own", provider: "Velmora" },
    text: [
      text("groq", "openai-compatible", "https://API.groq.com/openai/v1"),
      text("off", "openai", "https://api.openai.com", false),
      text("claude", "anthropic", "https://api.openai.com"),
      text("mistral", "mistral", "https://api.mistral.ai"),
      text("vibe", "mistral-vibe", "https://api.mistral.ai/v1"),
    ],
    media: [
      media("again", "groq-speech", "https://api.groq.com/openai"),
      media("box", "speaches", "http://box:8000", ["kokoro", "org/Whisper-small"]),
      media("none", "speaches", "http://other:8000", ["kokoro"]),
      media("kobold", "koboldcpp-speech", "http://box:5001"),
      media("unknown", "constructor", "http://box:1", ["whisper"]),
    ],
  });
  expect(choices.map(({ source }) => [source.id, source.label, source.live])).toEqual([
    ["builtin", "Own", true],
    ["text:mistral:voxtral-mini-transcribe-realtime-3", "Voxtral Realtime", true],
    ["media:box:org/Whisper-small", "Whisper-small", false],
    ["media:kobold:whisper", "whisper", false],
    ["text:groq:whisper-large-v3-turbo", "Whisper Large v3 Turbo", false],
  ]);
  expect(pickDictation(choices, "media:kobold:whisper")?.provider).toEqual({
    kind: "media",
    id: "kobold",
  });
  // A provider that no longer exists leads to the first choice, here the built-in model.
  expect(pickDictation(choices, "text:gone:whisper")?.dialect).toBe("builtin");
  expect(pickDictation([], undefined)).toBeUndefined();
});

test("a choice of a model that its service has ended moves to the one in its place", () => {
  const choices = dictationChoices({
    builtin: { label: "Own", provider: "Velmora" },
    text: [text("open", "openai", "https://api.openai.com")],
    media: [media("local", "localai-speech", "http://box:8080")],
  });
  const picked = (id: string) => pickDictation(choices, id)?.source.id;
  expect(
    ["whisper-1", "gpt-4o-transcribe", "gpt-4o-mini-transcribe"].map((model) =>
      picked(`text:open:${model}`),
    ),
  ).toEqual(Array(3).fill("text:open:gpt-transcribe"));
  // The local server still offers whisper-1 itself, and the exact id is tried before any
  // replacement.
  expect(picked("media:local:whisper-1")).toBe("media:local:whisper-1");
});
