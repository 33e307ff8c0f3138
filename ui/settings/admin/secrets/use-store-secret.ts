/*
 * Backs both the add and the rotate dialog, giving them one store call with its saving flag and
 * error.
 */
import type { contract } from "@velmora/protocol/rpc/contract";
import type { CallInput } from "@velmora/protocol/rpc/jsonrpc";
import { useState } from "react";
import { toast } from "sonner";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useActionError } from "../../../client/use-action-error.ts";

/** Stores a secret's value; `done` is called once the list shows it. */
export function useStoreSecret(done: () => void) {
  const [saving, setSaving] = useState(false);
  const { error, run } = useActionError();
  const store = async (secret: CallInput<typeof contract, "secrets.set">, success: string) => {
    setSaving(true);
    // The reload is awaited inside the action, so `saving` stays true until the list has been read
    // again. A falsy result means failure: no toast, no `done`, and the dialog stays open.
    const stored = await run(async () => {
      await rpcClient.call("secrets.set", secret);
      await queryClient.invalidateQueries({ queryKey: queryKeys.secrets });
    });
    setSaving(false);
    if (!stored) return;
    toast.success(success);
    done();
  };
  return { saving, error, store };
}
