import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { isLocal } from "./backend-platform.ts";
import type { Services } from "./services.ts";

/** Refuses what only makes sense where the caller sits at the backend's own computer. */
export function localOnly({ platform }: Services): void {
  if (isLocal(platform)) return;
  throw appError("unsupported", "Only the desktop app running on this computer has this.");
}
