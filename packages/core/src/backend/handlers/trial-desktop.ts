import { mkdirSync, realpathSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { setTimeout as sleep } from "node:timers/promises";
import type { InteractionAnswer } from "@velmora/protocol/interactions";
import type { Part } from "@velmora/protocol/messages";
import type { ModelServerOptions } from "@velmora/testkit/model-server/model-server";
import type { Rule } from "@velmora/testkit/model-server/script";
import { expect } from "vitest";
import { buildRunner } from "../../../../runner/scripts/build.ts";
import { trialServer } from "../../providers/trial-server.ts";
import { trialFolder } from "../../trial-folder.ts";
import { trialBackend } from "./trial-backend.ts";

/** For tests: a desktop app's backend with a model that follows these rules, and a folder to work in. */
export async function trialDesktop(
  rules: readonly Rule[],
  options: Omit<ModelServerOptions, "rules"> = {},
) {
  const all = [...rules, { reply: [{ text: "Done." }] }];
  const server = await trialServer({ ...options, rules: all });
  const machine = realpathSync(trialFolder());
  const runnerDir = join(machine, "builds");
  await buildRunner(runnerDir);
  const folder = join(machine, "shop");
  mkdirSync(folder);
  writeFileSync(join(folder, "notes.md"), "Buy milk\n");

  const env = { ...process.env, HOME: machine };
  const { services, person } = await trialBackend({ runnerDir, env });
  const type = "openai-compatible";
  const baseUrl = server.url(type);
  const provider = { id: "local", type, name: "Ours", baseUrl, parallelRequests: 4 };
  await services.settings.set("global", ["providers"], [provider]);
  await services.providers.syncWithSettings();
  const ada = await person("ada");
  const { id: workspaceId } = await ada.call("workspaces.addLocal", { path: folder });
  const model = "local/scripted";

  /** Sends the message and gives the answers, until nothing goes on any more. */
  async function ask(id: string, text: string, answers: readonly InteractionAnswer[] = []) {
    const left = [...answers];
    await ada.call("chat.send", { sessionId: id, parts: [{ type: "text", text }] });
    while (services.chat.activity().turns + services.chat.activity().background > 0) {
      const { pending } = await ada.call("sessions.subscribe", { id });
      const [answer] = left;
      if (pending && answer) {
        const interaction = { sessionId: id, interactionId: pending.id, answer };
        await ada.call("chat.respond", interaction);
        left.shift();
      }
      await sleep(10);
    }
    expect(left).toEqual([]);
    return (await ada.call("sessions.subscribe", { id })).messages.flatMap(({ parts }) =>
      parts.flatMap(textsOf),
    );
  }
  return { server, services, ada, ask, folder, workspaceId, model };
}

function textsOf(part: Part): string[] {
  if (part.type === "text" || part.type === "context") return [part.text];
  if (part.type !== "tool_result") return [];
  return part.content.flatMap((item) => (item.type === "text" ? item.text : []));
}
