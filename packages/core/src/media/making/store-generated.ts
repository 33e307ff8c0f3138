/*
 * Writes one row of `generated_images` for an item that was made. The item carries the shared
 * metadata without its id, since the row gets a fresh one here, and adds who asked, in which call
 * and with which parameters. Missing optional values become NULL, booleans 0 or 1, and the
 * parameters JSON text.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { parseModelRef } from "@velmora/protocol/models";
import type { Database } from "../../store/database.ts";
import { newId } from "../../store/new-id.ts";

/** One item that was made, with what only the library knows of it. */
export interface GeneratedItem extends Omit<GeneratedImageMeta, "id"> {
  readonly size: number;
  readonly userId: string | null;
  readonly sessionId: string;
  readonly messageId: string;
  readonly callId: string;
  /** How it was asked for. */
  readonly params: Readonly<Record<string, unknown>>;
  /** The library leaves out what was made in temporary chats. */
  readonly hidden: boolean;
  readonly createdAt: number;
}

/** Puts an item into its person's library. */
export function storeGenerated(database: Database, item: GeneratedItem): void {
  // Where the ref yields no ids, the row is still written, with empty strings for provider and
  // model.
  const { providerId = "", modelId = "" } = parseModelRef(item.ref) ?? {};
  const columns = {
    id: newId(),
    user_id: item.userId,
    session_id: item.sessionId,
    message_id: item.messageId,
    call_id: item.callId,
    blob: item.blob,
    mime: item.mime,
    size: item.size,
    width: item.width,
    height: item.height,
    kind: item.kind ?? "image",
    media_seconds: item.seconds ?? null,
    fps: item.fps ?? null,
    audio: item.audio === undefined ? null : Number(item.audio),
    prompt: item.prompt,
    revised_prompt: item.revisedPrompt ?? null,
    negative_prompt: item.negativePrompt ?? null,
    provider_id: providerId,
    model_id: modelId,
    model_name: item.modelName,
    params: JSON.stringify(item.params),
    seed: item.seed ?? null,
    cost_usd: item.costUsd ?? null,
    cost_estimated: Number(item.costEstimated ?? false),
    duration_ms: item.durationMs ?? null,
    hidden: Number(item.hidden),
    created_at: item.createdAt,
  };
  // Names, placeholders and values come from one object in one order, so a new column needs only a
  // new key. The keys go into the SQL as they are and must stay fixed names; values are bound.
  const names = Object.keys(columns);
  database.run(
    `INSERT INTO generated_images (${names.join(", ")}) VALUES (${names.map(() => "?").join(", ")})`,
    ...Object.values(columns),
  );
}
