/*
 * Runs an `UpdateService` against a small HTTP server on this computer and an updater whose events
 * the tests control. `publish` stores a file with its signature and queues the event that the next
 * check tells, so signatures are fetched and verified as in real use. The tests then look at the
 * states the service reported, the requests the server got and the feeds the updater was given.
 * For macOS a swap that works in a trial folder joins in, so that its folders can be looked at
 * too.
 */
import { createHash } from "node:crypto";
import { once } from "node:events";
import { cp, mkdir, readdir, readFile, rm } from "node:fs/promises";
import { createServer } from "node:http";
import type { AddressInfo } from "node:net";
import { join } from "node:path";
import { trialFolder } from "@velmora/core/trial-folder";
import type { UpdateState } from "@velmora/protocol/desktop-updates";
import { expect, onTestFinished, test, vi } from "vitest";
import { type AppUpdater, inertUpdater, type UpdaterEvent } from "./app-updater.ts";
import type { BundleSwap } from "./bundle-swap.ts";
import { trialPublisher } from "./trial-publisher.ts";
import type { UpdateOptions } from "./update-options.ts";
import { UpdateService } from "./update-service.ts";

/**
 * The base64 form serves twice: as the `sha512` of a listed file and as the digest that goes into
 * the signed message.
 */
const digestOf = (text: string) => createHash("sha512").update(text).digest("base64");

/** A feed over HTTP, its publisher, and an updater that finds what a test tells it to. */
async function trial(options: Partial<UpdateOptions> = {}) {
  const publisher = trialPublisher();
  const files = new Map<string, string>();
  const requests: string[] = [];
  const server = createServer((request, response) => {
    // Without a sign-in the entry is the path alone, as `trim` takes off the space that would
    // stand before the header.
    requests.push(`${request.url} ${request.headers.authorization ?? ""}`.trim());
    // A path that is not in the map answers 404, so deleting an entry is enough to make a
    // signature go missing.
    const text = files.get(request.url ?? "");
    response.writeHead(text === undefined ? 404 : 200).end(text);
  }).listen(0, "127.0.0.1");
  // Port 0 lets the system choose one, which can be read only once the server listens.
  await once(server, "listening");
  onTestFinished(() => void server.close());
  const base = `http://127.0.0.1:${(server.address() as AddressInfo).port}`;

  // The service's constructor puts its own listener here through `onEvent`.
  let tell: (event: UpdaterEvent) => void = () => {};
  /** What the next checks tell; without any, nothing newer is found. */
  const checks: UpdaterEvent[] = [];
  const feeds: string[] = [];
  const updater: AppUpdater = {
    ...inertUpdater(),
    setFeed: (feed) => feeds.push(feed.replace(base, "")),
    // Both events reach the service before this promise resolves. After `service.check()` a
    // failure or "nothing newer" has therefore been dealt with, while the fetch that a found
    // version starts may still be running.
    check: async () => {
      tell({ kind: "checking" });
      tell(checks.shift() ?? { kind: "nothing newer" });
      return true;
    },
    download: vi.fn(async () => {}),
    install: vi.fn(),
    onEvent: (listener) => {
      tell = listener;
      return () => {};
    },
  };
  const states: UpdateState[] = [];
  const service = new UpdateService({
    updater,
    platform: "linux",
    arch: "x64",
    version: "1.0.0",
    channel: "stable",
    automatic: true,
    save: async () => {},
    fetch,
    // A fixed clock, so a `checkedAt` of 5 shows that a check ended with nothing newer.
    now: () => 5,
    downloads: "/nowhere",
    reveal: () => {},
    onStatus: ({ state }) => states.push(state),
    publicFeed: base,
    publicKey: publisher.publicKey,
    swap: null,
    quit: () => {},
    ...options,
  });
  // Gives the updater its first feed and ends the "unsupported" state that the service starts in,
  // which is why `states` begins with "idle". With `publicFeed: null` the state stays
  // "unsupported".
  service.setServer(null);
  return {
    service,
    updater,
    files,
    requests,
    checks,
    feeds,
    states,
    base,
    tell: (event: UpdaterEvent) => tell(event),
    /** Lists a version that has one file, as the publisher does. */
    publish(version: string, name: string, text = `app ${version}`, channel = "stable") {
      const path = `/${channel}/${name}`;
      // The line break at the end is there on purpose: a signature read from a file must count
      // with it.
      files.set(path, text).set(`${path}.sig`, `${publisher.sign(name, digestOf(text))}\n`);
      const file = { url: name, sha512: digestOf(text), size: text.length };
      checks.push({ kind: "available", update: { version, files: [file] } });
    },
    /** Once nothing is on its way any more. */
    settled: () =>
      vi.waitFor(() => {
        // A found version is fetched after `check()` has returned, so tests wait here for a state
        // that no longer changes by itself, such as "error" or "downloaded".
        const { kind } = service.status().state;
        expect(["checking", "available", "downloading"]).not.toContain(kind);
        return service.status().state;
      }),
  };
}

