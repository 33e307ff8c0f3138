import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { messageOf } from "../../message-of.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { ownFolder } from "./own-folder.ts";

export const terminalHandlers: HandlerFamily = (services) => ({
  "terminals.open": async ({ workspaceId, cols, rows, dir }, context) => {
    const folder = await ownFolder(services, workspaceId, context);
    const { id } = me(context);
    const size = { cols, rows };
    return {
      terminalId: await services.terminals.open(context.connection, id, folder, size, dir),
    };
  },

  "terminals.attach": ({ terminalId, since }, context) => {
    try {
      return services.terminals.attach(context.connection, me(context).id, terminalId, since);
    } catch (error) {
      throw appError("not_found", messageOf(error));
    }
  },

  "terminals.write": async ({ terminalId, data }, { connection }) => {
    await services.terminals.write(connection, terminalId, data);
    return { ok: true };
  },

  "terminals.resize": async ({ terminalId, cols, rows }, { connection }) => {
    await services.terminals.resize(connection, terminalId, cols, rows);
    return { ok: true };
  },

  "terminals.close": async ({ terminalId }, { connection }) => {
    await services.terminals.close(connection, terminalId);
    return { ok: true };
  },
});
