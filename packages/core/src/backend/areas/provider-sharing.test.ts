/*
 * Plays a restart with a keyring that fails at first, and checks that shares and key survive it.
 * Two sets of dependencies share one secret store: the first writes, the second must fail openly
 * while the store is locked and read the same data afterwards.
 */
import { expect, test, vi } from "vitest";
import type { ShareRecord } from "../../coop/sharing/share-record.ts";
import { trialBackend } from "../handlers/trial-backend.ts";
import { shareHostDependencies } from "./provider-sharing-dependencies.ts";

const share: ShareRecord = {
  ...{ id: "s", providerId: "work", label: "Bob", models: null, state: "active" },
  ...{ createdAt: 1, codeExpiresAt: 2, endsAt: null, maxTokens: null, maxCostUsd: null },
  ...{ usedTokens: 0, usedCostUsd: 0, requests: 0, lastUsedAt: null },
  ...{ relayUrl: "https://relay.example", roomId: "r", hostToken: "t" },
};

test("a locked keyring costs no share, nor the key by which recipients know this backend", async () => {
  const { services } = await trialBackend();
  const { secrets } = services;
  const before = shareHostDependencies(services);
  const key = await before.staticKey();
  await before.save([share]);
  // Lacks most fields of a share, so it doesn't pass the schema and must be carried along unread.
  const fromLaterVersion = { id: "later", state: "paused" };
  const value = JSON.stringify([share, fromLaterVersion]);
  await secrets.set({ id: "provider-shares", label: "Shared providers", kind: "token", value });

  // Starts with no cached key and no unknown records, as a new process would.
  const restarted = shareHostDependencies(services);
  vi.spyOn(secrets, "get").mockRejectedValueOnce(new Error("The keyring is locked."));
  await expect(restarted.load()).rejects.toThrow("locked");
  // Each mock rejects one read only, so load and the key both need their own.
  vi.spyOn(secrets, "get").mockRejectedValueOnce(new Error("The keyring is locked."));
  await expect(restarted.staticKey()).rejects.toThrow("locked");
  vi.restoreAllMocks();
  expect(await restarted.load()).toEqual([share]);
  expect(await restarted.staticKey()).toEqual(key);
  await restarted.save([share]);
  // The same text as before: the unknown record came back behind the known share, though save was
  // given only the share.
  expect(await secrets.get("provider-shares")).toBe(value);
});
