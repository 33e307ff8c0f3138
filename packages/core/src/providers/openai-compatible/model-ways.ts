/**
 * Servers of Chat Completions refuse what others demand. What a refusal says about a model is
 * remembered, and the request asked again in the way that its server wants.
 */
import type { MessageError } from "@velmora/protocol/messages";

const OPTIONAL_FIELDS = ["reasoning_effort", "stream_options", "temperature"] as const;
type OptionalField = (typeof OPTIONAL_FIELDS)[number];

type OutputField = "max_tokens" | "max_completion_tokens";

/** In what a model's requests differ from the usual ones. */
export interface ModelWays {
  /** Earlier thinking goes back as text. */
  readonly returnsReasoning?: boolean;
  /** What other services said about their reasoning and calls stays away. */
  readonly withoutExtras?: boolean;
  /** Each step's first call needs a signature, also one that another model made. */
  readonly signsCalls?: boolean;
  readonly without?: readonly OptionalField[];
  /** The name under which the limit of the output goes; null for none. */
  readonly outputField?: OutputField | null;
  readonly mostOutput?: number;
  /** The prompt describes the tools. */
  readonly promptedTools?: boolean;
}

/** For each model of one server. */
export type KnownWays = Map<string, ModelWays>;

const NO_TOOLS = new RegExp(
  [
    "(?:does not|doesn.t) support (?:tools?|functions?)\\b|no endpoints found that support tool use",
    "tool (?:use|calling|calls) (?:is|are) not (?:supported|enabled|available)",
    "(?:tools?|functions?)\\W+(?:is|are) (?:not supported|unsupported)",
    "tool choice requires --enable-auto-tool-choice",
  ].join("|"),
  "i",
);

const UNWANTED =
  /unsupported|not support|unrecogni[sz]ed|unknown|unexpected|not (?:permitted|allowed)|extra (?:inputs?|fields?)/i;

const COMPLAINT = new RegExp(
  `${UNWANTED.source}|invalid|must be|only|deprecated|does not exist`,
  "i",
);

/** How to ask again after a refusal; undefined when it asks for nothing that can be changed. */
export function waysAfter(
  ways: ModelWays,
  { code, message }: Pick<MessageError, "code" | "message">,
): ModelWays | undefined {
  // A full window has nothing to do with the fields that the refusal names.
  if (code === "context_overflow" || code === "provider_auth" || code === "provider_quota") {
    return undefined;
  }
  if (/thought_signature/i.test(message)) return { ...ways, signsCalls: true };
  if (/reasoning_details|extra_content/.test(message)) return { ...ways, withoutExtras: true };
  if (/reasoning_content/.test(message)) {
    return { ...ways, returnsReasoning: !UNWANTED.test(message) };
  }
  if (NO_TOOLS.test(message)) return { ...ways, promptedTools: true };
  if (!COMPLAINT.test(message)) return undefined;
  if (/max_(?:completion_)?tokens/.test(message)) return { ...ways, ...outputAfter(ways, message) };
  const field = OPTIONAL_FIELDS.find((name) => message.includes(name));
  if (!field || ways.without?.includes(field)) return undefined;
  return { ...ways, without: [...(ways.without ?? []), field] };
}

function outputAfter(
  { outputField = "max_tokens", mostOutput }: ModelWays,
  message: string,
): Pick<ModelWays, "outputField" | "mostOutput"> {
  const other = outputField === "max_tokens" ? "max_completion_tokens" : "max_tokens";
  const asksForOther = new RegExp(`(?:use|instead)\\W+(?:of\\W+)?${other}\\b`, "i").test(message);
  if (asksForOther && UNWANTED.test(message)) return { outputField: other };
  const most = mostNamed(message);
  if (most !== undefined && most !== mostOutput) return { mostOutput: most };
  return { outputField: null };
}

/** As in "must be less than or equal to 8192", "at most 16384 completion tokens" or "[1, 8192]". */
function mostNamed(message: string): number | undefined {
  const [, most] =
    /(?:equal to|at most|maximum(?: of| is)?|<=|\[\d+,)\W*(\d+)/i.exec(message) ?? [];
  return most === undefined ? undefined : Number(most);
}
