/** What a message may use: files that its sender may read, and a model that runs where they are. */

import { parseModelRef } from "@velmora/protocol/models";
import { isDeviceOnlyPlatform } from "@velmora/protocol/personal-providers";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { isLocal } from "../backend-platform.ts";
import { me } from "../handler-checks.ts";
import type { CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";

/**
 * Refuses content that names a file which isn't the caller's, however deep inside: once it is stored,
 * the message itself would let them read it.
 */
export async function ownBlobsOnly(
  { platform, blobAccess }: Services,
  content: unknown,
  context: CallContext,
): Promise<void> {
  if (isLocal(platform)) return;
  const { id } = me(context);
  for (const blob of blobsIn(content)) {
    if (typeof blob !== "string" || !(await blobAccess.canRead(id, blob))) {
      throw appError("not_found", "That attachment no longer exists. Attach it again.");
    }
  }
}

/** Every file that the content names, whatever the members around it are. */
export function blobsIn(content: unknown): unknown[] {
  if (typeof content !== "object" || content === null) return [];
  return Object.entries(content).flatMap(([key, value]) => [
    ...(key === "blob" ? [value] : []),
    ...blobsIn(value),
  ]);
}

/** Refuses a conversation whose model runs on a phone, anywhere but on that phone. */
export async function onlyOnItsDevice(
  { sessions, personalProviders }: Services,
  sessionId: string,
  { connection }: CallContext,
): Promise<void> {
  const model = (await sessions.getRow(sessionId))?.model;
  const provider = model && personalProviders.get(parseModelRef(model)?.providerId ?? "");
  if (!provider || !isDeviceOnlyPlatform(provider.devicePlatform)) return;
  if (provider.deviceId === connection.deviceId) return;
  const device = provider.deviceName ?? "a phone";
  throw appError(
    "forbidden",
    `This conversation's model runs on ${device} and can only be used there. Choose another model to go on from here.`,
  );
}
