/*
 * Wraps the general secret store for the keys of shared sessions. A failed read or write is
 * rethrown as a "secret_store" error that says which store failed and why.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { messageOf } from "../../message-of.ts";
import type { Services } from "../services.ts";

/** The keys of shared sessions. Without them nobody can join, so people are told what went wrong. */
export interface CoopSecrets {
  get(id: string): Promise<string | undefined>;
  set(id: string, value: string): Promise<void>;
  delete(id: string): void;
}

export function coopSecrets({ secrets, platform }: Services): CoopSecrets {
  const unusable =
    platform.surface === "web"
      ? "The server couldn’t use its secret store"
      : "Velmora couldn’t use this computer’s protected storage";
  // Returning never keeps the result type of the calls that it catches for.
  const refuse = (error: unknown): never => {
    const reason = messageOf(error);
    throw appError("secret_store", `${unusable} for co-op’s keys: ${reason}`);
  };
  return {
    get: (id) => secrets.get(id).catch(refuse),
    set: async (id, value) => {
      // Waits for the store, so a caller that continues knows the key was written.
      await secrets.set({ id, label: "Co-op", kind: "token", value }).catch(refuse);
    },
    delete: (id) => secrets.delete(id),
  };
}
