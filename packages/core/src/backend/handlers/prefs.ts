/*
 * Reads, sets and resets a person's preferences. Both kinds of change go through `change`, which
 * refuses connectors, writes, tells the person's windows and then brings whatever depends on the
 * preference up to date. The write is passed in as a callback, so that setting and resetting share
 * this order.
 */
import type { UserPrefs } from "@velmora/protocol/prefs";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { SettingsPath } from "@velmora/protocol/settings";
import { NOT_TEMPORARY_SQL } from "../../sessions/temporary.ts";
import { me, mySignIn } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

export const prefsHandlers: HandlerFamily = (services) => {
  const { prefs, sessionAccess, broadcasts } = services;

  const change = async (
    [topic]: SettingsPath,
    context: CallContext,
    write: (userId: string) => UserPrefs,
  ) => {
    // Looks at the first element alone, so deeper paths are covered too, and runs before anything
    // is written.
    if (topic === "connectors") {
      const message = "Connectors are changed in Customize › Connectors.";
      throw appError("forbidden", message);
    }
    const { id: userId } = me(context);
    const changed = write(userId);
    broadcasts.emitToUser(userId, "prefs.changed", changed);
    // Awaited, so the caller gets the answer after access to the sessions has been adjusted.
    if (topic === "remoteControl") await sessionAccess.syncRemoteAccess(userId);
    if (topic === "plugins") broadcasts.emitToUser(userId, "extensions.changed", {});
    return changed;
  };

  return {
    "prefs.get": (_input, context) => prefs.get(me(context).id),

    "prefs.set": ({ path, value }, context) =>
      change(path, context, (userId) => {
        const changed = prefs.set(userId, path, value);
        // Has to happen inside the write, before `syncRemoteAccess` runs: by then the older
        // sessions must already belong to this sign-in, or its own device would lose them too.
        if (path[0] === "remoteControl" && !changed.remoteControl) {
          keepForSignIn(services, userId, mySignIn(context).sessionId);
        }
        return changed;
      }),

    "prefs.reset": ({ path }, context) =>
      change(path, context, (userId) => prefs.reset(userId, path)),
  };
};

/** The device that closes its person's sessions to the others must not lose the older ones itself. */
function keepForSignIn({ database }: Services, userId: string, signInId: string): void {
  // Touches just the sessions without an `originClient`, so those that belong to a device keep it,
  // and a repeated run doesn't move them. Child sessions and temporary ones are left out.
  database.run(
    `UPDATE sessions SET overrides = json_set(overrides, '$.originClient', ?2)
      WHERE user_id = ?1 AND parent_session_id IS NULL AND ${NOT_TEMPORARY_SQL}
        AND overrides ->> '$.originClient' IS NULL`,
    userId,
    signInId,
  );
}
