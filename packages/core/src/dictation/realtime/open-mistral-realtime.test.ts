/*
 * Checks how `openMistralRealtime` opens a session, passes on words and reports its end. The first
 * two tests talk to a trial media server over a real connection; the rest go through
 * `playedService`, which hands the engine a `connect` of its own and lets the test send messages
 * and closings by hand. `options` makes new mocks for the callbacks at each call, so every
 * engine's calls are counted apart.
 */
import { SpeechToText } from "@velmora/testkit/media-server/speech-to-text";
import { expect, test, vi } from "vitest";
import { trialMediaServer } from "../../media/trial-media-server.ts";
import { madeSound } from "../made-sound.ts";
import type { ConnectSocket, SocketHandlers } from "./connect-websocket.ts";
import { openMistralRealtime, type RealtimeOptions } from "./open-mistral-realtime.ts";

type Given = Partial<Omit<RealtimeOptions, "onText" | "onError">>;

/**
 * The callbacks come after `more`, and `Given` leaves them out, so that tests read the very mocks
 * that the engine calls.
 */
const options = (more: Given) => ({
  baseUrl: "https://api.example/v1",
  apiKey: "key",
  headers: { "x-own": "1" },
  model: "ears/1",
  hints: [],
  name: "Ears",
  ...more,
  onText: vi.fn<RealtimeOptions["onText"]>(),
  onError: vi.fn<RealtimeOptions["onError"]>(),
});

test("words come while they are spoken, over a real connection", async () => {
  const service = new SpeechToText();
  const server = await trialMediaServer(service);
  const given = options({ baseUrl: server.url });
  const engine = await openMistralRealtime(given);
  // Before the service has taken the settings, and ended at once.
  engine.write(madeSound(500));
  engine.write(madeSound(500));
  expect(await engine.finish()).toBe("The quick");
  expect(given.onText.mock.calls).toEqual([["The"], ["The quick"]]);
  expect(service.messages.map(({ type }) => type)).toEqual([
    "session.update",
    "input_audio.append",
    "input_audio.append",
    "input_audio.end",
  ]);
});

test("a service that fails is named", async () => {
  const service = new SpeechToText();
  const server = await trialMediaServer(service);
  const baseUrl = server.url;
  service.surprises.push({ type: "error", error: { message: "Too loud for sk-12345678" } });
  const given = options({ baseUrl, apiKey: "sk-12345678" });
  await openMistralRealtime(given);
  // The error comes once the session has begun, so it goes to `onError` and the opening doesn't
  // fail; the key inside the message is blanked out.
  await vi.waitFor(() => expect(given.onError.mock.calls).toEqual([["Ears: Too loud for ***"]]));
  await expect(openMistralRealtime(options({ baseUrl: `${baseUrl}/other` }))).rejects.toThrow(
    "Ears closed the connection: Unknown model",
  );
  // With nobody listening any more, the failure comes out of `connect` itself, not out of a closed
  // session.
  await server.close();
  await expect(openMistralRealtime(options({ baseUrl }))).rejects.toThrow(
    `Ears: The connection to ${new URL(baseUrl).host} was refused.`,
  );
});

/** A service that the test plays itself. */
function playedService() {
  const sent: unknown[] = [];
  // Those of the latest connection, so `tell` and `close` reach only the engine opened last.
  let handlers: SocketHandlers | undefined;
  const connect = vi.fn<ConnectSocket>(async (_url, _headers, given) => {
    handlers = given;
    return { send: (text) => sent.push(JSON.parse(text)), close: () => {} };
  });
  const tell = (message: object) => handlers?.onMessage(JSON.stringify(message));
  const close = (code: number, reason = "") => handlers?.onClose(code, reason);
  const open = async (more: Given = {}) => {
    const given = options({ connect, ...more });
    const opening = openMistralRealtime(given);
    // The opening can't be awaited yet: it waits for `session.created`, which `tell` can only
    // deliver once there are handlers. On a second `open` the old handlers are already replaced
    // here, as `connect` is called before the engine's first wait.
    await vi.waitFor(() => expect(handlers).toBeDefined());
    tell({ type: "session.created" });
    return { engine: await opening, ...given };
  };
  return { sent, connect, tell, close, open };
}

test("the session has only the settings that there are", async () => {
  const { sent, connect, open } = playedService();
  await open();
  const url = "wss://api.example/v1/audio/transcriptions/realtime?model=ears%2F1";
  // Only the address and the headers are compared; the handlers and the signal come after them.
  expect(connect.mock.calls[0]?.slice(0, 2)).toEqual([
    url,
    { "x-own": "1", Authorization: "Bearer key" },
  ]);
  const session = {
    audio_format: { encoding: "pcm_s16le", sample_rate: 16_000 },
    target_streaming_delay_ms: 480,
  };
  await open({ language: "de", hints: ["Velmora"] });
  expect(sent).toEqual([
    { type: "session.update", session },
    { type: "session.update", session: { ...session, language: "de", context_bias: ["Velmora"] } },
  ]);
});

test("the words so far hold when the service doesn't end in order", async () => {
  const { tell, close, open } = playedService();
  const said = (...deltas: string[]) => {
    for (const text of deltas) tell({ type: "transcription.text.delta", text });
  };
  const first = await open();
  // The empty piece brings no call; spaces are cut before the first word, but not after the last.
  said("  Good", "", " morning ");
  expect(first.onText.mock.calls).toEqual([["Good"], ["Good morning "]]);
  const text = first.engine.finish();
  close(1006);
  expect(await text).toBe("Good morning ");

  const second = await open();
  said("Hi");
  const done = second.engine.finish();
  // Without a text of its own, this message leaves the words as they are.
  tell({ type: "transcription.done" });
  expect(await done).toBe("Hi");

  // Nothing answers, so the 20 ms run out and `finish` gives what was heard.
  const slow = await open({ timeoutMs: 20 });
  said("Slow");
  expect(await slow.engine.finish()).toBe("Slow");

  const closed = await open();
  close(1011);
  expect(closed.onError.mock.calls).toEqual([["Ears closed the connection (1011)."]]);
  const aborted = await open();
  aborted.engine.abort();
  close(1005);
  expect(aborted.onError).not.toHaveBeenCalled();
});

test("a service that doesn't begin is given up", async () => {
  const { connect } = playedService();
  await expect(openMistralRealtime(options({ connect, timeoutMs: 20 }))).rejects.toThrow(
    "Ears didn’t start a transcription session.",
  );
});
