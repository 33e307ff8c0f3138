/*
 * Lets callers list and change their own groups. After each successful change the user gets the
 * whole list again as a groups.changed event, and the caller gets the direct result.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const groupHandlers: HandlerFamily = ({ groups, broadcasts }) => {
  // The list is read anew here, so this must run after the change has been awaited.
  const sendGroups = async (userId: string) =>
    broadcasts.emitToUser(userId, "groups.changed", await groups.list(userId));

  return {
    "groups.list": (_input, context) => groups.list(me(context).id),

    "groups.create": async ({ name }, context) => {
      const { id: userId } = me(context);
      const group = await groups.create(userId, name);
      await sendGroups(userId);
      return group;
    },

    "groups.update": async ({ id, ...change }, context) => {
      const { id: userId } = me(context);
      const group = await groups.update(userId, id, change);
      // Throwing before sendGroups means that a change that found no group announces nothing.
      if (!group) throw appError("not_found", "Group not found.");
      await sendGroups(userId);
      return group;
    },

    "groups.delete": async ({ id }, context) => {
      const { id: userId } = me(context);
      if (!(await groups.delete(userId, id))) throw appError("not_found", "Group not found.");
      await sendGroups(userId);
      return { ok: true };
    },
  };
};
