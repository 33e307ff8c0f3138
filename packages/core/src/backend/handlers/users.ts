import type { UserSummary } from "@velmora/protocol/accounts";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { collectUnusedBlobs } from "../../privacy/unused-blobs.ts";
import { refreshClients } from "../clients/account-changes.ts";
import { isOf } from "../clients/connection.ts";
import { connectorsFor } from "../clients/connectors-for.ts";
import { settingsFor } from "../clients/shown-to.ts";
import { leaveSharedSessions } from "../coop/leave-shared-sessions.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";
import { endConversation } from "../sessions/remove-conversations.ts";

/** What admins do to the accounts of others. */
export const userHandlers: HandlerFamily = (services) => {
  const { accounts, accountAdmin, broadcasts, modelBroadcasts, settings, database } = services;
  const endSignIns = (id: string) => broadcasts.signInsEnded((_ended, userId) => userId === id);

  const ownSessions = (id: string) =>
    database.all<{ id: string }>("SELECT id FROM sessions WHERE user_id = ?", id);

  /** What an account may see depends on its role: each of its windows gets it anew. */
  const showAnew = (user: UserSummary) => {
    const windows = isOf(user.id);
    refreshClients(services, user);
    broadcasts.emitToEach("settings.changed", windows, (window) => settingsFor(window, settings));
    broadcasts.emitToUser(user.id, "account.changed", user);
    modelBroadcasts.sendModels(windows);
    broadcasts.emitToEach("mcp.changed", windows, (window) => connectorsFor(window, services));
  };

  return {
    "users.list": () => accounts.list(),

    "users.create": (account) => accountAdmin.create(account),

    "users.update": async ({ id, ...patch }) => {
      const user = accountAdmin.adminUpdate(id, patch);
      if (user.disabled || user.role === "pending") {
        endSignIns(id);
        for (const session of ownSessions(id)) await services.chat.stop(session.id);
      }
      showAnew(user);
      return user;
    },

    "users.resetPassword": async ({ id }) => {
      const temporaryPassword = await accountAdmin.resetPassword(id);
      endSignIns(id);
      return { temporaryPassword };
    },

    "users.delete": async ({ id }, context) => {
      if (id === me(context).id) {
        throw appError("forbidden", "You can’t delete your own account here.");
      }
      // Disabled first of all: who signs in again while their conversations end would stay.
      accountAdmin.adminUpdate(id, { disabled: true });
      endSignIns(id);
      const own = ownSessions(id);
      await services.terminals.closeAll(id);
      for (const session of own) await endConversation(services, session.id);
      await leaveSharedSessions(services, id);
      await services.workspaces.removeAllOf(id);
      await services.claudeCode.forget(id);
      accountAdmin.remove(id);
      // Those that still run end, now that nothing of the person's is saved.
      await services.personalConnectors.sync(id);
      await collectUnusedBlobs(database, services.blobs);
      return { ok: true };
    },
  };
};
