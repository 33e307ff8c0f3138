/*
 * Sets up the sharer's side for tests: a relay server, a `ShareHost` with its storage in memory,
 * and a model whose answers the test can script. `trialSharer` returns the parts, of which `run`
 * starts a host and `redeem` turns a share code into the recipient's record. `stranger` takes such
 * a record and talks to the host directly, to send what a `SharedLink` would not. Whatever these
 * helpers open is closed again when the test finishes.
 */
import type { ProviderType } from "@velmora/protocol/models";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import { onTestFinished, vi } from "vitest";
import { madeModel } from "../../agent/chat/made-model.ts";
import type { ChatRequest, StreamEvent } from "../../providers/model-adapter.ts";
import { pskFromSecret } from "../../relay/invite-secret.ts";
import { generateStaticKey, parseStaticKey } from "../../relay/noise/static-key.ts";
import { createRoom, deleteRoom } from "../../relay/relay-rooms.ts";
import { HeldClock } from "../../scripted-clock.ts";
import { LentBlobs } from "./lent-blobs.ts";
import type { NewShare } from "./new-share.ts";
import type { ReceivedShare } from "./received-share.ts";
import { redeemShareCode } from "./redeem-share-code.ts";
import { ShareHost, type ShareHostDeps } from "./share-host.ts";
import type { ToRecipient } from "./share-messages.ts";
import type { ShareRecord } from "./share-record.ts";
import { joinShare, openShareRoom } from "./share-relay.ts";

const self = { name: "Velmora", version: "1" };

/** For tests: somebody who lends a provider whose model says what the test lets it say. */
export async function trialSharer(models = ["large", "free", "hidden"]) {
  const relay = await RelayServer.start();
  onTestFinished(() => relay.close());
  const clock = new HeldClock();
  const blobs = new LentBlobs();
  const key = generateStaticKey();
  // The host looks up this same object each time, so a test that changes `enabled` here changes
  // what the running host sees.
  const provider = {
    ...{ id: "work", name: "Work", type: "openai" as ProviderType },
    ...{ baseUrl: "https://models.example/v1", enabled: true },
  };
  // A test can replace a single reply with `mockImplementationOnce`; after it this greeting
  // answers again.
  const answer = vi.fn<(request: ChatRequest) => AsyncIterable<StreamEvent>>(async function* () {
    yield { type: "text", delta: "Hello" };
    yield { type: "usage", usage: { input: 30, output: 10 } };
    yield { type: "finish", reason: "end" };
  });
  const offered = models.map((modelId) =>
    madeModel(answer, { modelId, type: "openai", hidden: modelId === "hidden" }),
  );
  // Lives outside the hosts, so a second `run` acts like a restart of the sharer with the shares
  // that were saved.
  let stored: readonly ShareRecord[] = [];
  const log: string[] = [];
  const deps: ShareHostDeps = {
    // A copy, so that a host can change the stored shares only by saving them.
    load: async () => structuredClone([...stored]),
    save: async (shares) => {
      stored = shares;
    },
    relayUrl: () => relay.url,
    createRoom,
    deleteRoom,
    openRoom: openShareRoom,
    // The same key for each host that `run` starts, so a recipient who expects the sharer's
    // `hostKey` finds it again after a restart.
    staticKey: async () => key,
    provider: (id) => (id === provider.id ? provider : undefined),
    models: async () => offered.map(({ info }) => info),
    adapter: async () => madeModel(answer, { type: "openai" }).adapter,
    // "free" has no known price. A share without a spend limit therefore offers "large" and
    // "free", and one with a limit offers only "large".
    price: ({ modelId }) => (modelId === "free" ? null : { input: 1_000, output: 1_000 }),
    planUsedPercent: async () => null,
    lendBlobs: (lent) => blobs.lend(lent),
    sharerName: () => "Ada",
    clock,
    log: (message) => log.push(message),
  };
  const run = async (more: Partial<ShareHostDeps> = {}) => {
    const host = new ShareHost({ ...deps, ...more });
    onTestFinished(() => host.close());
    await host.start();
    return host;
  };
  const redeem = (code: string) =>
    redeemShareCode(code, { relayUrl: relay.url, join: joinShare, ...self, timeoutMs: 2_000 });
  return { relay, clock, blobs, provider, answer, log, run, redeem, stored: () => stored };
}

/** For tests: a recipient with a program of their own, which may send anything. */
export async function stranger(record: ReceivedShare) {
  const { relayUrl, roomId, memberSecret } = record;
  const staticKey = parseStaticKey(record.staticKey);
  const psk = pskFromSecret(memberSecret);
  // Joins with the record's own secret and key but without `SharedLink`, so the test alone decides
  // what is sent.
  const channel = await joinShare({ relayUrl, roomId, psk, staticKey, ...self, timeoutMs: 2_000 });
  onTestFinished(() => channel.close());
  const told: ToRecipient[] = [];
  let closed: string | null = null;
  // Cast and not parsed, so that the test sees the messages just as they arrived.
  channel.onMessage((message) => told.push(message as ToRecipient));
  channel.onClose((reason) => {
    closed = reason;
  });
  let last = 0;
  return {
    told,
    // A function, because the reason is set only after this object was returned.
    closed: () => closed,
    send: (message: unknown) => channel.send(message),
    /** The end of the reply. */
    ask: async (request: unknown, blobs: unknown = {}) => {
      const id = String(++last);
      await channel.send({ t: "chat", id, request, blobs });
      return vi.waitFor(
        () => {
          const events = told.flatMap((one) =>
            one.t === "event" && one.id === id ? [one.event as StreamEvent] : [],
          );
          const end = events.find((event) => event.type === "finish");
          // Throwing makes `waitFor` look again, every 2 ms and for at most 3 seconds.
          if (!end) throw new Error(`No end of ${id} came.`);
          return end;
        },
        { timeout: 3_000, interval: 2 },
      );
    },
  };
}

/**
 * The widest share: null stands for all the models and for no limit.
 */
export const wanted: NewShare = {
  ...{ providerId: "work", label: " ", models: null, durationMs: null },
  ...{ maxTokens: null, maxCostUsd: null },
};
