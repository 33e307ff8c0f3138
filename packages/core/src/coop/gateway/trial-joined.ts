/*
 * Sets the scene for tests of joined sessions: a relay, and backends that each have a scripted
 * model server as their provider "local". `trialShared` builds on the other two helpers: Ada's
 * backend has a finished conversation and a link to it, and Bob's has yet to join. Joining takes
 * two sides, as `knock` leaves Bob waiting and `admit` lets him in from Ada's; `join` does both in
 * that order.
 */
import type { ModelsChoice } from "@velmora/protocol/coop";
import type { Part } from "@velmora/protocol/messages";
import { quietSideRequests, type Rule } from "@velmora/testkit/model-server/script";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import { onTestFinished, vi } from "vitest";
import type { BackendPlatform } from "../../backend/backend-platform.ts";
import { trialBackend } from "../../backend/handlers/trial-backend.ts";
import { trialServer } from "../../providers/trial-server.ts";

/**
 * Takes checks that throw as well as ones that reject, and gives up after 8 seconds.
 */
export const until = <Result>(check: () => Result) =>
  vi.waitFor(check, { timeout: 8000, interval: 10 });

export const words = (text: string): Part[] => [{ type: "text", text }];

/**
 * Parts that aren't text are dropped, and several texts of one message become separate entries.
 */
export const textsOf = (messages: readonly { readonly parts: readonly Part[] }[]): string[] =>
  messages.flatMap(({ parts }) => parts.flatMap((part) => (part.type === "text" ? part.text : [])));

/** For tests: a backend that meets others at this relay, with a scripted model of its own. */
export async function trialComputer(
  relay: RelayServer,
  rules: readonly Rule[],
  platform: Partial<BackendPlatform> = {},
) {
  const server = await trialServer({ rules: [...quietSideRequests, ...rules] });
  const env = { VELMORA_COOP_RELAY: relay.url };
  // `platform` comes last, so an `env` in it replaces this one whole, the relay's address
  // included.
  const backend = await trialBackend({ env, ...platform });
  const { settings, providers } = backend.services;
  const baseUrl = server.url("openai-compatible");
  const about = { id: "local", type: "openai-compatible", name: "Our server" };
  // Room for four requests at once, so that a test can meet a session's own lower limit before the
  // provider's.
  const provider = { ...about, baseUrl, parallelRequests: 4 };
  await settings.set("global", ["providers"], [provider]);
  // The provider was written straight into the settings; this makes the running backend take it up
  // before a test uses it.
  await providers.syncWithSettings();
  return { ...backend, server };
}

export async function trialMeetingPlace(): Promise<RelayServer> {
  const relay = await RelayServer.start();
  onTestFinished(() => relay.close());
  return relay;
}

/** For tests: Ada shares a conversation from her computer, and Bob, on his, has the link. */
export async function trialShared({
  hosts = [{ reply: [{ text: "From Ada’s model." }] }],
  guests = [{ reply: [{ text: "From Bob’s model." }] }],
  platform = {},
}: {
  readonly hosts?: readonly Rule[];
  readonly guests?: readonly Rule[];
  /** Of Bob's backend. */
  readonly platform?: Partial<BackendPlatform>;
} = {}) {
  const relay = await trialMeetingPlace();
  const host = await trialComputer(relay, hosts);
  const guest = await trialComputer(relay, guests, platform);
  const ada = await host.person("Ada");
  // Signed up by hand instead of through `person`, because tests also need the token, for instance
  // to open another window for Bob.
  const token = await guest.signUp("Bob");
  const bob = guest.window(token);
  const session = await ada.call("sessions.create", { mode: "chat", model: "local/scripted" });
  const hosted = session.id;
  const sent = await ada.call("chat.send", { sessionId: hosted, parts: words("Hello, model.") });
  // The first answer is complete before the link is made, so Bob always joins a conversation with
  // one whole exchange.
  await host.services.chat.settle(hosted);
  const { url: invite } = await ada.call("coop.invite", { sessionId: hosted });

  // Answers while Bob may still be waiting at the door; the id alone doesn't mean that he is in.
  const knock = async (models: ModelsChoice = "host") => {
    const joined = await bob.call("coop.join", { invite, models });
    return joined.sessionId;
  };
  const admit = async (allow = true) => {
    // The knock may reach Ada's side later than Bob's call returns, so her state is read again
    // until it shows one.
    const state = await until(async () => {
      const now = await ada.call("coop.state", { sessionId: hosted });
      if (!now?.knocking[0]) throw new Error("Nobody knocks.");
      return now;
    });
    const knockId = state.knocking[0]?.id ?? "";
    await ada.call("coop.admit", { sessionId: hosted, knockId, allow });
  };
  return {
    /** Bob's sign-in. */
    token,
    ...{ relay, host, guest, ada, bob, hosted, invite, firstMessage: sent.userMessageId },
    knock,
    admit,
    /** Bob joins and is let in; answers his mirror's id. */
    join: async (models: ModelsChoice = "host") => {
      const changes = bob.hear("sessions.changed");
      const id = await knock(models);
      await admit();
      // Ada's consent takes a moment to reach Bob. His state has no participants until then, which
      // is why the list is what is watched.
      await until(async () => {
        const state = await bob.call("coop.state", { sessionId: id });
        if (!state?.participants.length) throw new Error("Bob isn’t in yet.");
      });
      changes.length = 0;
      return id;
    },
  };
}
