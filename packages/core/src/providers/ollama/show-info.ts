import { rec, str, strings } from "../../loose-values.ts";
import type { ContextMetadata } from "../known-models/context-estimator.ts";
import { BASIC_EFFORTS } from "../known-models/provider-efforts.ts";
import { asCount } from "./gguf-values.ts";
import { hostTable } from "./host-table.ts";
import { inspectContext } from "./inspect-context.ts";

/** What the server tells about one model. */
export interface OllamaShowInfo {
  /** Empty on servers that don't tell. */
  readonly capabilities: readonly string[];
  /** Empty when thinking can only be switched on and off. */
  readonly thinkLevels: readonly string[];
  /** The window that the model was trained for. */
  readonly contextLength?: number | undefined;
  readonly contextMetadata?: ContextMetadata | undefined;
  /** Of the weights, in system memory. */
  readonly hostBytes?: number | undefined;
  readonly architecture?: string | undefined;
  /** It runs at the service behind the server, which has room for all of its window. */
  readonly isRemote: boolean;
  /** Only the verbose answer has all that sizing the context takes. */
  readonly needsVerbose: boolean;
  /** How earlier reasoning goes back; undefined for a field of its own. */
  readonly replay?: ReplayStyle | undefined;
}

export type ReplayStyle = "analysis" | "think-tags";

/** Families that think at levels which older servers don't list. */
const LEVELED_FAMILIES: ReadonlyMap<string, readonly string[]> = new Map([
  ["gptoss", BASIC_EFFORTS],
]);

export function parseShow(answer: unknown): OllamaShowInfo {
  const show = rec(answer);
  const modelInfo = rec(show.model_info);
  const capabilities = strings(show.capabilities);
  const details = rec(show.details);
  const families = [...strings([details.family]), ...strings(details.families)];
  const context = inspectContext(modelInfo);
  const host = hostTable(modelInfo, show.tensors);
  return {
    capabilities,
    thinkLevels: thinkLevels(rec(show.thinking).values, capabilities, families),
    contextLength: trainedWindow(modelInfo),
    contextMetadata: context.metadata,
    hostBytes: host.bytes,
    architecture: context.architecture,
    isRemote: Boolean(str(show.remote_host)),
    needsVerbose: Boolean(context.needsVerbose || host.needsVerbose),
    replay: replayStyle(str(show.template) ?? "", families),
  };
}

function thinkLevels(
  listed: unknown,
  capabilities: readonly string[],
  families: readonly string[],
): readonly string[] {
  const levels = strings(listed);
  if (levels.length > 0 || !capabilities.includes("thinking")) return levels;
  const family = families.find((name) => LEVELED_FAMILIES.has(name)) ?? "";
  return LEVELED_FAMILIES.get(family) ?? [];
}

function trainedWindow(modelInfo: Readonly<Record<string, unknown>>): number | undefined {
  const architecture = str(modelInfo["general.architecture"]);
  const key = architecture
    ? `${architecture}.context_length`
    : Object.keys(modelInfo).find((name) => name.endsWith(".context_length"));
  return key === undefined ? undefined : asCount(modelInfo[key]);
}

/** Some chat templates read earlier reasoning only out of a message's content. */
function replayStyle(template: string, families: readonly string[]): ReplayStyle | undefined {
  const isJinja = template.includes("{%");
  if (!isJinja) return undefined;
  if (families.includes("gptoss")) return "analysis";
  return /(["'])<\/think>\1 in (?:message\.)?content/.test(template) ? "think-tags" : undefined;
}
