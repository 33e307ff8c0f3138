/*
 * Runs the real installer against a trial server and folder, and judges it by three things: the
 * files left on disk, the names the server was asked for, and the progress told. Both installation
 * tests go through start(), and each run continues from what the previous one left in the folder,
 * so the order of steps matters. The last test needs no server and adds up the real sizes.
 */
import { existsSync, readdirSync, readFileSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialFolder } from "../../trial-folder.ts";
import { forgetRuntime, install, installed, type SpeechPlace } from "./install-speech.ts";
import { SPEECH_DOWNLOADS, speechDownloadBytes } from "./speech-downloads.ts";
import { trialSpeechDownloads } from "./trial-speech-downloads.ts";

async function start(...given: Parameters<typeof trialSpeechDownloads>) {
  const trial = await trialSpeechDownloads(...given);
  const place: SpeechPlace = { dir: trialFolder(), platform: "trial", downloads: trial.downloads };
  const progress: number[] = [];
  const run = () =>
    install(place, { fetch, onProgress: ({ received }) => progress.push(received) });
  return { ...trial, place, progress, run };
}

const MODEL = ["encoder.int8.onnx", "tokens.txt"];

test("an installation gets what is missing, and nothing twice", async () => {
  // Of the four extra entries just "other.so" may come out: the others lie deeper, are named "..",
  // or are a link.
  const { place, progress, run, asked } = await start("one", [
    ["package/other.so", "library"],
    ["package/lib/deep.so", "library"],
    ["package/..", "library"],
    ["package/linked.so", { link: "/etc/passwd" }],
  ]);
  expect(await installed(place)).toBe(false);
  const { runtime, model } = await run();
  expect(asked()).toEqual(["runtime.tgz", ...MODEL]);
  expect(readdirSync(runtime)).toEqual(["other.so", "scripted-runtime.cjs"]);
  expect(readdirSync(place.dir).sort()).toEqual(["model", "ready.json", "runtime-1-trial"]);
  expect(await installed(place)).toBe(true);
  // A total that ever fell back would differ from its sorted copy.
  expect(progress).toEqual(progress.toSorted((a, b) => a - b));
  expect(progress.at(-1)).toBe(speechDownloadBytes(place.downloads, "trial"));

  // Three bytes become eighteen, so the size no longer fits and this one file is fetched again.
  writeFileSync(join(model, "tokens.txt"), "longer than it was");
  expect(await installed(place)).toBe(false);
  await run();
  expect(asked()).toEqual(["tokens.txt"]);
  await forgetRuntime(place);
  expect(await installed(place)).toBe(false);
  await run();
  expect(asked()).toEqual(["runtime.tgz"]);

  // Each marker differs in one part from the one that fits: version, platform or model.
  for (const other of [{ runtime: "2-trial" }, { runtime: "1-other" }, { model: "other" }]) {
    const marker = { runtime: "1-trial", model: "model", ...other };
    writeFileSync(join(place.dir, "ready.json"), JSON.stringify(marker));
    expect(await installed(place)).toBe(false);
  }
});

test("what arrives changed is never kept, and what was there stays", async () => {
  const { place, files, run, server } = await start();
  const { host } = new URL(server.url);
  const good = files["runtime.tgz"] ?? Buffer.alloc(0);
  files["runtime.tgz"] = Buffer.concat([good, Buffer.from("!")]);
  await expect(run()).rejects.toThrow("runtime.tgz didn’t arrive intact (its checksum is wrong).");
  expect(readdirSync(place.dir)).toEqual(["model"]);

  files["runtime.tgz"] = good;
  const tokens = join(place.dir, "model", "tokens.txt");
  writeFileSync(tokens, "earlier");
  // Thirteen bytes like the expected text, so the size passes and the digest has to catch it.
  files["tokens.txt"] = Buffer.from("one two threE");
  await expect(run()).rejects.toThrow("tokens.txt didn’t arrive intact");
  expect(readFileSync(tokens, "utf8")).toBe("earlier");
  expect(existsSync(`${tokens}.part`)).toBe(false);

  delete files["tokens.txt"];
  await expect(run()).rejects.toThrow(`${host} answered 404 for tokens.txt.`);
  await expect(
    install({ ...place, platform: "toaster" }, { fetch, onProgress: () => {} }),
  ).rejects.toThrow("Velmora’s speech model doesn’t run on toaster.");
});

test("the downloads have the sizes that people are told", () => {
  // The message for a full disk says about 715 MB, which has to agree with this sum.
  expect(speechDownloadBytes(SPEECH_DOWNLOADS, "linux-x64")).toBe(715_411_968);
});
