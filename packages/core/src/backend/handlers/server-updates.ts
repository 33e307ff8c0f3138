import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { HandlerFamily } from "../handler-family.ts";

/** A server's newer versions, for its admins. */
export const serverUpdateHandlers: HandlerFamily = ({ serverUpdates, autoUpdate }) => ({
  "server.updates": async ({ refresh }) => {
    if (!serverUpdates) return null;
    const status = await serverUpdates.status(refresh);
    return { ...status, auto: autoUpdate?.snapshot() ?? null };
  },

  "server.update": async () => {
    if (!serverUpdates) {
      throw appError("not_supported", "This app updates itself: see Settings › System.");
    }
    const { latest } = await serverUpdates.status();
    // From here on no turn may start: the server restarts as soon as the updater is ready.
    autoUpdate?.adopt(latest?.version);
    try {
      return await serverUpdates.update();
    } catch (error) {
      autoUpdate?.abandon();
      throw error;
    }
  },
});
