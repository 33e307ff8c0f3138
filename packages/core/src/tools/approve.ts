import type { PermissionAnswer, PermissionRequest } from "@velmora/protocol/interactions";

/** Shows the session's person a card, and waits for their answer. A stopped reply ends it refused. */
export type Approve = (
  sessionId: string,
  request: PermissionRequest,
  signal: AbortSignal,
) => Promise<PermissionAnswer>;
