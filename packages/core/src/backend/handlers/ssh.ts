import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

/** The computers that people reach over SSH. */
export const sshHandlers: HandlerFamily = ({ prefs, secrets, sshPrompts }) => ({
  "ssh.list": (_input, context) => {
    const { id: userId } = me(context);
    return prefs.get(userId).ssh.connections.map((connection) => ({
      ...connection,
      passwordSaved: secrets.has(`ssh-user-${userId}-${connection.id}`),
    }));
  },

  "ssh.answer": (answer, context) => {
    if (sshPrompts.answer(me(context).id, answer)) return { ok: true };
    throw appError("not_waiting", "That question was already answered.");
  },
});
