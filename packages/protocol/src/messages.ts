import { z } from "zod";
import { GeneratedImageMeta } from "./images.ts";
import { Mode } from "./settings.ts";

/** The longest quoted passage, in UTF-16 code units. */
export const QUOTE_MAX_CHARS = 4000;

/** The most quotes that one message carries. */
export const QUOTE_MAX_COUNT = 5;

/** Clients recognise this result of `ExitPlanMode` by its exact text. */
export const PLAN_MODE_OFF =
  "Plan mode is off, so this plan needs no approval: go ahead with the work.";

/** A file in the blob store, under the hex SHA-256 of its bytes. */
const StoredMedia = z.object({ blob: z.string(), mime: z.string() });

export const TextPart = z.object({ type: z.literal("text"), text: z.string() });
export type TextPart = z.infer<typeof TextPart>;

export const ImagePart = z.object({
  type: z.literal("image"),
  mime: z.string(),
  blob: z.string(),
});
export type ImagePart = z.infer<typeof ImagePart>;

export const DocumentPart = z.object({
  type: z.literal("document"),
  mime: z.string(),
  blob: z.string(),
  name: z.string(),
  /** Where the session's folder holds the file, so that the agent's tools can open it. */
  path: z.string().optional(),
});
export type DocumentPart = z.infer<typeof DocumentPart>;

export const ThinkingPart = z.object({
  type: z.literal("thinking"),
  /** Empty when the provider sent only opaque data. */
  text: z.string(),
  /** Goes back unchanged with later requests, but only to the provider type that wrote it. */
  replay: z.unknown().optional(),
  provider: z.string().optional(),
  redacted: z.boolean().optional(),
});
export type ThinkingPart = z.infer<typeof ThinkingPart>;

export const ToolCallPart = z.object({
  type: z.literal("tool_call"),
  id: z.string(),
  name: z.string(),
  /** An empty object while the arguments still stream. */
  input: z.unknown(),
  /** The session of the sub-agent that the call started. */
  childSessionId: z.string().optional(),
});
export type ToolCallPart = z.infer<typeof ToolCallPart>;

/** Where a file edit lands, told against the file as it stood before the change. */
export const EditPlace = z.object({
  line: z.int().min(1),
  matches: z.int().min(1),
  // Older backends write only the two fields above.
  /** What the first changed line holds before the changed passage. */
  prefix: z.string().optional(),
  /** What the last changed line holds after the changed passage. */
  suffix: z.string().optional(),
  /** Up to three unchanged lines above, the closest one last. */
  before: z.array(z.string()).optional(),
  /** Up to three unchanged lines below, the closest one first. */
  after: z.array(z.string()).optional(),
});
export type EditPlace = z.infer<typeof EditPlace>;

export const ToolResultPart = z.object({
  type: z.literal("tool_result"),
  callId: z.string(),
  /** All that the model receives; the fields below are for the transcript. */
  content: z.array(z.discriminatedUnion("type", [TextPart, ImagePart])),
  isError: z.boolean().optional(),
  generated: z.array(GeneratedImageMeta).optional(),
  saved: StoredMedia.optional(),
  edit: EditPlace.optional(),
});
export type ToolResultPart = z.infer<typeof ToolResultPart>;

const Folder = z.object({ workspaceId: z.string(), root: z.string() });

