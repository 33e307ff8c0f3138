import type { InteractionAnswer, PermissionRequest } from "@velmora/protocol/interactions";

/** What every card gets: the question, and the way to answer it once. */
export interface AskProps<Request = PermissionRequest> {
  request: Request;
  sending: boolean;
  respond: (answer: InteractionAnswer) => void;
}
