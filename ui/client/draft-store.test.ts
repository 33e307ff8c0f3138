/*
 * Tests DraftStore against a storage held in memory, with several stores on one storage playing
 * the app's windows. Times are passed in or faked, so that the write delay, the 30-day life and
 * the limit of 50 drafts are checked exactly.
 */
import type { FileRef } from "@velmora/protocol/workspaces";
import { expect, test, vi } from "vitest";
import { DraftStore } from "./draft-store.ts";

const day = 24 * 60 * 60 * 1000;
const start = 1_700_000_000_000;
const file: FileRef = {
  ...{ id: "f1", name: "plan.pdf", mime: "application/pdf", size: 10, blob: "ab" },
  ...{ tokens: null, createdAt: 0 },
  kind: "upload",
};
const attachment = { key: "a", name: "plan.pdf", mime: "application/pdf", size: 10, file };

function trialStorage() {
  const entries = new Map<string, string>();
  const setItem = vi.fn((key: string, text: string) => void entries.set(key, text));
  return { getItem: (key: string) => entries.get(key) ?? null, setItem };
}

test("typing is written in pauses, and other windows' drafts stay", () => {
  vi.useFakeTimers({ now: start });
  try {
    const storage = trialStorage();
    const mine = new DraftStore(() => storage);
    const other = new DraftStore(() => storage);
    // Three changes start a single timer, because a pending one is kept.
    for (const text of ["H", "He", "Hey"]) mine.setDraftText("ada|new", text);
    other.setDraftText("ada|session:1", "From the other window");
    expect(mine.draftText("ada|new")).toBe("Hey");
    expect(storage.setItem).not.toHaveBeenCalled();
    vi.advanceTimersByTime(300);
    // One write for each store. The second reads the entry again before it lays its change on top,
    // so the first store's draft survives.
    expect(storage.setItem).toHaveBeenCalledTimes(2);

    const later = new DraftStore(() => storage);
    expect(later.draftText("ada|new")).toBe("Hey");
    expect(later.draftText("ada|session:1")).toBe("From the other window");
    expect(later.draftText("bob|new")).toBe("");
  } finally {
    // Restored even when an expectation fails, or later tests would run on the fake clock.
    vi.useRealTimers();
  }
});

test("a draft goes when it is emptied, after 30 days, and when 50 newer ones stand", () => {
  const storage = trialStorage();
  const store = new DraftStore(() => storage);
  store.setDraftText("files only", "", start);
  // Attachments are merged into the record that the empty text made; they alone make it worth
  // keeping.
  store.storeDraftAttachments("files only", [attachment], start);
  store.setDraftText("emptied", "x", start);
  store.setDraftText("emptied", "", start);
  // Writing by hand clears the pending timer, and the given time replaces the real clock in the
  // age check.
  store.write(start);
  const stored = () => Object.keys(JSON.parse(storage.getItem("velmora.drafts") ?? ""));
  expect(stored()).toEqual(["files only"]);
  // Exactly 30 days is already too old, as the age must be below the limit.
  expect(store.storedDraftAttachments("files only", start + 30 * day)).toEqual([]);

  store.setDraftText("new", "x", start + 30 * day);
  store.write(start + 30 * day);
  expect(stored()).toEqual(["new"]);
  // All 50 are newer than "new", which therefore comes 51st and is cut off.
  for (let n = 1; n <= 50; n++) store.setDraftText(`${n}`, "x", start + 30 * day + n);
  store.write(start + 30 * day + 50);
  expect(stored()).toHaveLength(50);
  expect(stored()).not.toContain("new");
});

test("storage that is full, forbidden or spoilt doesn't stop anybody from typing", () => {
  // The callback itself throws, so both the read in the constructor and the later write meet the
  // error.
  const forbidden = new DraftStore(() => {
    throw new Error("forbidden");
  });
  forbidden.setDraftText("new", "Hello");
  forbidden.write();
  expect(forbidden.draftText("new")).toBe("Hello");

  const spoilt = trialStorage();
  // An entry that can't be parsed counts as empty, and the next write replaces it.
  spoilt.setItem("velmora.drafts", "{not json");
  const store = new DraftStore(() => spoilt);
  store.setDraftText("new", "Hello");
  store.write();
  expect(new DraftStore(() => spoilt).draftText("new")).toBe("Hello");
});
