import type { IncomingMessage, ServerResponse } from "node:http";
import type { ClientInfo } from "@velmora/core/accounts/client-info";

/** How pages are signed in, and what else they find at the stand's own addresses. */
export interface Door {
  client(request: IncomingMessage): ClientInfo;
  token(request: IncomingMessage): string | undefined;
  /** Answers whether the path is one of its own. */
  answer(request: IncomingMessage, response: ServerResponse, path: string): Promise<boolean>;
}
