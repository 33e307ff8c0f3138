/*
 * Sends real requests to a trial media server and checks both sides: what the server was sent, and
 * what the caller gets back. `start` sets up a server with one scripted answer, and returns `ask`,
 * which fills in a whole request so that a test names only what matters to it. `last` reads the
 * server's log when called, so it must come after the request it is about.
 */
import { DICTATION_SAMPLE_RATE } from "@velmora/protocol/dictation";
import { SpeechToText } from "@velmora/testkit/media-server/speech-to-text";
import { expect, test } from "vitest";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import { wavOf } from "../../wav-of.ts";
import { madeSound } from "../made-sound.ts";
import { type BatchDialect, type TranscribeRequest, transcribe } from "./transcribe.ts";

/**
 * More than the 20 that deepgram takes, so that the limit shows.
 */
const hints = Array.from({ length: 25 }, (_, at) => `word${at}`);

async function start(answer: () => string | Response) {
  const server = await trialMediaServer(new SpeechToText(answer));
  const ask = (dialect: BatchDialect, more: Partial<TranscribeRequest> = {}) =>
    transcribe({
      dialect,
      baseUrl: `${server.url}/v1`,
      apiKey: "key",
      headers: { "x-own": "1" },
      model: "ears",
      name: "Ears",
      wav: wavOf(madeSound(100), DICTATION_SAMPLE_RATE),
      before: "",
      hints: [],
      fetch,
      signal: AbortSignal.timeout(5000),
      ...more,
    });
  return { ask, last: () => server.log.at(-1) };
}

test("each service is asked in its own way", async () => {
  const { ask, last } = await start(() => " Hello. ");
  // Leaves out the recording, which isn't a string. The order of the fields is compared as well.
  const fields = () => [...(last()?.form ?? [])].filter(([, value]) => typeof value === "string");

  expect(await ask("openai", { before: "Before.", hints: ["a", "b"], language: "de" })).toBe(
    "Hello.",
  );
  expect(last()?.headers.get("authorization")).toBe("Bearer key");
  expect(last()?.headers.get("x-own")).toBe("1");
  expect(fields()).toEqual([
    ["model", "ears"],
    ["response_format", "json"],
    ["language", "de"],
    ["prompt", "a, b. Before."],
  ]);

  // Neither the hints nor a missing language leave a field in this form.
  expect(await ask("elevenlabs", { hints })).toBe("Hello.");
  expect(last()?.headers.get("xi-api-key")).toBe("key");
  expect(fields()).toEqual([
    ["model_id", "ears"],
    ["tag_audio_events", "false"],
  ]);

  expect(await ask("deepgram", { hints })).toBe("Hello.");
  expect(last()?.headers.get("authorization")).toBe("Token key");
  const query = last()?.url.searchParams;
  expect(query?.get("detect_language")).toBe("true");
  // Each hint is a parameter of its own, and the last five of the 25 are dropped.
  expect(query?.getAll("keyterm")).toEqual(hints.slice(0, 20));
});

// Only the listed properties are compared. The wait of 30 seconds is cut to 10,000 ms, and line
// breaks and double spaces in a detail become single spaces.
test.each<[Response, object]>([
  [new Response("", { status: 403 }), { message: "Ears refused the key (403).", status: 403 }],
  [
    new Response("", { status: 429, headers: { "retry-after": "30" } }),
    {
      message: "Ears is rate-limiting dictation (429). Try again in a moment.",
      retryAfterMs: 10_000,
    },
  ],
  [
    Response.json({ error: { message: "Too\n loud" } }, { status: 500 }),
    { message: "Ears couldn’t transcribe (500): Too loud" },
  ],
  [new Response(" Oh  no ", { status: 500 }), { message: "Ears couldn’t transcribe (500): Oh no" }],
  [new Response("", { status: 502 }), { message: "Ears couldn’t transcribe (502)." }],
  [Response.json({ text: 5 }), { message: "Ears answered without a transcript." }],
])("people learn why there is no text (%#)", async (answer, error) => {
  const { ask } = await start(() => answer);
  await expect(ask("openai")).rejects.toMatchObject(error);
});

test("a plain answer is the text", async () => {
  // An answer that isn't marked as JSON is taken whole, and trimmed.
  const { ask } = await start(() => new Response(" Hello.\n"));
  expect(await ask("openai")).toBe("Hello.");
});

test("whoever dictates never reads the key", async () => {
  // Status 400 has no message of its own, so the service's words are quoted, and with them the key
  // they repeat.
  const { ask } = await start(() => new Response("Unknown key sk-12345678", { status: 400 }));
  await expect(ask("openai", { apiKey: "sk-12345678" })).rejects.toThrow("Unknown key ***");
  // It can't be sent at all, as it was pasted with a line break.
  await expect(ask("openai", { apiKey: "sk-1234\n5678" })).rejects.toThrow("***");
});
