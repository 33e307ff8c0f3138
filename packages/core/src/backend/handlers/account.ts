/*
 * Serves what people do with their own account: profile, password, sign-ins, passkeys, identities
 * and devices. The user id comes from the caller's connection and not from the input, so an id in
 * the input is looked up for that person. Where a sign-in ends, it is first revoked in the
 * accounts and then signInsEnded is told which connections that concerns. Changes to the profile
 * or password are announced afterwards.
 */
import type { DeviceSummary } from "@velmora/protocol/accounts";
import { toDeviceSummary } from "../../accounts/device-repo.ts";
import { announceAccount } from "../clients/account-changes.ts";
import { isOf } from "../clients/connection.ts";
import { me, mySignIn } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import { phoneAddresses } from "../network/phone-addresses.ts";
import { ownBlobsOnly } from "../sessions/message-checks.ts";

export const accountHandlers: HandlerFamily = (services) => {
  const { accounts, passkeys, oidc, terminalSignIns, devices, deviceLinks } = services;
  const { connections, broadcasts } = services;

  const devicesOf = ({ connection }: CallContext, userId: string): DeviceSummary[] => {
    const inUse = new Set([...connections].filter(isOf(userId)).map(({ deviceId }) => deviceId));
    // A device is online if one of the person's connections has registered as it, or if it holds a
    // link. A linked browser without a registered connection thus counts too.
    const isOnline = (id: string) => inUse.has(id) || deviceLinks.info(userId, id) !== null;
    return devices.list(userId, connection.deviceId, isOnline).map((device) => {
      const link = deviceLinks.info(userId, device.id);
      return link ? { ...device, services: [...link.services], lending: link.lending } : device;
    });
  };

  return {
    "account.get": (_input, context) => accounts.get(me(context).id),

    "account.update": async (change, context) => {
      // Whoever sees the person would see the picture.
      if (change.avatar) await ownBlobsOnly(services, { blob: change.avatar }, context);
      // Reached only after the picture has passed its check, so a refused one leaves the name in
      // the same change unsaved as well.
      const user = accounts.update(me(context).id, change);
      announceAccount(services, user);
      return user;
    },

    "account.changePassword": async ({ current, next }, context) => {
      const { user, sessionId } = mySignIn(context);
      await accounts.changePassword(user.id, current, next, sessionId);
      // Runs once the change has succeeded; a wrong current password throws above and signs nobody
      // out. With sign-ins A and B, a change made from A ends B and keeps A.
      broadcasts.signInsEnded((ended, userId) => userId === user.id && ended !== sessionId);
      announceAccount(services, accounts.get(user.id));
      return { ok: true };
    },

    "account.sessions": (_input, context) => {
      const { user, sessionId } = mySignIn(context);
      return accounts.listSessions(user.id, sessionId);
    },

    "account.revokeSession": ({ id }, context) => {
      const { id: userId } = me(context);
      accounts.revokeSession(userId, id);
      // Compares the owner too, so an id that belongs to somebody else's sign-in closes none of
      // their connections.
      broadcasts.signInsEnded((ended, of) => ended === id && of === userId);
      return { ok: true };
    },

    "account.logoutEverywhere": (_input, context) => {
      const { id: userId } = me(context);
      accounts.revokeAll(userId);
      broadcasts.signInsEnded((_ended, of) => of === userId);
      return { ok: true };
    },

    "account.passkeys": (_input, context) => passkeys.list(me(context).id),

    "account.removePasskey": ({ id }, context) => {
      passkeys.remove(me(context).id, id);
      return { ok: true };
    },

    "account.identities": (_input, context) => oidc.identities(me(context).id),

    "account.removeIdentity": ({ id }, context) => {
      oidc.removeIdentity(me(context).id, id);
      return { ok: true };
    },

    "account.pairStart": (_input, context) => {
      const { client, origin } = context.connection;
      const addresses = phoneAddresses(services, origin);
      return terminalSignIns.startApproved(mySignIn(context), client, addresses);
    },

    "account.devices": (_input, context) => devicesOf(context, me(context).id),

    "account.removeDevice": ({ id }, context) => {
      const { id: userId } = me(context);
      // Removing comes first because it answers which sign-in belonged to the device. Without one,
      // the device loses its entry and its link, and no sign-in ends.
      const { signInId } = devices.remove(userId, id);
      if (signInId !== null) {
        accounts.revokeSession(userId, signInId);
        broadcasts.signInsEnded((ended, of) => ended === signInId && of === userId);
      }
      deviceLinks.close(userId, id);
      broadcasts.emitToUser(userId, "devices.changed", {});
      return { ok: true };
    },

    "devices.register": (device, context) => {
      const row = devices.register(me(context).id, device);
      // devicesOf reads this id, both to see which devices are in use and to mark the current one.
      // Without it the device would look offline unless it had a link.
      context.connection.deviceId = row.id;
      // The row's own id is passed as the current device, since the device that registers is the
      // one that asks.
      return toDeviceSummary(row, row.id, true);
    },
  };
};
