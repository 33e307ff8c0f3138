/*
 * Sets the guest's gateway against scripted hosts, whose answers and event numbers each test
 * chooses, which a real host wouldn't allow. The tests follow events to the windows that show a
 * session, files to the blob store, and memberships through a failed start and a deleted account.
 * Flags set inside the hosts' handlers record what the guest asked of them. One test shuts down a
 * computer's own gateway and builds another over the same services, to control its clock, its log
 * and its access to secrets.
 */
import { createHash } from "node:crypto";
import type { SessionSummary } from "@velmora/protocol/domain";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { expect, test } from "vitest";
import { gatewayDependencies } from "../../backend/areas/gateway-dependencies.ts";
import { ScriptedClock } from "../../scripted-clock.ts";
import { newId } from "../../store/new-id.ts";
import { CoopGateway } from "./coop-gateway.ts";
import { scriptedHost, snapshotOf } from "./scripted-host.ts";
import { trialComputer, trialMeetingPlace, until } from "./trial-joined.ts";

/**
 * The host's own record. Its id is not the one under which the guest lists the session, but title
 * and mode are expected to show up there.
 */
const summary: SessionSummary = {
  ...{ id: "theirs", mode: "code", title: "Renamed", status: "idle", research: false },
  ...{ workspaceId: null, permissionMode: null, projectId: null, model: null, effort: null },
  ...{ connectorsOff: [], pinnedAt: null, createdAt: 1, updatedAt: 1 },
};

test("a host sends what any window here shows, sub-agents too, and all is read again when something is missing", async () => {
  const relay = await trialMeetingPlace();
  const guest = await trialComputer(relay, []);
  const token = await guest.signUp("Bob");
  // Two windows of one person share one mirror, so the host may be told to stop only when neither
  // shows the session.
  const [one, two] = [guest.window(token), guest.window(token)];
  const child = newId();
  const track = { id: child, title: "Aside", participantId: "peer:x", branch: "b", createdAt: 1 };
  // Only `coop.unsubscribe` changes this, and nothing sets it back, so a single early unsubscribe
  // would be noticed.
  let isFollowed = true;
  const host = await scriptedHost(relay.url, {
    "coop.subscribe": () => snapshotOf(summary),
    "coop.unsubscribe": () => {
      isFollowed = false;
      return { ok: true };
    },
    "coop.tracks": () => [{ ...track, status: "working" }],
    "coop.subscribeChild": () => snapshotOf({ ...summary, id: child }),
  });
  const { sessionId: id } = await one.call("coop.join", { invite: host.invite });
  await one.call("sessions.subscribe", { id });
  await two.call("sessions.subscribe", { id });
  expect(await one.call("sessions.list", {})).toMatchObject([{ title: "Renamed", mode: "code" }]);
  await one.call("sessions.unsubscribe", { id });
  // Another awaited call gives an unsubscribe that was sent too early time to arrive before the
  // flag is read.
  await one.call("coop.state", { sessionId: id });
  expect(isFollowed).toBe(true);

  // A sub-agent can be opened only once the host has named it. The answer to `coop.tracks` does
  // that, and the same call then succeeds.
  await expect(one.call("sessions.subscribe", { id: child })).rejects.toThrow();
  await one.call("coop.tracks", { sessionId: id });
  await one.call("sessions.subscribe", { id: child });
  // From here window one shows only the sub-agent and window two only the session, so each list
  // should hold the events of one of them.
  const [heard, others] = [one.hear("session.event"), two.hear("session.event")];
  const { emit } = host.guest();
  const event = { type: "branch" } as const;
  // Nobody was told of this id, so its event must reach no window; it would make the first list
  // longer than five.
  emit("child.event", { sessionId: newId(), seq: 1, event });
  // Number 3 is left out. Event 4 is still passed on, followed by a resync, and 5 continues from
  // there without another: four events and one resync make five entries.
  for (const seq of [1, 2, 4, 5]) emit("child.event", { sessionId: child, seq, event });
  for (const seq of [1, 3, 4]) emit("session.event", { seq, event });
  // The session's events were sent last, so once they are here the sub-agent's have arrived too.
  await until(() => expect(others).toHaveLength(4));
  expect(heard.map((told) => told.event.type)).toEqual([
    ...["branch", "branch", "branch", "resync", "branch"],
  ]);
  expect(others.map((told) => told.event.type)).toEqual(["branch", "branch", "resync", "branch"]);
  // The older resync must not be taken for the one that follows the reconnection.
  heard.length = 0;
  relay.drop("guests");
  await until(() =>
    expect(heard.at(-1)).toMatchObject({ sessionId: child, event: { type: "resync" } }),
  );
  expect(others.at(-1)).toMatchObject({ sessionId: id, event: { type: "resync" } });

  // Closing a window counts as no longer showing its sessions. Window one has only the sub-agent
  // open, so the host is now told to stop sending the session.
  two.close();
  await until(() => expect(isFollowed).toBe(false));
});

