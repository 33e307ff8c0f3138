/*
 * Builds the table of outside services that can be played, keyed by the name a caller picks one
 * with. One options object goes to nearly all the factories, so the model services draw on the
 * same list of models; only the OpenAI sign-in takes nothing. Each entry is a `Service`: its
 * routes, its key check and its form of error.
 */
import { anthropic } from "./anthropic.ts";
import { chatgpt } from "./chatgpt.ts";
import { claudeCode } from "./claude-code.ts";
import { copilot } from "./copilot.ts";
import { decisionService } from "./decision-service.ts";
import { github, type ScriptedRepository } from "./github.ts";
import { llamaServer } from "./llama-server.ts";
import { lmStudio } from "./lm-studio.ts";
import { mistral } from "./mistral.ts";
import { npmRegistry, type ScriptedPackage } from "./npm-registry.ts";
import { ollama } from "./ollama.ts";
import { openai } from "./openai.ts";
import { openaiCompatible } from "./openai-compatible.ts";
import { openaiSignIn } from "./openai-sign-in.ts";
import { opencode } from "./opencode.ts";
import { openrouter } from "./openrouter.ts";
import type { ScriptedModel, Service } from "./service.ts";

export interface ServiceOptions {
  models: ScriptedModel[];
  /** What llama-server tells of itself at /props, laid over the usual. */
  props?: Record<string, unknown>;
  /** Has llama-server serve several models. */
  router?: boolean;
  /** What the npm registry holds. */
  packages?: ScriptedPackage[];
  /** What GitHub shows to everybody. */
  repositories?: ScriptedRepository[];
}

/**
 * Derived from the table, so a new entry there extends this union by itself.
 */
export type ServiceName = keyof ReturnType<typeof createServices>;

/**
 * `satisfies` checks every entry against `Service` yet keeps the literal keys; a return type of
 * `Record<string, Service>` would widen `ServiceName` to `string`.
 */
export function createServices(options: ServiceOptions) {
  return {
    "openai-compatible": openaiCompatible(options),
    "lm-studio": lmStudio(options),
    "llama-server": llamaServer(options),
    ollama: ollama(options),
    anthropic: anthropic(options),
    "claude-code": claudeCode(options),
    openai: openai(options),
    chatgpt: chatgpt(options),
    copilot: copilot(options),
    mistral: mistral(options),
    openrouter: openrouter(options),
    opencode: opencode(options),
    "decision-service": decisionService(options),
    "openai-sign-in": openaiSignIn(),
    github: github(options),
    npm: npmRegistry(options),
  } satisfies Record<string, Service>;
}
