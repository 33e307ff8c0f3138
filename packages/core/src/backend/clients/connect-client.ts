import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import type { AuthInfo } from "../../accounts/account-service.ts";
import type { ClientInfo } from "../../accounts/client-info.ts";
import type { BackendHandlers } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { Connection } from "./connection.ts";
import { letGoOfMirrors } from "./mirrored-sessions.ts";

export interface ClientOptions {
  readonly client: ClientInfo;
  /** Of the sign-in that the client already has. */
  readonly token?: string | undefined;
  /** Of the page that the client runs in. */
  readonly origin?: string | undefined;
  /** How much of what was sent still waits here for the client, where the transport knows it. */
  readonly unsentBytes?: (() => number) | undefined;
  /** Called at once, and whenever somebody signs in or out. */
  readonly onSignIn?: ((isSignedIn: boolean) => void) | undefined;
}

/** Serves the backend to one client. Returns the function that ends the connection. */
export function connectClient(
  services: Services,
  handlers: Partial<BackendHandlers>,
  transport: MessageTransport,
  { client, token, origin, unsentBytes, onSignIn }: ClientOptions,
): () => void {
  const { connections, platform } = services;
  const connection: Connection = new Connection({
    transport,
    handlers,
    client,
    origin: origin ?? null,
    auth: token ? signInOf(token, client, services) : null,
    onUnexpectedError: (procedure, error) =>
      platform.logger.error(`rpc ${procedure} failed`, error),
    onPersonLeft: () => {
      services.terminals.detachAll(connection);
      services.dictation.dropAll(connection);
    },
    unsentBytes,
    onSignIn,
  });
  connections.add(connection);
  return () => {
    connection.rpc.close();
    if (!connections.delete(connection)) return;
    services.temporaryChats.connectionClosed(connection);
    services.terminals.detachAll(connection);
    services.dictation.dropAll(connection);
    for (const sessionId of connection.subscriptions) services.coop.sendPresence(sessionId);
    letGoOfMirrors(connection, services).catch((error) =>
      platform.logger.error("letting go of joined sessions failed", error),
    );
  };
}

/**
 * A sign-in counts only where it was made for: one of this computer's windows lets nobody in over
 * the network, and the browser extension has its own.
 */
function signInOf(token: string, client: ClientInfo, services: Services): AuthInfo | null {
  const { accounts, platform } = services;
  try {
    const auth = accounts.authenticate(token);
    if (client.network && !auth?.fromNetwork) return null;
    if (client.clientKind === "extension" && auth?.clientKind !== "extension") return null;
    return auth;
  } catch (error) {
    platform.logger.error("checking a sign-in failed", error);
    return null;
  }
}
