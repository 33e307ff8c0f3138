/** The excerpt of one conversation that a problem report may carry. */
import { z } from "zod";

const count = z.int().min(0);
const usage = z.record(z.string().max(40), z.number());
/** How many characters were left out to make the text fit. */
const cut = z.number().optional();

export const ReportPart = z.discriminatedUnion("type", [
  z.object({ type: z.literal("text"), text: z.string(), cut }),
  z.object({
    type: z.literal("thinking"),
    text: z.string(),
    cut,
    redacted: z.boolean().optional(),
  }),
  z.object({
    type: z.literal("tool_call"),
    id: z.string().max(120),
    name: z.string().max(120),
    /** As JSON, possibly cut. */
    input: z.string(),
    cut,
    /** The sub-agent that the call started. */
    get child() {
      return ReportChild.optional();
    },
  }),
  z.object({
    type: z.literal("tool_result"),
    callId: z.string().max(120),
    text: z.string(),
    cut,
    isError: z.boolean().optional(),
    images: z.number().optional(),
  }),
  z.object({ type: z.literal("image"), mime: z.string().max(80) }),
  z.object({ type: z.literal("document"), mime: z.string().max(120), name: z.string().max(300) }),
  z.object({ type: z.literal("context"), text: z.string(), cut }),
]);
export type ReportPart = z.infer<typeof ReportPart>;

export const ReportMessage = z.object({
  /** The message's place in the conversation. */
  index: count,
  role: z.enum(["user", "assistant", "tool"]),
  kind: z.string().max(40),
  createdAt: z.number(),
  model: z.string().max(160).optional(),
  author: z.string().max(80).optional(),
  stopReason: z.string().max(60).optional(),
  error: z.string().max(2000).optional(),
  usage: usage.optional(),
  get parts() {
    return z.array(ReportPart).max(400);
  },
});
export type ReportMessage = z.infer<typeof ReportMessage>;

const ReportChild = z.object({
  title: z.string().max(300),
  mode: z.string().max(20),
  status: z.string().max(40),
  messageCount: z.number(),
  get messages() {
    return z.array(ReportMessage).max(12);
  },
});

export const ReportChat = z.object({
  session: z.object({
    mode: z.string().max(20),
    title: z.string().max(300),
    model: z.string().max(160).optional(),
    provider: z.string().max(40).optional(),
    effort: z.string().max(40).optional(),
    permissionMode: z.string().max(40).optional(),
    status: z.string().max(40),
    createdAt: z.number(),
    updatedAt: z.number(),
    /** The folder's name only, never its path. */
    workspace: z.object({ name: z.string().max(200), kind: z.string().max(40) }).optional(),
    todos: z
      .array(z.object({ content: z.string().max(500), status: z.string().max(20) }))
      .max(100)
      .optional(),
    usage: usage.optional(),
    coop: z.boolean().optional(),
  }),
  /** What of the conversation is here. */
  coverage: z.object({
    total: count,
    included: count,
    /** Ranges of message indexes. */
    omitted: z.array(z.object({ from: z.int(), to: z.int() })).max(8),
    /** Messages whose texts were cut shorter than those of the others. */
    shortened: count,
  }),
  messages: z.array(ReportMessage).max(4000),
});
export type ReportChat = z.infer<typeof ReportChat>;
