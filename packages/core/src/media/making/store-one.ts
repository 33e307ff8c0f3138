/*
 * Stores a single clip or sound and shapes its cost for the table of usage. `storeOne` puts the
 * bytes away first, because the hash that comes back gives the item its id and file name and ties
 * the conversation's file and the library row to the same blob. `useOfOne` stores nothing itself
 * and takes only cost and time from what was made.
 */
import {
  AUDIO_ID_PREFIX,
  type GeneratedImageMeta,
  VIDEO_ID_PREFIX,
} from "@velmora/protocol/images";
import type { ToolCallContext } from "../../tools/agent-tool.ts";
import type { ResolvedImageModel } from "../registry/resolved-image-model.ts";
import { generatedFileName } from "./generated-file-name.ts";
import type { MediaDeps, MediaSession, MediaUse } from "./maker-deps.ts";
import { storeGenerated } from "./store-generated.ts";

/** A call for a clip or a sound. */
export interface OneCall extends Pick<ToolCallContext, "callId" | "messageId" | "sessionId"> {
  readonly session: MediaSession;
  readonly model: ResolvedImageModel;
}

/** What came of it. */
export interface OneItem {
  readonly bytes: Uint8Array<ArrayBuffer>;
  readonly extension: string;
  readonly facts: Pick<GeneratedImageMeta, "mime" | "prompt" | "width" | "height"> &
    Partial<GeneratedImageMeta> & { readonly kind: "video" | "audio" };
  /** How it was asked for. */
  readonly params: Readonly<Record<string, unknown>>;
}

/** Keeps a clip or a sound for the conversation and the person's library. */
export async function storeOne(
  { blobs, files, database }: Pick<MediaDeps, "blobs" | "database" | "files">,
  { callId, messageId, sessionId, session, model }: OneCall,
  { bytes, extension, facts, params }: OneItem,
  now: () => number,
): Promise<GeneratedImageMeta> {
  const { userId, temporary: hidden } = session;
  const { mime, kind, prompt } = facts;
  const { sha256: blob, size } = await blobs.put(bytes, mime);
  const prefix = kind === "video" ? VIDEO_ID_PREFIX : AUDIO_ID_PREFIX;
  const fallback = kind === "video" ? "video" : "sound";
  // What follows the spread wins over the same fields in `facts`. The id is the kind's prefix and
  // the hash's first eight characters, so equal bytes of one kind get the same id again.
  const meta: GeneratedImageMeta = {
    ...facts,
    id: prefix + blob.slice(0, 8),
    blob,
    ref: model.info.ref,
    modelName: model.info.displayName,
  };
  const name = generatedFileName(prompt, { blob, extension, fallback });
  await files.addGenerated({ name, mime, blob, size, userId, sessionId, messageId });
  // The row doesn't take over `meta.id`: `storeGenerated` makes its own. A sound always counts as
  // having audio, while a clip that leaves it undefined gets NULL.
  storeGenerated(database, {
    ...meta,
    ...{ userId, sessionId, messageId, callId, hidden, size, params },
    audio: kind === "audio" || facts.audio,
    createdAt: now(),
  });
  return meta;
}

/** For the table of usage. */
export function useOfOne(
  { model, session, sessionId }: OneCall,
  made: Pick<GeneratedImageMeta, "costEstimated" | "costUsd" | "durationMs">,
): MediaUse {
  const { providerId, modelId } = model.info;
  const { userId, mode } = session;
  // An unknown cost stays null rather than 0, but an unknown duration counts as 0.
  const { durationMs = 0, costUsd = null, costEstimated = false } = made;
  return { providerId, modelId, sessionId, userId, mode, durationMs, costUsd, costEstimated };
}
