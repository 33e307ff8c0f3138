/*
 * Runs MacSpeech against a real child process, a small Node script that speaks the helper's JSON
 * lines. The audio is plain text, which the script gathers and sends back as the transcript, so
 * the words "crash" and "hang" steer it. The clock is held, so the wait for a final text passes
 * without real time.
 */
import { chmodSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { HeldClock } from "@velmora/core/scripted-clock";
import { trialFolder } from "@velmora/core/trial-folder";
import { expect, onTestFinished, test, vi } from "vitest";
import { trialWindow } from "../main/trial-window.ts";
import { runProgram } from "../runtime/run-program.ts";
import { MacSpeech } from "./mac-speech.ts";

/** A helper that hears what it is sent as text, and takes orders from it. */
const HELPER = `#!${process.execPath}
if (process.argv[2] === "--probe") {
  console.log('{"available":true,"locales":["de-DE"]}');
  process.exit();
}
const say = (message) => console.log(JSON.stringify(message));
let heard = "";
require("node:readline").createInterface(process.stdin).on("line", (line) => {
  const { type, language, pcm } = JSON.parse(line);
  if (type === "start" && language === "xx") say({ type: "error", code: "unsupported" });
  else if (type === "start") {
    console.log("no JSON");
    say({ type: "preparing", fraction: 0.5 });
    say({ type: "ready", locale: "de-DE" });
  }
  if (type === "audio") heard += Buffer.from(pcm, "base64");
  if (type === "audio") say({ type: "text", text: heard });
  if (heard === "crash") process.exit(1);
  if (type === "stop" && heard !== "hang") say({ type: "final", text: heard + "." });
});
`;

function trial() {
  const helper = join(trialFolder(), "helper");
  writeFileSync(helper, HELPER);
  // The script is spawned directly through its first line, which needs the right to execute.
  chmodSync(helper, 0o755);
  const clock = new HeldClock();
  // The platform is only a value here, so the probe also runs on other systems.
  const speech = new MacSpeech({ helper, platform: "darwin", run: runProgram, clock });
  onTestFinished(() => speech.closeAll());
  const started = async (window: ReturnType<typeof trialWindow>) => {
    const start = await speech.start(window, "auto");
    if (!start.ok) throw new Error(start.message);
    return start.id;
  };
  return { speech, clock, started };
}

test("a dictation goes from its window to the helper and back", async () => {
  const { speech, started } = trial();
  expect(await speech.available()).toEqual({ available: true, locales: ["de-DE"] });
  const [window, other] = [trialWindow(), trialWindow()];
  const id = await started(window);
  speech.audio(window, id, Buffer.from("Hallo"));
  // One byte over the limit of 64,000, so it never reaches the helper.
  speech.audio(window, id, new Uint8Array(64_001));
  speech.audio(other, id, Buffer.from(" you"));
  // A run is found only for the window that started it. This call leaves it running, as the next
  // one shows.
  expect(await speech.stop(other, id)).toBe("");
  expect(await speech.stop(window, id)).toBe("Hallo.");
  // Neither the line that is no JSON nor the final text makes an update, and the two refused
  // pieces of audio left no trace.
  expect(window.sent).toEqual([
    ["speech:update", { id, preparing: 0.5 }],
    ["speech:update", { id, text: "Hallo" }],
  ]);
  expect(other.sent).toEqual([]);
});

test("what was heard is kept when the helper ends or hangs", async () => {
  const { speech, clock, started } = trial();
  const window = trialWindow();
  const crashed = await started(window);
  speech.audio(window, crashed, Buffer.from("crash"));
  await vi.waitFor(() =>
    expect(window.sent.at(-1)?.[1]).toMatchObject({ id: crashed, code: "failed" }),
  );
  // A crashed run stays listed until it is stopped, so its last text can still be fetched.
  expect(await speech.stop(window, crashed)).toBe("crash");

  const hanging = await started(window);
  speech.audio(window, hanging, Buffer.from("hang"));
  // The text must have arrived before the stop, since it is what the time limit falls back to.
  await vi.waitFor(() => expect(window.sent.at(-1)?.[1]).toMatchObject({ text: "hang" }));
  const text = speech.stop(window, hanging);
  // Stopping reaches its timer without an await before it, so the time limit is already set when
  // the clock moves on by exactly that much.
  clock.pass(6000);
  expect(await text).toBe("hang");
});

test("a dictation that can't start says why, and one whose page reloads ends", async () => {
  const { speech, started } = trial();
  const window = trialWindow();
  expect(await speech.start(window, "xx")).toMatchObject({ ok: false, code: "unsupported" });
  const id = await started(window);
  // Leaving the page cancels the window's runs and forgets them, hence the empty answer below.
  window.navigate();
  expect(await speech.stop(window, id)).toBe("");

  const options = { platform: "linux", run: runProgram, clock: new HeldClock() };
  const elsewhere = new MacSpeech({ ...options, helper: null });
  expect(await elsewhere.available()).toEqual({ available: false, locales: [] });
  expect(await elsewhere.start(window, "auto")).toMatchObject({ code: "unavailable" });
  const missing = new MacSpeech({ ...options, helper: "/no/such/helper" });
  // With a path given, a run is made, and the failed spawn gives the code. With null above, no
  // process is tried.
  expect(await missing.start(window, "auto")).toMatchObject({ code: "unavailable" });
});
