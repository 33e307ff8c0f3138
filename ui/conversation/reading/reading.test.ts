/*
 * Tests the steps that lead from a reply's markdown to spoken pieces and a voice. They are plain
 * functions, so no synthesizer is needed.
 */
import { expect, test } from "vitest";
import { guessLanguage } from "./guess-language.ts";
import { pickVoice } from "./pick-voice.ts";
import { speechText, splitIntoUtterances } from "./speech-text.ts";

// A fence that is never closed takes the rest of the text with it. In a table the bars become
// commas and the dashed row leaves only whitespace.
test.each([
  [
    "See [the guide](https://a.example/x) and `npm test`\n- It takes **two** minutes",
    "See the guide and npm test. It takes two minutes",
  ],
  ["```js\nlet a;\n```\nDone.", "Done."],
  ["```js\nlet never = closed;", ""],
  ["| Rise | Hours |\n| --- | --- |\n| First | 2 |", ", Rise , Hours , , First , 2 ,"],
  [
    "Mind snake_case_names and 2 * 3 * 4.\n\nReally!",
    "Mind snake_case_names and 2 * 3 * 4. Really!",
  ],
])("%j is read as %j", (markdown, spoken) => {
  expect(speechText(markdown)).toBe(spoken);
});

test("utterances end between sentences, or at least between words", () => {
  // The first sentence has 12 × 23 = 276 characters before its full stop, so it has to be cut at a
  // space.
  const parts = splitIntoUtterances(`${"One word after another ".repeat(12)}. Two. Three!`);
  expect(parts.every((part) => part.length <= 200)).toBe(true);
  expect(parts.join(" ")).toContain("Two. Three!");
  expect(splitIntoUtterances("x".repeat(450)).map((part) => part.length)).toEqual([200, 200, 50]);
});

test("the language decides on the voice, its quality on which", () => {
  // Eight of the ten words are German hints; "Teig!" alone has none and gets the fallback.
  expect(guessLanguage("Das ist nicht der Teig, und es ist auch gut.", "en-GB")).toBe("de");
  expect(guessLanguage("Teig!", "en-GB")).toBe("en-GB");
  const voice = (name: string, lang: string, localService = true) => ({
    name,
    lang,
    localService,
    default: false,
  });
  const voices = [
    voice("Zarvox", "de-DE"),
    voice("Cloud (Premium)", "de-DE", false),
    voice("Anna", "de_DE"),
    voice("Anna (Enhanced)", "de-DE"),
    voice("Eddy", "fr-FR"),
  ];
  // The novelty voice and the network voice are out, and "Enhanced" beats the plain one by 3 to 1.
  expect(pickVoice(voices, "de")?.name).toBe("Anna (Enhanced)");
  expect(pickVoice(voices, "fr")).toBeUndefined();
});
