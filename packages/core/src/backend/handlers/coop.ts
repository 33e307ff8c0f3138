import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** Working on conversations together. */
export const coopHandlers: HandlerFamily = ({ platform, accounts, coopGateway }) => ({
  "coop.directory": (_input, context) => {
    if (platform.surface === "desktop") return [];
    const { id: caller } = me(context);
    return accounts
      .list()
      .filter(({ id, role, disabled }) => id !== caller && role !== "pending" && !disabled)
      .map(({ id, name, avatar }) => ({ userId: id, name, avatar }));
  },

  "coop.join": ({ invite, models }, context) => coopGateway.join(me(context).id, invite, models),
});