test("a signed version is fetched and installed", async () => {
  const { service, updater, publish, states, tell } = await trial();
  publish("1.1.0", "Velmora%201.1.0.AppImage");
  await service.check();
  // The signature is fetched first, so the download starts some time after the check has ended.
  await vi.waitFor(() => expect(updater.download).toHaveBeenCalled());
  // Percents are rounded down and only a higher one is reported: 10.2 gives 10, 10.9 gives 10
  // again and is left out, 50 gives 50.
  for (const percent of [10.2, 10.9, 50]) tell({ kind: "progress", percent });
  tell({ kind: "downloaded", version: "1.1.0" });
  expect(states).toEqual([
    { kind: "idle" },
    { kind: "checking" },
    { kind: "available", version: "1.1.0" },
    { kind: "downloading", version: "1.1.0", percent: 0 },
    { kind: "downloading", version: "1.1.0", percent: 10 },
    { kind: "downloading", version: "1.1.0", percent: 50 },
    { kind: "downloaded", version: "1.1.0" },
  ]);
  // A later check that finds nothing more leaves it ready.
  await service.check();
  // No event is queued, so the updater tells "nothing newer". That sets the time of the check but
  // keeps the waiting version.
  expect(service.status()).toMatchObject({ checkedAt: 5, state: { kind: "downloaded" } });
  service.install();
  expect(updater.install).toHaveBeenCalledOnce();
});

test.each<[what: string, change: (files: Map<string, string>) => void, message: string]>([
  [
    "no signature",
    (files) => files.delete("/stable/a.exe.sig"),
    "Velmora 1.1.0 is not signed, so it was not downloaded.",
  ],
  [
    "another file's signature",
    (files) => files.set("/stable/a.exe.sig", files.get("/stable/b.exe.sig") ?? ""),
    "Velmora 1.1.0 is not signed with Velmora's key, so it was not downloaded.",
  ],
])("a version with %s is never downloaded", async (_what, change, message) => {
  const { service, updater, publish, files, checks, settled } = await trial();
  publish("1.1.0", "a.exe");
  // Both files hold "app 1.1.0" and so have the same digest. The signature of b.exe then fails for
  // a.exe by the name alone.
  publish("1.1.0", "b.exe");
  // Takes back the event for b.exe, which was published for its signature only, so the check finds
  // a.exe.
  checks.pop();
  change(files);
  await service.check();
  expect(await settled()).toEqual({ kind: "error", message });
  expect(updater.download).not.toHaveBeenCalled();
});

