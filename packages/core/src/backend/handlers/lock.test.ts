/*
 * Runs the screen lock through a trial backend, with windows that call handlers and collect what
 * they hear. Two tests go through locking, the right PIN and the way out by deleting
 * screen-lock.json; the third uses the web surface, where setting a lock is refused. The order of
 * calls counts, since later expectations build on the lock state that earlier calls left.
 */
import { rm } from "node:fs/promises";
import { join } from "node:path";
import { expect, test } from "vitest";
import { trialBackend } from "./trial-backend.ts";

const lock = { kind: "pin", secret: "2468" } as const;

test("the lock holds every window back, and each hears when it opens", async () => {
  const { person, window, services } = await trialBackend();
  const ada = await person("ada");
  const signedOut = window().hear("lock.changed");
  expect(await ada.call("lock.lock", {})).toMatchObject({ enabled: false, locked: false });
  await ada.call("lock.set", { lock });
  await ada.call("lock.lock", {});
  await expect(ada.call("account.get", {})).rejects.toMatchObject({ data: { code: "locked" } });

  const wrong = { message: "That PIN is wrong.", data: { code: "wrong_secret", retryAt: null } };
  await expect(ada.call("lock.unlock", { secret: "1111" })).rejects.toMatchObject(wrong);
  await ada.call("lock.unlock", { secret: "2468" });
  // The lock is already open here, so this call succeeds without a second announcement.
  await ada.call("lock.unlock", { secret: "2468" });
  // The array fills as events arrive: false for locking with no lock set, false for lock.set, true
  // for lock.lock, false for the unlock. The wrong PIN threw before anything was announced.
  expect(signedOut.map(({ locked }) => locked)).toEqual([false, false, true, false]);

  await ada.call("lock.lock", {});
  await rm(join(services.platform.dataDir, "screen-lock.json"));
  // Reading the status loads the file again, and its absence opens the lock, so account.get has to
  // come after this call.
  expect(await ada.call("lock.status", {})).toMatchObject({ enabled: false, locked: false });
  expect((await ada.call("account.get", {})).name).toBe("ada");
});

test("a locked window hears nothing of conversations, and looks at them anew afterwards", async () => {
  const { person, services } = await trialBackend();
  const ada = await person("ada");
  const { id } = await ada.call("sessions.create", { mode: "chat" });
  await ada.call("sessions.subscribe", { id });
  await ada.call("lock.set", { lock });
  await ada.call("lock.lock", {});
  const heard = ada.hear("session.event");
  services.chat.notify(id, { type: "title", title: "Secret" } as never);
  await ada.call("lock.unlock", { secret: "2468" });
  // The title sent during the lock isn't delivered late. A single resync takes its place.
  expect(heard.map(({ event }) => event.type)).toEqual(["resync"]);

  // Whoever forgot the secret deletes the file, and hears everything again.
  await ada.call("lock.lock", {});
  await rm(join(services.platform.dataDir, "screen-lock.json"));
  await ada.call("lock.status", {});
  services.chat.notify(id, { type: "branch" });
  await expect.poll(() => heard.map(({ event }) => event.type)).toEqual(["resync", "branch"]);
});

test("a server has no lock", async () => {
  const { person } = await trialBackend({ surface: "web" });
  const admin = await person("root");
  expect(await admin.call("lock.status", {})).toMatchObject({ enabled: false });
  const refusal = { data: { code: "unsupported" } };
  await expect(admin.call("lock.set", { lock })).rejects.toMatchObject(refusal);
});
