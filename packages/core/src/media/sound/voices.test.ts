/*
 * Checks that differently shaped answers come out as one list of voices, and how a single entry
 * becomes a voice.
 */
import { expect, test } from "vitest";
import { parseVoices } from "./voices.ts";

const a = { id: "a", name: "a" };
const b = { id: "b", name: "b" };

// Blank ids and repeated ones are dropped, and the first place wins: "Again" doesn't rename "a".
// In the fourth row the model's empty list leaves nothing, so the items are read instead.
test.each([
  [
    ["a", " ", "b", "a"],
    [a, b],
  ],
  [{ voices: ["a"], uploaded_voices: [{ id: "b" }, { id: "a", name: "Again" }] }, [a, b]],
  [{ data: [{ model: "m", voices: ["a"] }, "b"] }, [a, b]],
  [{ data: [{ model: "m", voices: [] }], items: ["a"] }, [a]],
  [{ results: [{ name: "a" }, { description: "No id" }] }, [a]],
  [{ error: "No voices here" }, []],
])("the voices in %j", (answer, voices) => {
  expect(parseVoices(answer)).toEqual(voices);
});

// A blank description gives way to the labels that say something.
test.each([
  [
    { voice_id: "v", name: "n".repeat(120), description: " Calm " },
    { id: "v", name: "n".repeat(100), description: "Calm" },
  ],
  [
    { id: "v", description: " ", labels: { accent: "british", age: "young", use: "" } },
    { id: "v", name: "v", description: "british, young" },
  ],
  [
    { id: "v", languages: ["en", { language: "de" }, { code: "fr" }, ""] },
    { id: "v", name: "v", languages: ["en", "de", "fr"] },
  ],
  [
    { id: "v", language: "en" },
    { id: "v", name: "v", languages: ["en"] },
  ],
])("a voice from %j", (entry, voice) => {
  expect(parseVoices([entry])).toEqual([voice]);
});
