/*
 * Fetches the status once per signed-in connection, because what it holds may depend on whether
 * that person is an admin. One failure is logged and doesn't stop the others.
 */
import type { Services } from "../services.ts";
import { isAdmin } from "./connection.ts";

/** Tells every client what decisions are made with now. */
export function sendDecisions({ connections, decisions, platform }: Services): void {
  for (const connection of connections) {
    if (!connection.auth) continue;
    decisions
      .status(isAdmin(connection))
      .then((status) => {
        // The person may have signed out while the status was being fetched.
        if (connection.auth) connection.rpc.emit("decisions.changed", status);
      })
      .catch((error) => platform.logger.error("decision update broadcast failed", error));
  }
}
