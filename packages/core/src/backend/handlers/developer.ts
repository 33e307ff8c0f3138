/*
 * Lists and clears the requests that the inspector holds, and restarts the connectors before
 * telling connections that extensions may have changed.
 */
import { isAnyone } from "../clients/connection.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const developerHandlers: HandlerFamily = ({ inspector, connectors, broadcasts }) => ({
  "developer.requests": () => inspector.list(),

  "developer.clearRequests": () => {
    inspector.clear();
    return { ok: true };
  },

  "developer.reload": () => {
    connectors.restart();
    broadcasts.emitWhere(isAnyone, "extensions.changed", {});
    return { ok: true };
  },
});