test("what lies outside the feed or names no version is refused", async () => {
  const { service, updater, checks, settled } = await trial();
  const found = (version: string, url: string) =>
    checks.push({ kind: "available", update: { version, files: [{ url, sha512: "", size: 1 }] } });
  // Seen from `/stable`, this address leads to `/beta`, which is another feed.
  found("1.1.0", "../beta/a.exe");
  await service.check();
  expect(await settled()).toMatchObject({ message: "Velmora 1.1.0 points outside its feed." });
  // The address is fine here, but the version is a path. It is refused before any file is looked
  // at, as it could name a folder later.
  found("../../1.1.0", "a.exe");
  await service.check();
  expect(await settled()).toMatchObject({ kind: "error" });
  expect(updater.download).not.toHaveBeenCalled();
});

test("a server's updates come with the sign-in, and from the public feed when it has none", async () => {
  const { service, checks, feeds, base, requests, publish } = await trial();
  const notFound = { kind: "failed", failure: { message: "HTTP 404", status: 404 } } as const;
  service.setServer({ url: `${base}/team`, token: "secret" });
  publish("1.1.0", "a.exe");
  await service.check();
  // The file was published under `/stable` only, so the team's server answers 404. What counts
  // here is that the request went there with the token.
  await vi.waitFor(() =>
    expect(requests).toEqual(["/team/updates/stable/a.exe.sig Bearer secret"]),
  );

  service.setServer({ url: `${base}/team`, token: "secret" });
  // A missing signature is an error and does not lead to the public feed; only a failed check
  // does. The wait also lets the fetch end, as a check during a fetch returns at once.
  await vi.waitFor(() => expect(service.status().state.kind).toBe("error"));
  checks.push(notFound);
  // Forgets the feeds set so far, so that only the change to the public one is left to see.
  feeds.length = 0;
  await service.check();
  expect(feeds).toEqual(["/stable"]);
  await vi.waitFor(() => expect(service.status()).toMatchObject({ state: { kind: "idle" } }));
  // The public feed may have nothing for this computer either.
  checks.push(notFound);
  await service.check();
  expect(service.status()).toMatchObject({ state: { kind: "idle" }, checkedAt: 5 });
});

test("a server that can't help says why", async () => {
  const { service, checks, base } = await trial({ publicFeed: null });
  expect(service.status().state.kind).toBe("unsupported");
  service.setServer({ url: base, token: "old" });
  // The failure is handled before `check()` returns, so the state can be read without waiting.
  const messageAfter = async (failure: { status?: number; noChannelFile?: boolean }) => {
    checks.push({ kind: "failed", failure: { message: "Not found\nheaders", ...failure } });
    await service.check();
    return service.status().state;
  };
  expect(await messageAfter({ status: 401 })).toMatchObject({
    message: "The server didn’t accept your sign-in. Sign in again to get updates.",
  });
  expect(await messageAfter({ noChannelFile: true })).toMatchObject({
    message: expect.stringContaining("VELMORA_UPDATES_REPO"),
  });
  // With no public feed to turn to, a 404 is told as an error, by the first line of its message.
  expect(await messageAfter({ status: 404 })).toMatchObject({ message: "Not found" });
});

test("stable drops a beta that waits, and keeps a release", async () => {
  const { service, updater, tell } = await trial({ channel: "beta" });
  // The updater's event alone makes a version wait, so no check is needed before it.
  tell({ kind: "downloaded", version: "2.0.0" });
  await service.setChannel("stable");
  expect(service.status().state).toEqual({ kind: "downloaded", version: "2.0.0" });
  await service.setChannel("beta");
  tell({ kind: "downloaded", version: "2.1.0-beta.1" });
  // The hyphen in 2.1.0-beta.1 marks a pre-release, which stable doesn't take; 2.0.0 above has
  // none and stayed.
  await service.setChannel("stable");
  expect(service.status().state).toEqual({ kind: "idle" });
  expect(updater.installOnQuit).toBe(false);
});

