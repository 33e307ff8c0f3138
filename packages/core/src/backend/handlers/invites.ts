/*
 * Hands invite requests to signUps. A new invite records the id of the caller who made it, along
 * with the role.
 */
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const inviteHandlers: HandlerFamily = ({ signUps }) => ({
  "invites.list": () => signUps.listInvites(),
  "invites.create": ({ role }, context) => signUps.createInvite(role, me(context).id),
  "invites.revoke": ({ id }) => {
    signUps.revokeInvite(id);
    return { ok: true };
  },
});
