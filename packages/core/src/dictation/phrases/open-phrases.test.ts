/*
 * Drives the phrase engine by hand: the test writes made sound, and each request it causes is kept
 * with the means to answer or fail it. Texts and errors are gathered in arrays, so their order can
 * be checked too. A first look is asked for within the write itself, but finished phrases go
 * through a promise chain, which is why the tests let pending promises run before they count
 * requests.
 */
import { setImmediate } from "node:timers/promises";
import { expect, test, vi } from "vitest";
import { ScriptedClock } from "../../scripted-clock.ts";
import { madeQuiet, madeSound } from "../made-sound.ts";
import { joinText } from "./join-text.ts";
import { openPhrases } from "./open-phrases.ts";
import { TranscribeError } from "./transcribe-error.ts";

interface Asked {
  readonly ms: number;
  readonly before: string;
  readonly signal: AbortSignal;
  readonly answer: (text: string) => void;
  readonly fail: (error: Error) => void;
}

/** An engine whose requests the test answers. */
function dictate() {
  const asked: Asked[] = [];
  const texts: string[] = [];
  const errors: string[] = [];
  const clock = new ScriptedClock();
  const engine = openPhrases({
    clock,
    onText: (text) => texts.push(text),
    onError: (message) => errors.push(message),
    transcribe: (wav, before, signal) => {
      const { promise, resolve: answer, reject: fail } = Promise.withResolvers<string>();
      // The WAV header takes 44 bytes, and 16 samples of 2 bytes make 32 bytes a millisecond:
      // 32,044 bytes are 1000 ms.
      asked.push({ ms: (wav.length - 44) / 32, before, signal, answer, fail });
      return promise;
    },
  });
  return { engine, asked, texts, errors, clock };
}

test("finished phrases are transcribed one after the other, and previewed while they are spoken", async () => {
  const { engine, asked, texts } = dictate();
  engine.write(madeSound(1000));
  engine.write(madeSound(1000));
  // The second write asks nothing, as only one look may be under way.
  expect(asked.map(({ ms }) => ms)).toEqual([1000]);
  asked[0]?.answer(" Hello ");
  await setImmediate();
  engine.write(madeQuiet(700));
  await setImmediate();
  engine.write(Buffer.concat([madeSound(1200), madeQuiet(700)]));
  // The 2300 ms are 2000 of speech and 300 of the 700 ms pause that ended it. Likewise 1200 and
  // 300 make the 1500 below.
  await setImmediate();
  // The second phrase waits for the first, and nothing is previewed meanwhile.
  expect(asked.map(({ ms }) => ms)).toEqual([1000, 2300]);
  asked[1]?.answer("Hello there.");
  await setImmediate();
  expect(asked[2]).toMatchObject({ ms: 1500, before: "Hello there." });
  const text = engine.finish();
  asked[2]?.answer("How are you?\n");
  expect(await text).toBe("Hello there. How are you?");
  expect(texts).toEqual(["Hello", "Hello there.", "Hello there. How are you?"]);
  // A second call gets the same promise, not a new ending.
  expect(engine.finish()).toBe(text);
});

test("a failed preview only puts off the next one", async () => {
  const { engine, asked, errors } = dictate();
  engine.write(madeSound(1000));
  asked[0]?.fail(new TranscribeError("refused", 401));
  await setImmediate();
  // One failed look holds off the next for 150 frames of 20 ms. It failed at frame 50, so 149 more
  // frames reach 199, and the last 20 ms reach 200.
  engine.write(madeSound(2980));
  expect(asked).toHaveLength(1);
  engine.write(madeSound(20));
  expect(asked).toHaveLength(2);
  expect(errors).toEqual([]);
});

test.each([
  ["a refused key", new TranscribeError("no", 401), [400]],
  ["a broken service", new TranscribeError("no", 503), [400, 400, 400]],
  ["a broken connection", new TypeError("no"), [400, 400, 400]],
  ["a busy service", new TranscribeError("no", 429), [1500, 3000, 6000]],
  ["one that says when", new TranscribeError("no", 429, 10_000), [10_000, 10_000, 10_000]],
])("a phrase is tried again after %s", async (_case, error, waits) => {
  const { engine, asked, errors, clock } = dictate();
  engine.write(Buffer.concat([madeSound(500), madeQuiet(700)]));
  // There is one request more than there are waits, hence the `<=`: a refused key is asked twice,
  // the others four times.
  for (let tried = 0; tried <= waits.length; tried += 1) {
    await vi.waitFor(() => expect(asked).toHaveLength(tried + 1));
    expect(errors).toEqual([]);
    asked[tried]?.fail(error);
  }
  await vi.waitFor(() => expect(errors).toEqual(["no"]));
  expect(clock.waits).toEqual(waits);
  // The failure came before `finish`, and is kept for it.
  await expect(engine.finish()).rejects.toThrow("no");
});

test("an aborted dictation asks nothing more and says nothing more", async () => {
  const { engine, asked, texts, errors } = dictate();
  engine.write(Buffer.concat([madeSound(500), madeQuiet(700)]));
  await setImmediate();
  engine.abort();
  expect(asked[0]?.signal.aborted).toBe(true);
  // A request that fails after the abort is neither repeated nor reported.
  asked[0]?.fail(new Error("aborted"));
  engine.write(madeSound(2000));
  await setImmediate();
  expect([asked.length, texts, errors]).toEqual([1, [], []]);
});

test("texts are joined as their scripts are written", () => {
  expect(joinText("こんにちは。", " 元気ですか")).toBe("こんにちは。元気ですか");
  // One side with spaces is enough for a space between them.
  expect(joinText("元気ですか ", "Velmora")).toBe("元気ですか Velmora");
  expect(["", " a "].reduce(joinText, "")).toBe("a");
});
