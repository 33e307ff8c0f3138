import type { PersonalConnector } from "@velmora/protocol/mcp";
import { useState } from "react";
import { rpcClient } from "../../../client/rpc-client.ts";
import {
  lendConnector,
  type PersonalInput,
  refreshPersonalConnectors,
} from "./personal-connector-actions.ts";

/**
 * Saves a connector of the person's own from a form. Lending it to the server can fail once it is
 * saved: the next try then changes the saved one instead of adding a second.
 */
export function useOwnConnector(existing?: PersonalConnector) {
  const [saved, setSaved] = useState(existing);

  const save = async (input: PersonalInput, lend: boolean): Promise<PersonalConnector> => {
    try {
      const connector = await rpcClient.call("connectors.save", { ...input, id: saved?.id });
      setSaved(connector);
      if (lend) await lendConnector(connector);
      return connector;
    } finally {
      refreshPersonalConnectors();
    }
  };

  /** Takes back what an earlier try saved, when the form ends up saving something else. */
  const discard = async () => {
    if (!saved) return;
    await rpcClient.call("connectors.remove", { id: saved.id });
    setSaved(undefined);
    refreshPersonalConnectors();
  };

  return { saved, save, discard };
}