test("a file comes from the host that has it, and is what was asked for", async () => {
  const relay = await trialMeetingPlace();
  const { person, services } = await trialComputer(relay, []);
  const bob = await person("Bob");
  // Both hosts answer any request for a file, the first with bytes that don't match the hash. An
  // answer has to be checked against the hash before it counts.
  for (const said of ["wrong", "right"]) {
    const dataBase64 = Buffer.from(said).toString("base64");
    const { invite } = await scriptedHost(relay.url, {
      "blob.get": () => ({ mime: "text/plain", dataBase64 }),
    });
    await bob.call("coop.join", { invite });
  }
  const sha256 = createHash("sha256").update("right").digest("hex");
  expect(await services.coopGateway.fetchBlob(null, sha256)).toBe(true);
  expect(await services.blobs.readText(sha256)).toBe("right");
  // A single row shows that the wrong bytes weren't stored either, under their own hash or the
  // requested one.
  expect(services.database.all("SELECT sha256 FROM blobs")).toEqual([{ sha256 }]);
});

test("at the start a host that can’t be reached is tried again, unless the key to its room is gone", async () => {
  const relay = await trialMeetingPlace();
  const { person, services } = await trialComputer(relay, []);
  const bob = await person("Bob");
  const userId = services.accounts.list()[0]?.id ?? "";
  const joined: string[] = [];
  for (const { invite } of [await scriptedHost(relay.url), await scriptedHost(relay.url)]) {
    joined.push((await bob.call("coop.join", { invite })).sessionId);
  }
  // Stops the computer's own gateway, so that only the one built below acts on these memberships.
  services.coopGateway.shutdown();
  const [first = "", second = ""] = joined;
  // Removes the key of the first room only; the second session keeps everything it needs to come
  // back.
  services.secrets.delete(`coop-psk-${first.split("_").slice(1, -1).join("_")}`);
  await relay.goDown();

  const clock = new ScriptedClock();
  const logged: string[] = [];
  const log = (message: string) => logged.push(message);
  const dependencies = gatewayDependencies(services);
  // A locked keyring throws, which differs from a key that is gone: the first must lead to another
  // attempt, the second ends the session.
  let isLocked = true;
  const get = async (id: string) => {
    if (isLocked) throw appError("secret_store", "The keyring is locked.");
    return dependencies.secrets.get(id);
  };
  const secrets = { ...dependencies.secrets, get };
  const gateway = new CoopGateway({ ...dependencies, secrets, clock, log });
  gateway.resume();
  // Two waits mean that both sessions are due for another try. None may have ended by then, since
  // no key could be read at all.
  await until(() => expect(clock.waits.length).toBeGreaterThan(1));
  expect(gateway.list(userId).filter(({ coop }) => coop?.ended)).toEqual([]);
  isLocked = false;
  await relay.comeBack();
  await until(() => expect(gateway.connectedFor(userId)).toBe(true));
  // One line for each session, in the order of joining: neither the further attempts nor the
  // missing key add another.
  expect(logged).toEqual([first, second].map((id) => `couldn't join ${id} again`));
  const ended = gateway.list(userId).filter(({ coop }) => coop?.ended);
  // Once the keyring opens, the first session's key turns out to be missing, so it ends, while the
  // second connects.
  expect(ended.map(({ id }) => id)).toEqual([first]);
  gateway.shutdown();
});

test("whoever loses their account leaves the sessions that they joined", async () => {
  const relay = await trialMeetingPlace();
  const { person, services, errors } = await trialComputer(relay, [], { surface: "web" });
  const [root, bob] = [await person("Root"), await person("Bob")];
  let hasLeft = false;
  const host = await scriptedHost(relay.url, {
    "coop.leave": () => {
      hasLeft = true;
      return { ok: true };
    },
  });
  await bob.call("coop.join", { invite: host.invite });
  const { id } = await bob.call("account.get", {});
  await root.call("users.delete", { id });
  // Read without waiting: deleting the account must finish only after the host was told, while the
  // link was still open.
  expect(hasLeft).toBe(true);
  expect(services.coopGateway.connectedFor(id)).toBe(false);
  // Leaving also deletes the room's secret, so no key of a joined session outlives the account.
  expect(services.database.all("SELECT id FROM secrets WHERE id LIKE 'coop-%'")).toEqual([]);
  expect(errors).toEqual([]);
});