/** What the transcript shows for a hidden context part. */
export const Notice = z.discriminatedUnion("kind", [
  /** A loop sent the message. */
  z.object({ kind: z.literal("loop"), loopId: z.string(), run: z.int().min(1) }),
  /** A sub-agent in the background ended. */
  z.object({
    kind: z.literal("agent"),
    taskId: z.string(),
    title: z.string(),
    status: z.enum(["done", "failed", "stopped"]),
    sessionId: z.string(),
  }),
  /** A command that the person ran, such as "/compact". */
  z.object({ kind: z.literal("command"), command: z.string() }),
  /** The person moved the session to another folder. */
  z.object({ kind: z.literal("moved"), from: Folder, to: Folder }),
  /** About how many tokens a summary takes less than what it replaced. */
  z.object({ kind: z.literal("compaction"), saved: z.int().min(0) }),
  /** A passage of an earlier message to which the person replies. */
  z.object({ kind: z.literal("quote"), text: z.string().min(1).max(QUOTE_MAX_CHARS) }),
  /** The region of an image that is to change, white in the mask. */
  z.object({ kind: z.literal("area"), image: StoredMedia, mask: StoredMedia }),
  /** What another agent sent. */
  z.object({
    kind: z.literal("message"),
    from: z.object({
      sessionId: z.string(),
      title: z.string(),
      /** What the sender is to the session that receives it. */
      relation: z.enum(["session", "parent", "sub-agent"]),
      mode: Mode,
      taskId: z.string().optional(),
    }),
    text: z.string(),
  }),
]);
export type Notice = z.infer<typeof Notice>;

/** A note for the model that people don't see. */
export const ContextPart = z.object({
  type: z.literal("context"),
  text: z.string(),
  /** The facts that the note announced, so that later notes tell only what changed. */
  state: z.record(z.string(), z.string()).optional(),
  notice: Notice.optional(),
});
export type ContextPart = z.infer<typeof ContextPart>;

export const Part = z.discriminatedUnion("type", [
  TextPart,
  ImagePart,
  DocumentPart,
  ThinkingPart,
  ToolCallPart,
  ToolResultPart,
  ContextPart,
]);
export type Part = z.infer<typeof Part>;

/** Hidden notes and summaries are on the user's side; `tool` answers the calls of the reply before it. */
export const Role = z.enum(["user", "assistant", "tool"]);
export type Role = z.infer<typeof Role>;

const Count = z.int().min(0);

/** The whole prompt of a request is `input` + `cacheRead` + `cacheWrite`. */
export const Usage = z.object({
  input: Count,
  output: Count,
  cacheRead: Count.optional(),
  cacheWrite: Count.optional(),
  /** Part of `output`. */
  reasoning: Count.optional(),
  durationMs: z.number().min(0).optional(),
  tokensPerSecond: z.number().min(0).optional(),
});
export type Usage = z.infer<typeof Usage>;

export const StopReason = z.enum([
  "end",
  "tool_use",
  "max_tokens",
  "stop",
  "refusal",
  "error",
  "aborted",
]);
export type StopReason = z.infer<typeof StopReason>;

export const MessageError = z.object({
  /** A short stable word by which clients tell failures apart. */
  code: z.string(),
  /** Whole sentences for people: what happened and what to do. */
  message: z.string(),
  /** The settings page that mends it, such as "settings/providers". */
  fix: z.string().optional(),
  retryable: z.boolean().optional(),
  retryAfterMs: z.number().optional(),
});
export type MessageError = z.infer<typeof MessageError>;

export const MessageKind = z.enum(["normal", "compaction_summary", "context"]);
export type MessageKind = z.infer<typeof MessageKind>;

/** One message in a session's tree of messages. */
export const Message = z.object({
  id: z.string(),
  sessionId: z.string(),
  parentId: z.string().nullable(),
  role: Role,
  parts: z.array(Part),
  /** The `providerId/modelId` that wrote a reply or a summary. */
  model: z.string().nullable(),
  usage: Usage.nullable(),
  /** Null while the reply streams, and on messages that are no replies. */
  stopReason: StopReason.nullable(),
  error: MessageError.nullable(),
  kind: MessageKind,
  /** The last message that a compaction summary covers. */
  summarizesThroughId: z.string().nullable(),
  /** In a shared session, the participant who sent the message or for whom the reply was written. */
  author: z.string().optional(),
  /** The model that the sender chose to answer; absent when the usual one does. */
  answerWith: z.string().optional(),
  createdAt: z.number(),
});
export type Message = z.infer<typeof Message>;

/** The visible text of a message, its text parts a blank line apart. */
export function messageText(parts: readonly Part[]): string {
  return parts
    .filter((part) => part.type === "text")
    .map((part) => part.text)
    .join("\n\n");
}
