import type { PersonalConnector, PersonalConnectorInput } from "@velmora/protocol/mcp";
import type { z } from "zod";
import { applyLendingChange } from "../../../client/apply-lending-change.ts";
import { isPrivateHost } from "../../../client/is-private-host.ts";
import { openSignInPage } from "../../../client/open-sign-in-page.ts";
import { queryClient } from "../../../client/query-client.ts";
import { queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { toastError } from "../../../client/toast-error.ts";

/** Under which the person's own connectors are kept in the window. */
export const PERSONAL_CONNECTORS_KEY = ["connectors.list"];

export function refreshPersonalConnectors(): void {
  for (const queryKey of [PERSONAL_CONNECTORS_KEY, queryKeys.mcp])
    void queryClient.invalidateQueries({ queryKey });
}

/** As a form sends it; what is left out gets its default. */
export type PersonalInput = z.input<typeof PersonalConnectorInput>;

/** Lets the server run the program, or reach the address, through this computer if it needs that. */
export async function lendConnector(connector: PersonalConnector): Promise<void> {
  const { id, name, type, command, args, url, envKeys } = connector;
  if (type === "stdio") {
    const program = { name, command, args, envKeys };
    await applyLendingChange({ kind: "connector", id, ...program, allowed: true });
  } else if (url && isPrivateHost(url)) {
    const baseUrl = new URL(url).origin;
    await applyLendingChange({ kind: "http", id, baseUrl, allowed: true });
  }
}

export const stopLending = ({ id, name, type }: PersonalConnector) =>
  applyLendingChange(
    type === "stdio"
      ? { kind: "connector", id, name, args: [], envKeys: [], allowed: false }
      : { kind: "http", id, allowed: false },
  );

export async function signInPersonalConnector(id: string): Promise<void> {
  try {
    const { url } = await rpcClient.call("connectors.signIn", { id });
    openSignInPage(url);
  } catch (error) {
    toastError(error);
  }
}
