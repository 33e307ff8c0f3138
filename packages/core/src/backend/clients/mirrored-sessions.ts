/*
 * Finds out whether a call is about a session that lives on another computer, and passes such
 * calls on through coopGateway. The subscriptions of the open connections supply the flag that
 * tells the gateway whether another client here still follows the session.
 */
import { isCoopMirror } from "@velmora/protocol/coop";
import { isRecord } from "@velmora/protocol/rpc/jsonrpc";
import type { Services } from "../services.ts";
import type { Connection } from "./connection.ts";

interface Mirror {
  readonly id: string;
  readonly userId: string;
}

/** The session on another computer that the call is about, if it is about one. */
export async function mirroredSession(
  input: unknown,
  { auth }: Connection,
  { coopGateway, sessions }: Services,
): Promise<Mirror | null> {
  if (!auth || !isRecord(input)) return null;
  // A string sessionId wins over id: { sessionId: "a", id: "b" } gives "a".
  const id = [input.sessionId, input.id].find((value) => typeof value === "string");
  if (id === undefined || !coopGateway.owns(auth.user.id, id)) return null;
  // An id that isCoopMirror accepts needs no lookup; another counts as elsewhere only when no row
  // is stored here.
  const isElsewhere = isCoopMirror(id) || !(await sessions.getRow(id));
  return isElsewhere ? { id, userId: auth.user.id } : null;
}

export function callHost(
  { id, userId }: Mirror,
  procedure: string,
  input: unknown,
  connection: Connection,
  { coopGateway, connections }: Services,
): Promise<unknown> {
  if (procedure === "sessions.subscribe") connection.subscriptions.add(id);
  if (procedure === "sessions.unsubscribe" || procedure === "sessions.leave") {
    connection.subscriptions.delete(id);
  }
  // The caller is left out: when two windows follow a session, the first to unsubscribe passes
  // true and the second false.
  const isWatchedElsewhere = [...connections].some(
    (other) => other !== connection && other.subscriptions.has(id),
  );
  return coopGateway.call(userId, procedure, input, isWatchedElsewhere);
}

/** A window closed without a word. Hosts needn't go on sending what only it showed. */
export async function letGoOfMirrors(connection: Connection, services: Services): Promise<void> {
  // A copy, since callHost deletes from the set during the loop.
  for (const id of [...connection.subscriptions]) {
    const mirror = await mirroredSession({ id }, connection, services);
    if (mirror) await callHost(mirror, "sessions.unsubscribe", { id }, connection, services);
  }
}
