/*
 * Runs `BuiltinSpeech` with trial downloads, a folder of its own and a clock that the tests move
 * by hand. `start` builds all of it and returns `dictate`, which opens a dictation and collects
 * its texts and errors. The tests follow the model from its download through shared use and
 * failures until it is unloaded.
 */
import { readdirSync } from "node:fs";
import { join } from "node:path";
import { expect, onTestFinished, test, vi } from "vitest";
import { HeldClock } from "../../scripted-clock.ts";
import { trialFolder } from "../../trial-folder.ts";
import { madeSound } from "../made-sound.ts";
import { BuiltinSpeech } from "./builtin-speech.ts";
import { SpeechThread } from "./speech-thread.ts";
import { trialSpeechDownloads } from "./trial-speech-downloads.ts";

/**
 * `tokens` goes to the trial downloads; "bad tokens" yields a model that downloads well but can't
 * be loaded.
 */
async function start(tokens?: string) {
  const trial = await trialSpeechDownloads(tokens);
  const dir = trialFolder();
  const clock = new HeldClock();
  const log: string[] = [];
  const options = { dir, platform: "trial", downloads: trial.downloads, clock };
  const speech = new BuiltinSpeech({ ...options, log: (line) => log.push(line) });
  onTestFinished(() => speech.dispose());
  const states: string[] = [];
  // Keeps the name of each state as it is told, so a test can check the order of them.
  speech.onState(() => states.push(speech.state().state));
  const dictate = async (language?: string) => {
    const texts: string[] = [];
    const errors: string[] = [];
    const events = {
      onText: (text: string) => texts.push(text),
      onError: (message: string) => errors.push(message),
    };
    return { texts, errors, engine: await speech.open(language, events) };
  };
  return { ...trial, ...options, speech, states, log, dictate };
}

const second = madeSound(1000);

test("the model is downloaded once, and hears several people at a time", async () => {
  const { speech, states, dictate, asked, dir, platform, downloads } = await start();
  expect(speech.state()).toEqual({ state: "missing", bytes: 101_013 });
  // Both ask before anything is installed, so they have to share one download: three files are
  // asked for, not six.
  const [ada, bob] = await Promise.all([dictate("no"), dictate("xx")]);
  expect(asked()).toHaveLength(3);
  expect([states[0], states.at(-1)]).toEqual(["downloading", "ready"]);
  // The writes alternate to show that streams don't mix: two seconds from Ada give "one two", one
  // from Bob gives "one".
  ada.engine.write(second);
  bob.engine.write(second);
  ada.engine.write(second);
  expect(await ada.engine.finish()).toBe("one two nb");
  // Finishing again must give the same text, not fail or hear it twice.
  expect(await ada.engine.finish()).toBe("one two nb");
  expect(ada.texts).toEqual(["one nb", "one two nb"]);
  expect(await bob.engine.finish()).toBe("one");

  // A second instance on the same folder finds the files without a download, but only after a look
  // in the background, hence the wait.
  const again = new BuiltinSpeech({ dir, platform, downloads, log: () => {} });
  await vi.waitFor(() => expect(again.state()).toEqual({ state: "ready" }));
});

test("a failing stream ends alone, a dead model ends them all", async () => {
  const { dictate } = await start();
  const [loud, other, finishing] = [await dictate(), await dictate(), await dictate()];
  // The second argument steers the trial model: 32,766 makes just this stream fail, while 32,765
  // further down ends the whole model.
  loud.engine.write(madeSound(20, 32_766));
  await vi.waitFor(() => expect(loud.errors).toEqual(["The speech model stopped: too loud"]));
  finishing.engine.write(second);
  await vi.waitFor(() => expect(finishing.texts).toEqual(["one"]));
  other.engine.write(madeSound(20, 32_765));
  // Whoever is finishing when the model dies gets the text heard so far and no error.
  const text = finishing.engine.finish();
  expect(await text).toBe("one");
  await vi.waitFor(() => expect(other.errors).toEqual(["The speech model stopped unexpectedly."]));
  expect(finishing.errors).toEqual([]);
  // The next one starts it again.
  const { engine } = await dictate();
  engine.write(second);
  expect(await engine.finish()).toBe("one");
});

test("a model that can't be loaded is said to have failed, and gets a new runtime", async () => {
  const { speech, dictate, asked, dir, log } = await start("bad tokens");
  const error = "The speech model couldn’t start: the tokens are bad";
  await expect(dictate()).rejects.toThrow(error);
  // The state follows the rejection with a delay, since the runtime is removed first.
  await vi.waitFor(() => expect(speech.state()).toMatchObject({ state: "failed", error }));
  expect(log.at(-1)).toBe(`dictation: ${error}`);
  // Only the runtime goes; the model's files stay and needn't be downloaded again.
  expect(readdirSync(dir)).toEqual(["model"]);
  // Takes out what was asked for until now, so the next call shows only the new download.
  asked();
  await speech.prepare();
  expect(asked()).toEqual(["runtime.tgz"]);
  expect(readdirSync(join(dir, "model"))).toHaveLength(2);
});

test("the model leaves the memory a while after the last dictation", async () => {
  const { dictate, clock } = await start();
  // The thread is private to `BuiltinSpeech`, so its prototype is watched instead.
  const stops = vi.spyOn(SpeechThread.prototype, "stop");
  onTestFinished(() => stops.mockRestore());
  const [first, last] = [await dictate(), await dictate()];
  first.engine.abort();
  // The full idle time passes while the second dictation is still open, which must keep the model
  // loaded.
  clock.pass(15 * 60_000);
  last.engine.write(second);
  expect(await last.engine.finish()).toBe("one");
  expect(stops).not.toHaveBeenCalled();
  // The idle time counts from the end of the last dictation, so it has to pass once more.
  clock.pass(15 * 60_000);
  await vi.waitFor(() => expect(stops).toHaveBeenCalledOnce());
});
