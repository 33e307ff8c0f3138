/*
 * Manages each person's SSH connections, answers the questions that connecting raises, and opens
 * folders on remote hosts. Connections live in the person's prefs and passwords among the secrets,
 * under an id made from person and connection; a view joins the two but tells only whether a
 * password is saved. Changes to the list go through keepConnections, so that storing, dropping old
 * access and telling the windows stay together. Calls that reach a host pass on the device that
 * the caller sits at.
 */
import { randomUUID } from "node:crypto";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { SshConnection, SshConnectionView } from "@velmora/protocol/ssh";
import { strings } from "../../loose-values.ts";
import { sshSecretId } from "../../workspaces/ssh/ssh-access.ts";
import { sshConfigHosts } from "../../workspaces/ssh/ssh-config-hosts.ts";
import { callerDevice } from "../clients/caller-device.ts";
import { sendWorkspaces } from "../clients/send-workspaces.ts";
import { workspaceErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { CallContext, HandlerFamily } from "../handler-family.ts";
import type { Services } from "../services.ts";

/** The computers that people reach over SSH. */
export const sshHandlers: HandlerFamily = (services) => {
  const { platform, prefs, secrets, sshPrompts, sshAccess, workspaces, deviceLinks } = services;
  const deviceFor = (context: CallContext) => callerDevice(services, context, "ssh");

  /** On a server, connections are those of the computer that the caller sits at. */
  const managingDevice = (context: CallContext) => {
    const device = deviceFor(context);
    // In the desktop app no device is a valid result and is passed on as undefined. On other
    // surfaces a device is required.
    if (platform.surface === "desktop" || device !== undefined) return device;
    throw appError("forbidden", "SSH connections are managed in the desktop app.");
  };

  const connectionsOf = (userId: string) => prefs.get(userId).ssh.connections;
  const view = (userId: string, connection: SshConnection): SshConnectionView => ({
    ...connection,
    passwordSaved: secrets.has(sshSecretId(userId, connection.id)),
  });

  return {
    "ssh.list": (_input, context) => {
      const { id: userId } = me(context);
      return connectionsOf(userId).map((connection) => view(userId, connection));
    },

    "ssh.save": ({ id, ...input }, context) => {
      // Called for its throw alone, before anything is read or saved.
      managingDevice(context);
      const { id: userId } = me(context);
      const all = connectionsOf(userId);
      const edited = all.find((connection) => connection.id === id);
      // If the id matches nothing, `edited` is undefined and all connections remain to be
      // compared. An edited one is left out, so that it can be saved with its host unchanged.
      const others = all.filter((connection) => connection !== edited);
      const host = input.host.toLowerCase();
      if (others.some((other) => other.host.toLowerCase() === host)) {
        throw appError("conflict", `${input.host} is already one of your connections.`);
      }
      // An existing id is kept, because the saved password is found by it. An unknown id from the
      // caller gives way to a new one.
      const saved = { ...input, id: edited?.id ?? randomUUID() };
      keepConnections(services, userId, [...others, saved]);
      return view(userId, saved);
    },

    "ssh.remove": ({ id }, context) => {
      const { id: userId } = me(context);
      secrets.delete(sshSecretId(userId, id));
      // An id that matches no connection leaves the list as it was, yet the list is still stored
      // and announced.
      const others = connectionsOf(userId).filter((connection) => connection.id !== id);
      keepConnections(services, userId, others);
      return { ok: true };
    },

    "ssh.forgetPassword": ({ id }, context) => {
      const { id: userId } = me(context);
      secrets.delete(sshSecretId(userId, id));
      // Names only the person, so this is not limited to the one connection.
      sshAccess.forget(userId);
      return { ok: true };
    },

    "ssh.test": (input, context) => sshAccess.test(me(context).id, input, managingDevice(context)),

    "ssh.answer": (answer, context) => {
      // A false result stands for a question that is already answered as well as for one put to
      // somebody else, and the error is the same.
      if (sshPrompts.answer(me(context).id, answer)) return { ok: true };
      throw appError("not_waiting", "That question was already answered.");
    },

    "ssh.browse": ({ host, path }, context) =>
      workspaceErrors(() =>
        workspaces.browseRemote(me(context).id, host, path, deviceFor(context)),
      ),

    "ssh.mkdir": ({ host, parent, name }, context) =>
      workspaceErrors(async () => {
        // Worked out inside the callback, so that a failure here passes through workspaceErrors
        // too.
        const device = deviceFor(context);
        const { id: userId } = me(context);
        return { path: await workspaces.createRemoteFolder(userId, host, parent, name, device) };
      }),

    "workspaces.sshHosts": async (_input, context) => {
      if (platform.surface === "desktop") return sshConfigHosts();
      // Away from the desktop app, the caller's device is asked for its hosts. A missing device
      // and a failed request both end in an empty list.
      const device = deviceFor(context);
      if (device === undefined) return [];
      // They are only suggestions: whoever gets none types the host.
      return deviceLinks
        .request(me(context).id, device, { op: "ssh.hosts" })
        .then(strings, () => []);
    },

    "workspaces.addSsh": async ({ host, path }, context) => {
      const { id: userId } = me(context);
      const added = await workspaceErrors(() =>
        workspaces.addSsh(userId, host, path, deviceFor(context)),
      );
      // Reached only when the folder was added, so a failed attempt sends nothing.
      await sendWorkspaces(services, userId);
      return added;
    },
  };
};

/** The next use of a host connects with the new details. */
function keepConnections(
  { prefs, sshAccess, broadcasts }: Services,
  userId: string,
  connections: readonly SshConnection[],
): void {
  // Returns the changed prefs, which the event below hands to the person's windows.
  const changed = prefs.set(userId, ["ssh", "connections"], connections);
  sshAccess.forget(userId);
  broadcasts.emitToUser(userId, "prefs.changed", changed);
}
