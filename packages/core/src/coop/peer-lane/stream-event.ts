/*
 * Checks what arrives from another computer before it is treated as a model’s event. The `type`
 * field picks the one shape that a value must fit, and a value that fits none becomes null instead
 * of an exception.
 */
import { MessageError, StopReason, Usage } from "@velmora/protocol/messages";
import { FIRST_FAULT } from "@velmora/protocol/rpc/first-fault";
import { z } from "zod";
import type { StreamEvent } from "../../providers/model-adapter.ts";

const delta = z.string();
const id = z.string();

/**
 * The annotation ties the shapes to StreamEvent at compile time. Keys that a shape doesn’t name
 * are stripped from the result.
 */
const StreamEventSchema: z.ZodType<StreamEvent> = z.discriminatedUnion("type", [
  z.object({ type: z.literal("phase"), phase: z.enum(["loading", "reading"]) }),
  z.object({ type: z.literal("text"), delta }),
  z.object({ type: z.literal("thinking"), delta }),
  z.object({ type: z.literal("text_snapshot"), text: z.string() }),
  z.object({
    type: z.literal("thinking_replay"),
    data: z.unknown(),
    redacted: z.boolean().optional(),
  }),
  z.object({ type: z.literal("tool_call_start"), id, name: z.string() }),
  z.object({ type: z.literal("tool_call_delta"), id, json: z.string() }),
  z.object({ type: z.literal("tool_call_end"), id, input: z.unknown() }),
  z.object({ type: z.literal("usage"), usage: Usage }),
  z.object({ type: z.literal("finish"), reason: StopReason, error: MessageError.optional() }),
]);

/** What a model on somebody else's computer says; null for what no model of ours would. */
export function readStreamEvent(value: unknown): StreamEvent | null {
  // A failed parse has no `data`, so `{ type: "nonsense" }` gives null.
  return StreamEventSchema.safeParse(value, FIRST_FAULT).data ?? null;
}
