import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { statsSummary } from "../../usage/stats-summary.ts";
import { usageSummary } from "../../usage/usage-summary.ts";
import { isAdmin } from "../clients/connection.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const usageHandlers: HandlerFamily = ({ database, accounts, usageLimits }) => ({
  "usage.summary": ({ everyone, ...period }, context) => {
    if (everyone && !isAdmin(context.connection)) {
      throw appError("forbidden", "Only admins can see everyone’s usage.");
    }
    return usageSummary(database, { ...period, userId: everyone ? null : me(context).id });
  },

  "limits.mine": (_input, context) => usageLimits.status(me(context).id),

  "limits.everyone": () => {
    const people = accounts.list().filter(({ role }) => role !== "pending");
    return Promise.all(
      people.map(async ({ id, username, name, disabled, limits }) => ({
        ...{ id, username, name, disabled },
        status: await usageLimits.status(id),
        own: limits ?? {},
      })),
    );
  },

  "stats.summary": ({ days = null, ...options }, context) =>
    statsSummary(database, { ...options, days, userId: me(context).id }),
});
