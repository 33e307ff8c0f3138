/*
 * Sets a scripted host against a real guest backend and checks that the guest's side decides for
 * itself what the host may have. Calls through `peer` are the host asking things of the guest's
 * computer; calls through `bob` are the person acting in their own window. The host's states,
 * questions, ids and hashes are misleading on purpose, and each test pairs them with what the
 * guest really chose, allowed or owns.
 */
import { lentToolName, peerModelRef } from "@velmora/protocol/coop";
import type { SessionSnapshot, SessionSummary } from "@velmora/protocol/domain";
import { expect, onTestFinished, test, vi } from "vitest";
import { programConnector } from "../../connectors/trial-connectors.ts";
import { madeMessage } from "../../sessions/made-message.ts";
import { newId } from "../../store/new-id.ts";
import { scriptedHost, snapshotOf, stateFor } from "./scripted-host.ts";
import { trialComputer, trialMeetingPlace, until, words } from "./trial-joined.ts";

/**
 * Matches the message alone, whatever else the error carries.
 */
const refusal = (message: string) => ({ message });
const request = (model: string) => ({
  ...{ model, system: [], messages: [madeMessage("user", "Hi")], maxOutputTokens: 100 },
});

test("a host gets none of the guest’s models that they didn’t choose, and no more than they can take", async () => {
  const relay = await trialMeetingPlace();
  // After its first word the model falls silent, so a stream stays open until somebody ends it.
  // The limit below can only be seen with streams that last.
  const guest = await trialComputer(relay, [{ reply: [{ text: "Well" }, { fault: "silence" }] }]);
  const bob = await guest.person("Bob");
  // From the start this host claims that Bob answers with a model of his own, though he hasn't
  // chosen one. `host` may be named inside its own handlers because they run only once a guest has
  // come.
  const host = await scriptedHost(relay.url, {
    "coop.state": () => {
      const { participantId, keyId } = host.guest();
      return stateFor(participantId, host.sessionId, peerModelRef(keyId, "local/scripted"));
    },
    "coop.models": () => stateFor(host.guest().participantId, host.sessionId),
  });
  const { sessionId } = await bob.call("coop.join", { invite: host.invite });
  const { peer } = host.guest();
  const describe = () => peer.call("model.describe", { ref: "local/scripted" });
  // The claim in the host's state isn't enough: without Bob's choice even a description is
  // refused.
  await expect(describe()).rejects.toMatchObject(refusal("That isn’t a model they answer with."));

  // The host answers this call with a state that names no model of Bob's, and yet his choice
  // counts from here on.
  await bob.call("coop.models", { sessionId, models: "own", model: "local/scripted" });
  expect(await describe()).toMatchObject({ ref: "local/scripted" });
  const heard: unknown[] = [];
  peer.on("model.event", ({ streamId }) => heard.push(streamId));
  // Not awaited, since these calls stay open as long as their streams do.
  const streams = ["a", "b", "c"].map((streamId) =>
    peer.call("model.stream", { streamId, request: request("local/scripted") }),
  );
  // The provider of `trialComputer` takes four requests at once, so a refusal of the fourth comes
  // from the limit of the session, which is three.
  await expect(
    peer.call("model.stream", { streamId: "d", request: request("local/scripted") }),
  ).rejects.toMatchObject(refusal("Their model is busy with other requests of this session."));
  // An event from each proves that all three are running before one is cancelled.
  await until(() => expect(new Set(heard)).toEqual(new Set(["a", "b", "c"])));
  await peer.call("model.cancel", { streamId: "a" });
  // A cancelled stream ends as an ordinary answer, not as an error.
  expect(await streams[0]).toEqual({ ok: true });
  // Collected before Bob leaves, so that no stream can reject unheard. Leaving has to end "b" and
  // "c", or this would stay pending.
  const ended = Promise.allSettled(streams);
  await bob.call("coop.leave", { sessionId });
  expect((await ended).map(({ status }) => status)).toEqual([
    "fulfilled",
    "fulfilled",
    "fulfilled",
  ]);
});

