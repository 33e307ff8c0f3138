/**
 * What joins the backends of a shared session's host and guest. One channel carries two
 * conversations: the guest calls the host on the lane `coop`, the host calls the guest on `peer`,
 * to run turns on the guest's own model and to use the connectors that the guest lends.
 */
import { z } from "zod";
import { ModelInfo } from "../models.ts";
import { type Contract, Empty, Ok } from "./contract-frame.ts";
import { isRecord, type RpcMessage } from "./jsonrpc.ts";

export const CoopFrame = z.object({
  lane: z.enum(["coop", "peer"]),
  message: z.custom<RpcMessage>(isRecord),
});
export type CoopFrame = z.infer<typeof CoopFrame>;

/**
 * Stands in a thinking part for the guest's own provider type, so that their model gets its own
 * reasoning back for replay. Other providers' reasoning travels as plain text.
 */
export const PEER_SELF = "@self";

const JsonSchema = z.record(z.string(), z.unknown());

/** One request to a guest's model. */
export const PeerChatRequest = z.object({
  /** The model's ref as the guest knows it. */
  model: z.string(),
  system: z.array(z.object({ text: z.string(), cache: z.boolean().optional() })),
  messages: z.array(z.unknown()),
  tools: z
    .array(z.object({ name: z.string(), description: z.string(), inputSchema: JsonSchema }))
    .optional(),
  toolChoice: z.union([z.enum(["auto", "none"]), z.object({ name: z.string() })]).optional(),
  maxOutputTokens: z.int().positive(),
  temperature: z.number().optional(),
  effort: z.string().nullable().optional(),
  contextLength: z.number().optional(),
});
export type PeerChatRequest = z.infer<typeof PeerChatRequest>;

const StreamRef = z.object({ streamId: z.string() });

export const PeerContract = {
  procedures: {
    "model.describe": { input: z.object({ ref: z.string().max(300) }), output: ModelInfo },
    /** Answers after the last `model.event` of its stream. */
    "model.stream": { input: StreamRef.extend({ request: PeerChatRequest }), output: Ok },
    "model.cancel": { input: StreamRef, output: Ok },
    "mcp.list": {
      input: Empty,
      output: z.array(
        z.object({
          name: z.string(),
          description: z.string(),
          inputSchema: JsonSchema,
          readOnly: z.boolean(),
        }),
      ),
    },
    "mcp.call": {
      input: z.object({ name: z.string(), input: z.unknown() }),
      output: z.object({ content: z.array(z.unknown()), isError: z.boolean().optional() }),
    },
  },
  events: { "model.event": StreamRef.extend({ event: z.unknown() }) },
} satisfies Contract;
