/*
 * Drives the dictation service with a clock that moves only by hand and an engine that takes sound
 * for text, so that order, limits and endings can be checked exactly. One helper builds a service
 * around a built-in model whose state and opening a test can change; from it, each window acts as
 * a separate connection and records the updates it gets. Where a step runs in the background, a
 * test waits for setImmediate, so that pending promise callbacks run before it looks. One test
 * goes through a WebSocket to a trial server instead.
 */
import { setImmediate } from "node:timers/promises";
import type { BuiltinSpeechState, DictationUpdate } from "@velmora/protocol/dictation";
import { SpeechToText } from "@velmora/testkit/media-server/speech-to-text";
import { expect, test, vi } from "vitest";
import { systemClock } from "../clock.ts";
import { trialMediaServer } from "../media/trial-media-server.ts";
import { HeldClock } from "../scripted-clock.ts";
import { type DictationDeps, DictationService } from "./dictation-service.ts";
import { madeSound } from "./made-sound.ts";
import { type ConnectSocket, connectWebSocket } from "./realtime/connect-websocket.ts";
import type { SpeechEngine, SpeechEvents } from "./speech-engine.ts";

/** The sound is text, and the engine hears it letter by letter. */
class ReadingEngine implements SpeechEngine {
  readonly events: SpeechEvents;
  isAborted = false;
  text = "";

  constructor(events: SpeechEvents) {
    this.events = events;
  }
  /**
   * Reports the whole text so far and not just the new piece, because the session replaces its
   * text with what it is given.
   */
  write(pcm: Buffer) {
    this.text += pcm.toString();
    this.events.onText(this.text);
  }
  /**
   * Tests replace this on single engines, to answer something else, to act in between or never to
   * answer.
   */
  finish = async () => this.text;
  abort() {
    this.isAborted = true;
  }
}

/** A service whose people dictate with the built-in model. */
function start(settings: Partial<ReturnType<DictationDeps["settings"]>> = {}) {
  const clock = new HeldClock();
  const engines: ReadingEngine[] = [];
  const model = {
    label: "Own",
    current: { state: "ready" } as BuiltinSpeechState,
    // Reads model.current at each call, so a test can change the state after the service is built.
    state: () => model.current,
    prepare: vi.fn(async () => {}),
    /** Waited for before an engine opens. */
    opening: Promise.resolve(),
    open: async (_language: string | undefined, events: SpeechEvents) => {
      // Comes before the wait, when the session is already registered, and so reaches the window
      // as its first update.
      events.onText("");
      await model.opening;
      const engine = new ReadingEngine(events);
      engines.push(engine);
      return engine;
    },
  };
  const service = new DictationService({
    builtin: model,
    settings: () => ({ enabled: true, text: [], media: [], ...settings }),
    credentials: async () => ({ headers: {} }),
    // The built-in model needs no request, so a call of this fails the test.
    fetch: () => expect.unreachable(),
    clock,
    log: () => {},
  });
  /** One window of the person. */
  const window = (person = "ada") => {
    // The service compares owners by identity, so each window needs an object of its own, even for
    // the same person.
    const owner = {};
    const ids: string[] = [];
    const updates: Omit<DictationUpdate, "id">[] = [];
    const begin = (language = "auto") =>
      service.start(owner, person, { language }, ({ id, ...update }) => {
        ids.push(id);
        updates.push(update);
      });
    const say = (id: string, seq: number, text: string) =>
      service.audio(owner, id, seq, Buffer.from(text));
    return { owner, ids, updates, begin, say };
  };
  return { service, model, clock, engines, window };
}

test("sound reaches the engine in order, also what came before it was open", async () => {
  const { service, model, window } = start();
  const { owner, ids, updates, begin, say } = window();
  const { promise, resolve } = Promise.withResolvers<void>();
  model.opening = promise;
  const starting = begin();
  await setImmediate();
  // Its first word, from before it is open, tells the window the dictation's id.
  const [id = ""] = ids;
  // Pieces 0 and 1 are kept for the engine, while 3 has to wait for 2, even after the engine is
  // open.
  say(id, 3, "33");
  say(id, 1, "11");
  say(id, 0, "00");
  expect(updates).toEqual([{ text: "" }]);
  resolve();
  expect(await starting).toEqual({ id, live: true });
  expect(updates.at(-1)).toEqual({ text: "0011" });
  say(id, 2, "22");
  // Number 1 was heard before, so this repeat must leave no trace in the text.
  say(id, 1, "more");
  expect(updates.at(-1)).toEqual({ text: "00112233" });
  // The two checks are covered apart: 64,002 is even, so it can only fail for its length, and 3 is
  // short, so it can only fail for being odd.
  for (const size of [64_001, 64_002, 3]) {
    const wrong = expect.objectContaining({ code: "not_found" });
    expect(() => say(id, 4, "x".repeat(size))).toThrow(wrong);
  }
  // The session is marked as stopping before stop waits for anything. So the late piece is passed
  // over without an error, whereas after the answer the session is gone and sound for it throws.
  const stopping = service.stop(owner, id);
  say(id, 4, "late");
  expect(await stopping).toEqual({ text: "00112233" });
  expect(() => say(id, 5, "55")).toThrow("That dictation has ended.");
});

