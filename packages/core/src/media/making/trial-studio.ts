/*
 * Sets up what a test needs to call a media tool without a real provider. The registry gets one
 * provider whose adapter plays the scripted job, and beside it come a session, a scripted clock
 * and the context of a call. `textOf` then reads a tool's output: the first part's text, or an
 * empty string if that part is missing or isn't text.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import type { SettingsSchema } from "@velmora/protocol/settings";
import { trialSessions } from "../../backend/chat/trial-sessions.ts";
import { ScriptedClock } from "../../scripted-clock.ts";
import type { ToolCallContext, ToolOutput } from "../../tools/agent-tool.ts";
import { trialMediaRegistry } from "../registry/trial-media-registry.ts";
import { type ScriptedJob, scriptedDialect } from "../scripted-dialect.ts";

interface Studio {
  readonly models: Readonly<Record<string, Partial<ImageCapabilities>>>;
  readonly job: ScriptedJob;
  readonly settings?: Partial<SettingsSchema>;
  readonly baseUrl?: string;
}

/** For tests: a session with a provider "p" whose models make what a script says. */
export async function trialStudio({
  models,
  job,
  settings = {},
  baseUrl = "https://studio.example",
}: Studio) {
  const type = "openai-images";
  const provider = { id: "p", type, name: "Studio", baseUrl };
  const { registry } = await trialMediaRegistry({ imageProviders: [provider] }, () => ({
    createAdapter: scriptedDialect(models, job),
  }));
  await registry.syncWithSettings();
  const { services, session, userId } = await trialSessions();
  // Each top-level key is set as a global section of the session's services, after the registry
  // was synced.
  for (const [section, value] of Object.entries(settings)) {
    await services.settings.set("global", [section], value);
  }
  const { id: sessionId } = await session();
  // Returned with the context, so that a test can abort the call midway.
  const stop = new AbortController();
  const context: ToolCallContext = {
    ...{ sessionId, messageId: "answer", callId: "call", emit: () => {} },
    signal: stop.signal,
  };
  return { services, registry, clock: new ScriptedClock(), session, userId, context, stop };
}

/** What the model reads. */
export const textOf = ({ content: [first] }: ToolOutput) =>
  first?.type === "text" ? first.text : "";
