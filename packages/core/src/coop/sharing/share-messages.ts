/**
 * What sharer and recipient of a provider say to each other. Either may be a stranger with a program
 * of their own, so each side takes only what has one of these forms.
 */
import { createHash } from "node:crypto";
import type { Message } from "@velmora/protocol/messages";
import { ModelInfo, ShareTerms } from "@velmora/protocol/models";
import { z } from "zod";
import { isRecord } from "../../loose-values.ts";
import type { OfferedModel as Offered } from "../../providers/model-adapter.ts";
import { SHA } from "../../store/blob-store.ts";

/** All that the recipient learns of a model. */
export const OfferedModel: z.ZodType<Offered> = ModelInfo.pick({
  modelId: true,
  displayName: true,
  contextLength: true,
  maxOutput: true,
  capabilities: true,
  tier: true,
  effortLevels: true,
  recommendedEffort: true,
});

/** What is on offer now, and under which terms. */
const Offer = z.object({ share: ShareTerms, models: z.array(OfferedModel) });
export type Offer = z.infer<typeof Offer>;

/** The recipient chooses it; the answers carry it. */
const id = z.string().max(100);

export const ToSharer = z.discriminatedUnion("t", [
  z.object({ t: z.literal("models"), id }),
  z.object({
    t: z.literal("chat"),
    id,
    request: z.unknown().optional(),
    /** The bytes in base64 of every file that the request refers to, by their SHA-256. */
    blobs: z.unknown().optional(),
  }),
  z.object({ t: z.literal("cancel"), id }),
]);
export type ToSharer = z.infer<typeof ToSharer>;

export const ToRecipient = z.discriminatedUnion("t", [
  /** Once, after the code was redeemed. Every later connection needs the secret. */
  Offer.extend({ t: z.literal("welcome"), memberSecret: z.string() }),
  Offer.extend({ t: z.literal("models"), id }),
  z.object({ t: z.literal("event"), id, event: z.unknown() }),
  z.object({ t: z.literal("status"), share: ShareTerms }),
  z.object({ t: z.literal("ended"), reason: z.string() }),
]);
export type ToRecipient = z.infer<typeof ToRecipient>;

/** The files that a model reads with these messages. */
export function blobsOf(messages: readonly Message[]): Set<string> {
  const parts = messages.flatMap((message) =>
    message.parts.flatMap((part) => (part.type === "tool_result" ? part.content : [part])),
  );
  const files = parts.filter((part) => part.type === "image" || part.type === "document");
  return new Set(files.map(({ blob }) => blob));
}

/** Null when any of the files isn't whole. */
export function readBlobs(blobs: unknown): Map<string, Uint8Array> | null {
  const read = new Map<string, Uint8Array>();
  for (const [sha256, base64] of Object.entries(isRecord(blobs) ? blobs : {})) {
    if (!SHA.test(sha256) || typeof base64 !== "string") return null;
    const bytes = Buffer.from(base64, "base64");
    if (createHash("sha256").update(bytes).digest("hex") !== sha256) return null;
    read.set(sha256, bytes);
  }
  return read;
}