test("lost sound and silence end a dictation with its words so far", async () => {
  const { clock, engines, window } = start();
  const { updates, begin, say } = window();
  const first = await begin();
  say(first.id, 0, "hi");
  // The 50 pieces from 2 to 51 wait behind the missing 1, which by itself is no error yet.
  for (let seq = 2; seq < 52; seq += 1) say(first.id, seq, "xx");
  expect(updates.at(-1)).toEqual({ text: "hi" });
  say(first.id, 1, "xx");
  const error = "Sound from the microphone got lost on the way.";
  expect(updates.at(-1)).toEqual({ text: "hi", error });

  const second = await begin();
  // A new piece after 15 seconds starts the 20 seconds of allowed silence anew, and 15 more leave
  // 5. The second piece numbered 0 is a repeat that doesn't extend the wait, so the last 5 seconds
  // end the dictation.
  clock.pass(15_000);
  say(second.id, 0, "yo");
  clock.pass(15_000);
  await setImmediate();
  say(second.id, 0, "more");
  clock.pass(5_000);
  await setImmediate();
  const silence = "The microphone stopped sending sound.";
  expect(updates.at(-1)).toEqual({ text: "yo", error: silence });
  expect(engines.map(({ isAborted }) => isAborted)).toEqual([true, true]);
});

test("a long dictation is finished at its limit, and only who spoke is told", async () => {
  const { service, clock, engines, window } = start();
  const [stays, leaves] = [window(), window()];
  const [first, second] = [await stays.begin(), await leaves.begin()];
  // 59 steps of 10 seconds make 590, each short enough not to count as silence. The next step
  // reaches the limit of 600 seconds.
  for (let seq = 0; seq < 59; seq += 1) {
    stays.say(first.id, seq, "ab");
    leaves.say(second.id, seq, "ab");
    clock.pass(10_000);
    await setImmediate();
  }
  const [one, other] = engines;
  if (!one || !other) return expect.unreachable();
  one.finish = async () => "all";
  // The owner goes while the last words are awaited. Neither "all" nor the reason may reach that
  // window then, so its last update is still the one from the 59th piece.
  other.finish = async () => {
    service.dropAll(leaves.owner);
    return "all";
  };
  clock.pass(10_000);
  await setImmediate();
  const error = "Dictation stops after 10 minutes.";
  expect(stays.updates.at(-1)).toEqual({ text: "all", error });
  expect(leaves.updates.at(-1)).toEqual({ text: "ab".repeat(59) });
});

test("a window dictates once at a time, a person in four windows", async () => {
  const { engines, window } = start();
  const [first, ...others] = [window(), window(), window(), window()];
  // Opened one after the other, so that engines[0] belongs to the first window.
  for (const { begin } of [first, ...others]) await begin();
  // Its old dictation ends before the person's others are counted, so this is the fourth again and
  // not a fifth.
  await first.begin();
  const error = "Dictation went on in another message box.";
  expect(first.updates).toContainEqual({ text: "", error });
  expect(engines[0]?.isAborted).toBe(true);
  // A fifth window of the same person is refused, while "bob" below has a count of his own.
  await expect(window().begin()).rejects.toMatchObject({ code: "too_many" });
  await window("bob").begin();
});

test("a dictation that ends while its engine opens never begins", async () => {
  const { service, model, engines, window } = start();
  const { owner, ids, begin } = window();
  const opened = Promise.withResolvers<void>();
  model.opening = opened.promise;
  const starting = begin();
  await setImmediate();
  // Without an engine there are no last words to wait for, so stop answers at once and removes the
  // session.
  expect(await service.stop(owner, ids[0] ?? "")).toEqual({ text: "" });
  opened.resolve();
  await expect(starting).rejects.toThrow("That dictation was stopped.");
  // The engine opened after the stop, so start itself has to abort it, or it would run on for
  // nobody.
  expect(engines[0]?.isAborted).toBe(true);

  model.opening = Promise.reject(new Error("no memory"));
  await expect(begin()).rejects.toMatchObject({ code: "unavailable", message: "no memory" });
});

