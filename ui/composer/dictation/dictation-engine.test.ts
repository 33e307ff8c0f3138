/*
 * Runs the real engine against fake transports, a fake microphone and a fake speech model.
 * `engine()` connects it and returns the means to drive it: `speak` feeds samples, `tell` on a
 * transport sends an update, and `modelReady` reports a finished download. The tests then check
 * the store, the sizes of the chunks sent and the words handed over.
 */
import type { DictationStatus } from "@velmora/protocol/dictation";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { expect, test, vi } from "vitest";
import { DictationEngine } from "./dictation-engine.ts";
import {
  type DictationTransport,
  MacSpeechUnavailable,
  type TransportUpdate,
} from "./dictation-transport.ts";
import type { CaptureListeners } from "./microphone-capture.ts";

/** Writes down what the test says. */
function transport(kind: DictationTransport["kind"], start = async () => ({ id: kind as string })) {
  // Does nothing until the engine subscribes, which puts its own listener here. Updates therefore
  // reach the engine only after `connect()`.
  let tell: (update: TransportUpdate) => void = () => {};
  const fake = {
    kind,
    start,
    sent: [] as number[],
    audio: async (_id: string, seq: number, samples: Int16Array) => {
      // Chunks must be numbered from 0 without gaps, so the next number equals the count already
      // received.
      expect(seq).toBe(fake.sent.length);
      fake.sent.push(samples.length);
    },
    stop: async () => "all of it",
    cancel: vi.fn(),
    subscribe: (listener: typeof tell) => {
      tell = listener;
      return () => {};
    },
    tell: (update: TransportUpdate) => tell(update),
  };
  return fake;
}

/**
 * The Mac is preferred here, but `mac` is null unless a test passes one, so by default the backend
 * does the work. `onEnded` and `onLeft` share one mock, which lets a test read the last words
 * handed over by either path.
 */
function engine({ backend = transport("backend"), mac = null as DictationTransport | null } = {}) {
  const microphone: { current?: CaptureListeners } = {};
  const ended = vi.fn();
  let modelChanged: (status: DictationStatus) => void = () => {};
  const downloading = { state: "downloading", received: 1, total: 4 } as const;
  const status = { enabled: true, source: null, sources: [], chosen: null, builtin: downloading };
  const made = new DictationEngine(() => ({ language: "auto", onEnded: ended, onLeft: ended }), {
    backend,
    mac,
    prefersMac: async () => true,
    allowMicrophone: async () => {},
    capture: async (listeners) => {
      microphone.current = listeners;
      return { stop: () => {} };
    },
    model: {
      prepare: async () => status,
      status: async () => status,
      onChange: (listener) => {
        modelChanged = listener;
        return () => {};
      },
    },
  });
  const disconnect = made.connect();
  const speak = (samples: number) => microphone.current?.onAudio(new Int16Array(samples));
  const modelReady = () => modelChanged({ ...status, builtin: { state: "ready" } });
  return {
    made,
    state: made.store.getState,
    backend,
    ended,
    speak,
    microphone,
    modelReady,
    disconnect,
  };
}

test("sound and words from before the start was answered aren't lost", async () => {
  const answer = Promise.withResolvers<{ id: string }>();
  const asked = Promise.withResolvers<void>();
  const backend = transport("backend", () => {
    asked.resolve();
    return answer.promise;
  });
  const { made, state, speak } = engine({ backend });
  const started = made.start();
  // By now the microphone is open and the transport has been asked but hasn't answered. Speaking
  // any sooner would find no listeners and be dropped without a sound.
  await asked.promise;
  // 25 blocks of 800 make 20,000 samples, which wait for the id and then leave as one chunk of
  // 16,000 and one of 4,000.
  for (let block = 0; block < 25; block++) speak(800);
  // Two updates for an id the engine doesn't know yet: the later one replaces the earlier, so
  // "Hello" is what counts after the start.
  backend.tell({ id: "mine", text: "Hel" });
  backend.tell({ id: "mine", text: "Hello" });
  answer.resolve({ id: "mine" });
  expect(await started).toBe(true);
  expect(backend.sent).toEqual([16_000, 4000]);
  expect(state()).toMatchObject({ phase: "listening", heard: "Hello" });

  speak(900);
  expect(await made.stop()).toBe("all of it");
  expect(backend.sent).toEqual([16_000, 4000, 900]);
  expect(state().phase).toBe("idle");
});

test("whoever waits for the last words can give up", async () => {
  const backend = transport("backend");
  // The final words never come, so only the second `stop()` or the timeout can end the wait. Both
  // calls then give the words heard so far.
  backend.stop = () => new Promise(() => {});
  const { made, state } = engine({ backend });
  await made.start();
  backend.tell({ id: "backend", text: "so far" });
  const stopped = made.stop();
  expect(state().phase).toBe("finishing");
  expect(await made.stop()).toBe("so far");
  expect(await stopped).toBe("so far");
  expect(backend.cancel).toHaveBeenCalledWith("backend");
  expect(state().phase).toBe("idle");
});

test("a Mac that doesn't know the language leaves it to the backend", async () => {
  // The refusal comes from `start`, before any sound is sent, so the backend receives the samples
  // from the beginning and no problem is shown.
  const mac = transport("mac", async () => {
    throw new MacSpeechUnavailable("Not this one.");
  });
  const { made, state, speak, backend } = engine({ mac });
  expect(await made.start()).toBe(true);
  speak(1600);
  expect([backend.sent, mac.sent]).toEqual([[1600], []]);
  expect(state().problem).toBeNull();
});

test("a model that has to come first is fetched, and says when it is there", async () => {
  const backend = transport("backend", async () => {
    throw appError("preparing", "Not yet.");
  });
  const { made, state, ended, modelReady } = engine({ backend });
  expect(await made.start()).toBe(false);
  expect(ended).toHaveBeenCalledWith("");
  // The fake model reports 1 of 4 received, hence 0.25. It is polled for because `prepare()`
  // answers after `start()` has already returned false.
  await expect.poll(() => state().gettingReady?.fraction).toBe(0.25);
  modelReady();
  expect(state()).toMatchObject({ gettingReady: null, problem: { tone: "info" } });
});

test("a microphone that goes away, or a box that does, leaves the words", async () => {
  const { made, state, ended, microphone, backend, disconnect } = engine();
  await made.start();
  // Losing the microphone still asks the transport for its final words, so "all of it" arrives
  // together with a problem.
  microphone.current?.onEnded();
  await expect.poll(() => ended.mock.lastCall).toEqual(["all of it"]);
  expect(state().problem?.message).toBe("The microphone was disconnected.");

  await made.start();
  backend.tell({ id: "backend", text: "one more" });
  // Disconnecting can't wait for final words and hands over those heard so far.
  disconnect();
  expect(ended.mock.lastCall).toEqual(["one more"]);
});
