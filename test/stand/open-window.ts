/*
 * Connects a checked client straight to the backend through a pair of transports. The token and
 * client info given here are what the backend is told about the caller, and whoever opens a window
 * has to close it.
 */
import type { ClientInfo } from "@velmora/core/accounts/client-info";
import type { Backend } from "@velmora/core/backend/create-backend";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { checkedClient } from "@velmora/testkit/checked-client";
import { transportPair } from "@velmora/testkit/transport-pair";

export type Window = RpcClientInterface<AppContract>;

/** Calls the backend as a person's window does, without a page. */
export function openWindow(
  backend: Backend,
  { token, client = { clientKind: "web" } }: { token?: string; client?: ClientInfo } = {},
): Window {
  const { client: here, server } = transportPair();
  const end = backend.connect(server, { client, token });
  const window = checkedClient(contract, here);
  return {
    ...window,
    // Comes after the spread to replace the client's own `close`, so that one call ends both
    // sides.
    close: () => {
      window.close();
      end();
    },
  };
}