test("without its model, the built-in source is prepared first", async () => {
  const { service, model, window } = start();
  model.current = { state: "missing", bytes: 5 };
  // The refused start has already set off the preparation, which is the first of the two calls
  // counted here.
  await expect(window().begin()).rejects.toMatchObject({ code: "preparing" });
  expect(model.prepare).toHaveBeenCalledOnce();
  expect(service.prepare(false)).toMatchObject({ builtin: { state: "missing", bytes: 5 } });
  expect(model.prepare).toHaveBeenCalledTimes(2);
  // An unsupported model isn't offered at all. Nothing is left to pick then, and prepare has no
  // reason to install it: the count stays at two.
  model.current = { state: "unsupported" };
  await expect(window().begin()).rejects.toThrow("Dictation needs a speech-to-text service.");
  service.prepare(false);
  expect(model.prepare).toHaveBeenCalledTimes(2);
});

test("a language that the built-in model doesn't know goes elsewhere, unless an admin chose the model", async () => {
  const box = {
    id: "box",
    type: "openai-speech",
    preset: "koboldcpp-speech",
    name: "Box",
  } as const;
  const media = [{ ...box, baseUrl: "http://box", enabled: true, models: [] }];
  const open = async (settings: Parameters<typeof start>[0], language: string) => {
    const { window } = start(settings);
    // The flag is enough to tell them apart, as the built-in model is live and the box's isn't.
    return (await window().begin(language)).live ? "built-in" : "box";
  };
  expect(await open({ media }, "el")).toBe("box");
  expect(await open({ media }, "no")).toBe("built-in");
  expect(await open({ media }, "auto")).toBe("built-in");
  // A source that is set wins over the language, and in the next line there is no other service to
  // turn to.
  expect(await open({ media, source: "builtin" }, "el")).toBe("built-in");
  expect(await open({}, "el")).toBe("built-in");
});

test("a live service hears people with the provider's key", async () => {
  const server = await trialMediaServer(new SpeechToText());
  // Swaps only the start of the address, so the path and headers that the service made for Mistral
  // reach the trial server unchanged.
  const connect = vi.fn<ConnectSocket>((url, ...more) =>
    connectWebSocket(
      url.replace("wss://api.mistral.ai", server.url.replace("http", "ws")),
      ...more,
    ),
  );
  const mistral = { id: "m", type: "mistral", name: "Mistral", enabled: true } as const;
  const text = [{ ...mistral, baseUrl: "https://api.mistral.ai" }];
  const service = new DictationService({
    builtin: null,
    settings: () => ({ enabled: true, text, media: [] }),
    // The key spells out what it was asked for, so the header "Bearer text m" proves that both
    // kind and id were passed on.
    credentials: async ({ kind, id }) => ({ apiKey: `${kind} ${id}`, headers: {} }),
    fetch: () => expect.unreachable(),
    connect,
    clock: systemClock,
    log: () => {},
  });
  const owner = {};
  const updates: string[] = [];
  const { id, live } = await service.start(owner, "ada", { language: "auto" }, (update) =>
    updates.push(update.text),
  );
  expect([live, connect.mock.calls[0]?.[1]]).toEqual([true, { Authorization: "Bearer text m" }]);
  service.audio(owner, id, 0, madeSound(1000));
  expect(await service.stop(owner, id)).toEqual({ text: "The quick" });
  expect(updates).toEqual(["The", "The quick"]);
});

test("only admins see what there is to choose from", () => {
  // No provider offers this id: the built-in model is used in its place, yet an admin still sees
  // what was chosen.
  const { service } = start({ source: "gone" });
  const source = { id: "builtin", label: "Own", provider: "Velmora", live: true };
  const builtin = { state: "ready" };
  const shown = { enabled: true, source, builtin };
  expect(service.status(true)).toEqual({ ...shown, sources: [source], chosen: "gone" });
  expect(service.status(false)).toEqual({ ...shown, sources: [], chosen: null });
  expect(start({ enabled: false }).service.status(false).source).toBe(null);
});

test("a service that never ends leaves the words so far", async () => {
  const { service, window, engines, clock } = start();
  const { owner, begin, say } = window();
  const { id } = await begin();
  say(id, 0, "Hello!");
  const [engine] = engines;
  // Never settles, so only the session's own wait of 15 seconds can bring the stop to an end.
  if (engine) engine.finish = () => new Promise(() => {});
  const stopping = service.stop(owner, id);
  await setImmediate();
  clock.pass(15_000);
  expect(await stopping).toEqual({ text: "Hello!" });
  expect(engine?.isAborted).toBe(true);
});
