import type { AppContract } from "@velmora/protocol/rpc/contract";
import type { RpcCallContext, RpcHandlers } from "@velmora/protocol/rpc/serve-rpc";
import type { Connection } from "./clients/connection.ts";
import type { Services } from "./services.ts";

interface ServedConnection {
  readonly connection: Connection;
}

/** Who calls, and the signal that fires when the call is cancelled or its caller gone. */
export type CallContext = RpcCallContext<ServedConnection>;

export type BackendHandlers = RpcHandlers<AppContract, ServedConnection>;

/**
 * The handlers of some procedures. It is called once every service is built; the access guard
 * stands before each handler, so one that isn't public always has a signed-in caller.
 */
export type HandlerFamily = (services: Services) => Partial<BackendHandlers>;
