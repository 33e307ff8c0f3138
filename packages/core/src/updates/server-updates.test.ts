import { readFileSync, statSync, writeFileSync } from "node:fs";
import { APP } from "@velmora/protocol/app";
import type { UpdateChannel } from "@velmora/protocol/server-updates";
import { expect, test } from "vitest";
import { ScriptedClock } from "../scripted-clock.ts";
import { serverUpdatesFromEnv } from "./server-updates.ts";
import { trialUpdater } from "./trial-updater.ts";
import { updaterUpdateCommand } from "./updater-commands.ts";

const UPDATE_UPDATER = "docker compose pull updater && docker compose up -d updater";

function updatesIn(env: Record<string, string>, request: typeof fetch = fetch) {
  const clock = new ScriptedClock();
  const updates = serverUpdatesFromEnv(env, { fetch: request, clock });
  let channel: UpdateChannel = "stable";
  updates.useChannel(() => channel);
  // The object reads the channel through a closure, so a switch counts from its next call on, with
  // its cache kept.
  const use = (next: UpdateChannel) => {
    channel = next;
  };
  return { updates, clock, use };
}

test("the updater is asked with a secret that the server makes for both", async () => {
  const { updater, env, secretFile } = await trialUpdater();
  updater.newest.stable = "99.0.0";
  // Two processes of a server that starts anew.
  const both = [updatesIn(env).updates, updatesIn(env).updates];
  // Both processes read the secret at the same time. If both find no file, both write a draft, but
  // only one link succeeds and the other process takes over that secret.
  const [status] = await Promise.all(both.map((updates) => updates.status()));
  expect(status).toEqual({
    version: APP.version,
    latest: { version: "99.0.0", checkedAt: expect.any(Number) },
    latestError: null,
    install: "updater",
    image: "images.example/velmora:1",
    updaterError: null,
    job: expect.objectContaining({ state: "idle", progress: null, pulledAt: null }),
    channel: "stable",
    exactVersions: true,
    updaterUpdate: UPDATE_UPDATER,
  });
  // 32 random bytes make 43 base64url characters without padding, and a newline follows.
  expect(readFileSync(secretFile, "utf8")).toMatch(/^[\w-]{43}\n$/);
  // The mask drops the file type from the mode and leaves the permissions.
  expect(statSync(secretFile).mode & 0o777).toBe(0o600);
  expect(await both[1]?.updaterState()).toMatchObject({ ok: true, downloadsAhead: true });
});

test("what keeps the updater from working is told, but never the secret", async () => {
  const { updater, env, secretFile } = await trialUpdater();
  const { updates } = updatesIn(env);
  // Without its service the updater's view is a failure, and no image is set, so the install
  // counts as "source". That check comes before the updater's error, hence `source_build` below.
  updater.services = { other: {} };
  const error = async () => (await updates.status()).updaterError;
  expect(await error()).toBe("The updater found no `velmora` service in its compose project.");
  await expect(updates.update()).rejects.toMatchObject({ code: "source_build" });
  writeFileSync(secretFile, "another");
  // The server remembers its secret, so now they differ.
  expect(await error()).toContain("The updater refused this server’s secret:");
  // A known image gets `update` past the check for source builds, so the updater's own error comes
  // through. The new object also has no remembered secret and must read the file.
  const stamped = updatesIn({ ...env, VELMORA_IMAGE: "images.example/velmora" }).updates;
  writeFileSync(secretFile, "two\nlines");
  // The inner line break makes the secret invalid as a header. It is refused before a request is
  // made, with a message that quotes nothing of the file.
  const refusal = { code: "updater_failed", message: expect.not.stringContaining("lines") };
  await expect(stamped.update()).rejects.toMatchObject(refusal);
});

