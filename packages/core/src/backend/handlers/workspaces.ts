import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { WorkspaceError } from "../../workspaces/workspace-error.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** The person's list of folders. */
export const workspaceHandlers: HandlerFamily = (services) => {
  const { workspaces } = services;
  return {
    "workspaces.list": (_input, context) => workspaces.list(me(context).id),

    "workspaces.addLocal": async ({ path, trust }, context) => {
      const { id: userId } = me(context);
      const { deviceId } = context.connection;
      const added = await workspaceErrors(() => workspaces.addLocal(userId, path, deviceId, trust));
      await sendWorkspaces(services, userId);
      return added;
    },

    "workspaces.trust": async ({ id }, context) => {
      const { id: userId } = me(context);
      const trusted = await workspaces.trust(userId, id).catch((error: unknown) => {
        throw error instanceof WorkspaceError ? appError("not_found", error.message) : error;
      });
      await sendWorkspaces(services, userId);
      return trusted;
    },

    "workspaces.remove": async ({ id }, context) => {
      const { id: userId } = me(context);
      await workspaces.remove(userId, id);
      await sendWorkspaces(services, userId);
      return { ok: true };
    },
  };
};
