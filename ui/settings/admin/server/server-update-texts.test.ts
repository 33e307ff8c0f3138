/*
 * Checks the sentences about server updates word for word: the version line, the note on automatic
 * updates and the download progress. The table cases start from a complete base object and
 * override only the fields their sentence depends on, and the expected sentence doubles as the
 * test's name.
 */
import type { ServerUpdateJob, ServerUpdateStatus } from "@velmora/protocol/server-updates";
import { expect, test } from "vitest";
import { autoUpdateNote, updateProgressText, versionText } from "./server-update-texts.ts";

const status: ServerUpdateStatus = {
  ...{ version: "2.0.0", latest: null, latestError: null, install: "updater", image: null },
  ...{ updaterError: null, job: null, channel: "stable" },
};
/**
 * Uses the current time because the expected texts end in "Checked just now."; a fixed time would
 * stop matching.
 */
const latest = (version: string) => ({ latest: { version, checkedAt: Date.now() } });

test.each<[string, Partial<ServerUpdateStatus>]>([
  ["Velmora 2.1.0 is available.", latest("2.1.0")],
  ["Velmora 2.1.0-beta.3 is available (a beta).", latest("2.1.0-beta.3")],
  ["Up to date: 2.0.0 is the newest release. Checked just now.", latest("2.0.0")],
  ["Up to date: newer than the newest release, 1.9.0. Checked just now.", latest("1.9.0")],
  [
    "Up to date: 2.0.0 is the newest version, betas included. Checked just now.",
    { ...latest("2.0.0"), channel: "beta" },
  ],
  ["The list can’t be read.", { latestError: "The list can’t be read." }],
])("%s", (text, changes) => {
  // The changes are spread last so that they win over the base, where `latest` is null. That null
  // is why the error text comes through alone.
  expect(versionText({ ...status, ...changes })).toBe(text);
});

const auto: NonNullable<ServerUpdateStatus["auto"]> = {
  ...{ enabled: true, state: "waiting", version: "2.1.0", waitingFor: null },
  ...{ error: null, retryAt: null, downloadsAhead: true },
};

test.each<[string | null, Partial<NonNullable<ServerUpdateStatus["auto"]>>]>([
  [null, { enabled: false }],
  [
    "Velmora 2.1.0 is downloaded and installs as soon as nothing is running (1 reply, 2 background tasks).",
    { waitingFor: { turns: 1, background: 2 } },
  ],
  [
    "The new version is downloaded and installs as soon as nothing is running.",
    { version: null, waitingFor: { turns: 0, background: 0 } },
  ],
  ["The automatic update to Velmora 2.1.0 didn’t work: no reason given.", { state: "failed" }],
])("%s", (text, changes) => {
  // With the version null here and no `latest` in the base, the note falls back on "The new
  // version". Counts of 0 leave out the brackets, and a failure with neither error nor retry time
  // ends after "no reason given".
  expect(autoUpdateNote({ ...status, auto: { ...auto, ...changes } })).toBe(text);
});

test("a download tells how far it is, as soon as that is known", () => {
  const job: ServerUpdateJob = {
    ...{ state: "pulling", message: "Pulling layers", startedAt: 1, finishedAt: null },
    ...{ progress: null, pulledAt: null },
  };
  // 9,940,000 bytes is under ten million and keeps one decimal, "9.9 MB"; 120,000,000 gets none.
  // The percentage is printed as given, not worked out from the two.
  const progress = { done: 9_940_000, total: 120_000_000, percent: 8, unpacking: false };
  expect(updateProgressText(job)).toBe("Downloading the new version… Pulling layers");
  expect(updateProgressText({ ...job, progress }, "Velmora 2.1.0")).toBe(
    "Downloading Velmora 2.1.0 in the background… 8% · 9.9 MB of 120 MB",
  );
});