test("an update needs an updater that can install it", async () => {
  const { updater, env } = await trialUpdater();
  const { updates, use } = updatesIn(env);
  updater.newest.beta = "0.10.7-beta.3";
  updater.job = { state: "restarting" };
  // On the stable channel no version is sent, which gives the plain "/update" in the orders below.
  await updates.update();
  use("beta");
  // Without the "version" feature the beta is refused before anything is posted, so this attempt
  // is missing from the orders.
  updater.features = [];
  await expect(updates.update()).rejects.toMatchObject({
    code: "updater_old",
    message: expect.stringContaining(
      "run docker pull images.velmora.example/velmora-updater:v0.10",
    ),
  });
  updater.features = ["version"];
  updater.refusal = { status: 422 };
  // With no error text in the answer, the message falls back to the status.
  const refused = { code: "source_build", message: "The updater answered 422." };
  await expect(updates.update()).rejects.toMatchObject(refused);
  updater.refusal = { status: 500, error: "No disk space" };
  const failed = { code: "updater_failed", message: "No disk space" };
  await expect(updates.install(true, "1.0.0")).rejects.toMatchObject(failed);
  // Orders that the updater refused with 422 and 500 are listed too, since they did reach it.
  expect(updater.orders).toEqual([
    "/update",
    "/update?version=0.10.7-beta.3",
    "/update?pull=false&version=1.0.0",
  ]);

  // With neither an updater nor an image the server counts as built from source. An image alone
  // makes it a manual install, so the refusal becomes `no_updater`.
  const off = { VELMORA_UPDATE_FEED: "off" };
  await expect(updatesIn(off).updates.update()).rejects.toMatchObject({ code: "source_build" });
  const stamped = updatesIn({ ...off, VELMORA_IMAGE: "velmora" }).updates;
  await expect(stamped.update()).rejects.toMatchObject({ code: "no_updater" });
  const latestError = "Couldn't check for a newer version: No update feed is set.";
  expect(await stamped.status()).toMatchObject({ install: "manual", latest: null, latestError });
});

test("betas are followed by releases, and each channel has its own newest version", async () => {
  const { updater, env } = await trialUpdater();
  const { updates, clock, use } = updatesIn(env);
  const latest = async (refresh = false) => (await updates.status(refresh)).latest?.version;
  updater.newest.stable = "1.2.0";
  expect(await latest()).toBe("1.2.0");
  updater.newest.stable = "1.3.0";
  // The clock hasn't moved, so the cached version still counts until a refresh is asked for.
  expect(await latest()).toBe("1.2.0");
  expect(await latest(true)).toBe("1.3.0");

  use("beta");
  // The cache holds a stable version, so the switch forces a lookup. The feed has no beta yet, and
  // the stable release fills in.
  expect(await latest()).toBe("1.3.0");
  updater.newest.beta = "1.4.0-beta.1";
  // Exactly the cache's ten minutes: the age must be below that to count as recent, so this looks
  // anew.
  clock.pass(600_000);
  expect(await latest()).toBe("1.4.0-beta.1");
  use("stable");
  delete updater.newest.stable;
  expect(await updates.status()).toMatchObject({
    latest: null,
    latestError: "Couldn't check for a newer version: The update feed answered 404.",
  });
  // The lookup for stable fails again, and the version kept from the beta channel is answered,
  // which `status` had left out.
  expect(await updates.refreshLatest()).toBe("1.4.0-beta.1");
});

test("a repository's releases take the place of the feed", async () => {
  const tags = ["nightly", "v1.3.0-beta.2", "v1.2.9"].map((tag_name) => ({ tag_name }));
  // The draft has the highest version, so the beta result would be 1.4.0 if drafts counted.
  const releases = [{ tag_name: "v1.4.0", draft: true }, ...tags];
  const asked: [string, string | null][] = [];
  const github = async (url: unknown, init?: RequestInit) => {
    asked.push([String(url), new Headers(init?.headers).get("authorization")]);
    return Response.json(String(url).endsWith("/latest") ? { tag_name: "v1.2.9" } : releases);
  };
  const env = { VELMORA_UPDATES_REPO: "velmora/app", VELMORA_UPDATES_TOKEN: "token" };
  const { updates, use } = updatesIn(env, github);
  expect(await updates.refreshLatest()).toBe("1.2.9");
  use("beta");
  expect(await updates.refreshLatest()).toBe("1.3.0-beta.2");
  const base = "https://api.github.com/repos/velmora/app/releases";
  expect(asked).toEqual([
    [`${base}/latest`, "Bearer token"],
    [`${base}?per_page=30`, "Bearer token"],
  ]);
  expect(() => updatesIn({ VELMORA_UPDATES_REPO: "velmora" })).toThrow(
    'VELMORA_UPDATES_REPO must be owner/repo, not "velmora".',
  );
});

test("early betas need their updater by name, and nothing else gets into the command", () => {
  const exact = updaterUpdateCommand("velmora", "0.10.7-beta.3");
  expect(exact).toBe(
    "docker pull velmora-updater:v0.10.7-beta.3 && docker tag velmora-updater:v0.10.7-beta.3 velmora-updater:latest && docker compose up -d updater",
  );
  // In turn: no version, a beta after 0.10.7, that release itself, a later release, and text that
  // the version pattern refuses.
  for (const version of [undefined, "0.10.8-beta.1", "0.10.7", "0.11.0", "0.10.7-b; reboot"]) {
    expect(updaterUpdateCommand("velmora", version)).toBe(UPDATE_UPDATER);
  }
});
