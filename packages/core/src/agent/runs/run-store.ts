import type { TurnRepo } from "../turn/turn-options.ts";

/**
 * The store as one run may use it. A run that was stopped can hang in a tool and come back when the
 * session has long gone on, and what it writes then would move the branch under the next turn.
 */
export function runStore(repo: TurnRepo, isCurrent: () => boolean): TurnRepo {
  // The store does its work before it first waits, so the check still holds when it writes.
  const write = <Result>(change: () => Promise<Result>) =>
    isCurrent() ? change() : Promise.reject(new Error("This run was let go."));
  return {
    getRow: (id) => repo.getRow(id),
    insertMessage: (message) => write(() => repo.insertMessage(message)),
    updateMessage: (id, patch) => write(() => repo.updateMessage(id, patch)),
    update: (id, patch) => write(() => repo.update(id, patch)),
    reparent: (id, parentId) => write(() => repo.reparent(id, parentId)),
    deleteMessage: (id) => write(() => repo.deleteMessage(id)),
  };
}