test("a host that never answers keeps nobody waiting", async () => {
  const relay = await trialMeetingPlace();
  const guest = await trialComputer(relay, []);
  const bob = await guest.person("Bob");
  const silence = () => new Promise<never>(() => {});
  const mute = await scriptedHost(relay.url, { "coop.hello": silence });
  const cancel = new AbortController();
  const joining = bob.call("coop.join", { invite: mute.invite }, { signal: cancel.signal });
  // `guest` throws until somebody is there, so the join is cancelled only once its channel is open
  // and something is left to close.
  await until(() => mute.guest());
  cancel.abort();
  await expect(joining).rejects.toThrow();
  // One guest has come by now, so this can't be true merely because nobody was there.
  await until(() => expect(mute.isLeft()).toBe(true));
  expect(await bob.call("sessions.list", {})).toEqual([]);

  const host = await scriptedHost(relay.url, { "chat.stop": silence });
  const { sessionId } = await bob.call("coop.join", { invite: host.invite });
  const { timeout } = AbortSignal;
  // Set after the join, which keeps its usual time limits; from here on none is longer than 100
  // ms.
  vi.spyOn(AbortSignal, "timeout").mockImplementation((ms) => timeout(Math.min(ms, 100)));
  onTestFinished(() => void vi.restoreAllMocks());
  await expect(bob.call("chat.stop", { sessionId })).rejects.toThrow("didn’t answer in time");
});

test("a host can’t make another connector call than the guest saw and allowed", async () => {
  const relay = await trialMeetingPlace();
  const guest = await trialComputer(relay, []);
  await guest.services.settings.set("global", ["mcpServers"], { tools: programConnector() });
  const bob = await guest.person("Bob");
  const host = await scriptedHost(relay.url);
  const { sessionId } = await bob.call("coop.join", { invite: host.invite });
  const { peer, emit, participantId, keyId } = host.guest();
  const name = "mcp__tools__say";
  const use = (text: string) => peer.call("mcp.call", { name, input: { text } });
  // Emits a permission question with Bob as the approver, as a host does when its model wants to
  // use his connector. What it asks for and what `use` then calls are separate, so a test can let
  // them differ.
  const ask = (id: string, text: string) => {
    const payload = {
      callId: "c",
      toolName: lentToolName(keyId, name),
      input: { text },
      reason: "",
      suggestedRule: "",
    };
    const pending = { kind: "permission" as const, id, payload, approver: participantId };
    emit("session.event", { seq: 1, event: { type: "pending", pending } });
  };
  // Bob's window turning to "waiting" is the sign that the question has arrived and can be
  // answered.
  const changes = bob.hear("sessions.changed");
  const allow = (interactionId: string) =>
    bob.call("chat.respond", { sessionId, interactionId, answer: { behavior: "allow" } });

  expect(await peer.call("mcp.list", {})).toEqual([]);
  await expect(use("Hi.")).rejects.toMatchObject(refusal("They don’t lend their connectors."));
  await bob.call("coop.lend", { sessionId, lend: true });
  await until(async () =>
    expect((await peer.call("mcp.list", {})).map((tool) => tool.name)).toContain(name),
  );
  // Lending shows the tools, but each call still needs a permission.
  await expect(use("Hi.")).rejects.toMatchObject(refusal("They haven’t allowed this call."));

  ask("one", "Hi.");
  await until(() => expect(changes.at(-1)?.status).toBe("waiting"));
  await allow("one");
  // The input has to be the one Bob saw. A refused attempt doesn't use the permission up, as the
  // next line still succeeds with "Hi."
  await expect(use("Bye.")).rejects.toThrow("haven’t allowed");
  expect(await use("Hi.")).toEqual({ content: words("Hi.") });
  // One permission is good for one call, even with the same input.
  await expect(use("Hi.")).rejects.toThrow("haven’t allowed");

  // Two questions under one id: Bob's answer names only the id, so it can't tell which of the two
  // he meant.
  ask("two", "Harmless.");
  ask("two", "Harmful.");
  // A round trip to the guest, to give both questions time to arrive before Bob answers.
  await peer.call("mcp.list", {});
  await allow("two");
  // Neither input counts as allowed, not even the harmless one.
  await expect(use("Harmful.")).rejects.toThrow("haven’t allowed");
  await expect(use("Harmless.")).rejects.toThrow("haven’t allowed");
});