/** A Mac whose archives are copied, not unpacked. */
function trialMac(target: string | null = "/Applications/Velmora.app") {
  const staging = join(trialFolder(), "update-staging");
  const replaceAfterQuit = vi.fn();
  const swap: BundleSwap = {
    target,
    staging,
    remove: (path) => rm(path, { recursive: true, force: true }),
    // The "app" is a plain copy of the archive file. `mkdir` is not recursive here, so it fails if
    // the destination exists already or the folder around it doesn't.
    unpack: async (archive, destination) => {
      await mkdir(destination);
      await cp(archive, join(destination, "Velmora.app"));
      return join(destination, "Velmora.app");
    },
    replaceAfterQuit,
  };
  return { swap, staging, replaceAfterQuit, platform: "darwin", arch: "arm64" } as const;
}

test("on macOS a version is unpacked beside the one that waits, and swapped in once", async () => {
  const { swap, staging, replaceAfterQuit, ...mac } = trialMac();
  const quit = vi.fn();
  const { service, publish, files, states, settled } = await trial({ swap, quit, ...mac });
  publish("1.1.0", "Velmora-arm64.zip");
  await service.check();
  expect(await settled()).toEqual({ kind: "downloaded", version: "1.1.0" });
  expect(await readdir(staging)).toEqual(["1.1.0"]);

  // A damaged newer one leaves it as it is.
  publish("1.2.0", "Velmora-arm64.zip");
  // Changed after signing: the listed digest and its signature still match each other, so the
  // damage shows only once the archive itself is fetched.
  files.set("/stable/Velmora-arm64.zip", "something else");
  await service.check();
  const arriving = { kind: "downloading", version: "1.2.0", percent: 0 };
  // Until the signature is checked the state still reads "downloaded" for 1.1.0, and `settled`
  // would return too early without this wait.
  await vi.waitFor(() => expect(states).toContainEqual(arriving));
  expect(await settled()).toEqual({ kind: "downloaded", version: "1.1.0" });
  await vi.waitFor(async () => expect(await readdir(staging)).toEqual(["1.1.0"]));

  // Only the first call counts. It asks for the app to be opened again, hence the `true` below,
  // and the later calls find the swap arranged.
  service.install();
  service.install();
  service.installOnQuit();
  const bundle = join(staging, "1.1.0", "Velmora.app");
  expect(replaceAfterQuit.mock.calls).toEqual([[bundle, swap.target, true]]);
  expect(quit).toHaveBeenCalledOnce();
});

test("a damaged archive is told, and nothing of it stays", async () => {
  const { swap, staging, replaceAfterQuit: _, ...mac } = trialMac();
  const { service, publish, files, settled } = await trial({ swap, ...mac });
  publish("1.1.0", "Velmora-arm64.zip");
  files.set("/stable/Velmora-arm64.zip", "something else");
  await service.check();
  expect(await settled()).toEqual({
    kind: "error",
    message: "Couldn’t download Velmora 1.1.0: the file is damaged.",
  });
  // Nothing waits to be installed, so even the staging folder is gone, not just the folder of
  // 1.1.0.
  await expect(readdir(staging)).rejects.toThrow("ENOENT");
});

test("a Mac app that can't replace itself saves the disk image", async () => {
  const { swap, staging: _, replaceAfterQuit: __, ...mac } = trialMac(null);
  const downloads = trialFolder();
  const reveal = vi.fn();
  // `arch` stands after `...mac` so that it replaces the "arm64" in there.
  const { service, publish } = await trial({ swap, downloads, reveal, ...mac, arch: "x64" });
  publish("1.1.0", "Velmora.dmg", "image");
  await service.check();
  expect(service.status().state).toEqual({ kind: "available", version: "1.1.0", manual: true });
  // The first call marks the version as being fetched before it first waits, so the second returns
  // at once: one file, shown once.
  await Promise.all([service.download(), service.download()]);
  expect(service.status().state).toEqual({ kind: "saved", version: "1.1.0" });
  expect(await readFile(join(downloads, "Velmora.dmg"), "utf8")).toBe("image");
  expect(await readdir(downloads)).toHaveLength(1);
  expect(reveal).toHaveBeenCalledOnce();
});
