import { quietSideRequests, type Rule } from "@velmora/testkit/model-server/script";
import { RelayServer } from "@velmora/testkit/relay-server/relay-server";
import { expect, onTestFinished, vi } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialFolder } from "../../trial-folder.ts";
import { trialComputer } from "./trial-computer.ts";

/** For tests: Ada has a hosted provider to lend, and Bob a computer elsewhere. Both may restart. */
export async function trialSharing(rules: readonly Rule[]) {
  const relay = await RelayServer.start();
  onTestFinished(() => relay.close());
  const models = await trialServer({ rules: [...quietSideRequests, ...rules] });
  const runnerDir = trialFolder();
  await buildRunner(runnerDir);

  const ada = await trialComputer("Ada", relay.url, { runnerDir, fetch: models.fetch });
  const bob = await trialComputer("Bob", relay.url, { runnerDir });
  const anthropic = { id: "work", type: "anthropic", name: "Work" } as const;
  const baseUrl = "https://api.anthropic.com";
  await ada.call("providers.save", { ...anthropic, baseUrl, apiKey: "sk-ant-0123456789" });

  /** Bob asks in a conversation, and gets its last message once it is whole. */
  const ask = async (sessionId: string, text: string) => {
    await bob.call("chat.send", { sessionId, parts: [{ type: "text", text }] });
    await until(() => expect(bob.services.chat.isRunning(sessionId)).toBe(false));
    const { messages } = await bob.call("sessions.subscribe", { id: sessionId });
    return messages.at(-1);
  };
  return { relay, models, ada, bob, ask };
}

export const noTerms = {
  ...{ providerId: "work", label: "Bob", models: null },
  ...{ durationMs: null, maxTokens: null, maxCostUsd: null },
};

export const until = <Result>(check: () => Result) =>
  vi.waitFor(check, { timeout: 8_000, interval: 5 });