test("a host reaches nothing of a server by what it names or sends", async () => {
  const relay = await trialMeetingPlace();
  // One backend with several accounts, so Eve's things lie in the same store that serves Bob.
  const guest = await trialComputer(relay, [], { surface: "web" });
  const { blobs, sessions } = guest.services;
  const [bob, eve] = [await guest.person("Bob"), await guest.person("Eve")];
  const eves = await eve.call("sessions.create", { mode: "chat" });
  const secret = await blobs.put(Buffer.from("Eve’s"), "image/png");
  const image = (blob: string) => ({ type: "image", mime: "image/png", blob }) as const;
  const child = newId();
  // The host names a blob that is already in this store, and as sub-agents a session of Eve's, an
  // id that is new here, and the plain word "local".
  const messages = [
    madeMessage("user", ["Look", image(secret.sha256)]),
    madeMessage(
      "assistant",
      [
        ...[eves.id, child, "local"].map((childSessionId, index) => ({
          ...({ type: "tool_call", id: `${index}`, name: "Agent", input: {} } as const),
          childSessionId,
        })),
      ],
      { id: "second", parentId: "message" },
    ),
  ];
  // `summary` is declared below, which works because this runs only when the guest subscribes.
  const snapshot = (): SessionSnapshot => snapshotOf(summary, messages);
  const summary: SessionSummary = { ...eves, id: "theirs" };
  const host = await scriptedHost(relay.url, {
    "coop.subscribe": snapshot,
    "coop.subscribeChild": snapshot,
    "blob.get": () => ({ mime: "image/png", dataBase64: Buffer.from("fake").toString("base64") }),
  });
  const { sessionId } = await bob.call("coop.join", { invite: host.invite });
  // Reading the transcript is what makes the sub-agents named in it known to Bob's side.
  await bob.call("sessions.subscribe", { id: sessionId });

  // Naming Eve's session as a sub-agent's doesn't open it to Bob; he is told the same as for one
  // that doesn't exist.
  await expect(bob.call("sessions.subscribe", { id: eves.id })).rejects.toThrow("no longer exists");
  // An id that belongs to nobody here is accepted, and what Bob reads under it comes from the
  // host.
  expect(await bob.call("sessions.subscribe", { id: child })).toMatchObject({ session: summary });
  await expect(bob.call("chat.send", { sessionId: child, parts: words("Hi") })).rejects.toThrow(
    "A sub-agent’s transcript in a session you joined is only for reading.",
  );
  expect(guest.services.coopGateway.owns(bobsId(guest), "local")).toBe(false);
  await expect(eve.call("sessions.subscribe", { id: sessionId })).rejects.toThrow();

  await bob.call("coop.leave", { sessionId });
  // What stays in Bob's list after he left is a copy of his own, no longer the joined session.
  const [copy] = await bob.call("sessions.list", {});
  const kept = await sessions.branch(copy?.id ?? "");
  // The text is kept without the image, for whose hash the host had served other bytes.
  expect(kept.messages[0]?.parts).toEqual(words("Look"));
  // Knowing the hash gave Bob no right to read the blob itself.
  expect(await guest.services.blobAccess.canRead(bobsId(guest), secret.sha256)).toBe(false);
});

const bobsId = ({ services }: Awaited<ReturnType<typeof trialComputer>>): string =>
  services.accounts.list().find(({ name }) => name === "Bob")?.id ?? "";
