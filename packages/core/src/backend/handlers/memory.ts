/*
 * Gives people access to their own memories: each call passes the caller's id along, so the id of
 * an entry alone isn't enough to reach it. Calls that may run the model or edit go through
 * memoryErrors, while reading and deleting use the repository directly.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { memoryErrors } from "../error-wrappers.ts";
import { me } from "../handler-checks.ts";
import type { HandlerFamily } from "../handler-family.ts";

export const memoryHandlers: HandlerFamily = ({ memory, broadcasts }) => ({
  "memory.list": (_input, context) => ({ entries: memory.repo.list(me(context).id) }),

  "memory.get": ({ id }, context) => memory.repo.get(me(context).id, id) ?? gone(),

  "memory.delete": ({ id }, context) => {
    const { id: userId } = me(context);
    // Throws when nothing was deleted, so the windows hear of real changes only.
    if (!memory.repo.delete(userId, id)) gone();
    broadcasts.emitToUser(userId, "memory.changed", {});
    return { ok: true };
  },

  "memory.instruct": ({ text, entryId, section, model }, context) =>
    memoryErrors(async () => ({
      changes: await memory.instruct(me(context).id, text, { id: entryId, section }, { model }),
    })),

  "memory.update": ({ id, section, ...edit }, context) =>
    memoryErrors(() => memory.edit(me(context).id, { id, section }, edit)),

  "memory.import": ({ text, model }, context) =>
    memoryErrors(async () => ({ changes: await memory.import(me(context).id, text, { model }) })),
});

/**
 * Being a const, it is set after the handlers are defined, which works because they use it only
 * when called.
 */
const gone = (): never => {
  throw appError("not_found", "That memory no longer exists.");
};
