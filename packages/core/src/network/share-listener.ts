import type { UserSummary } from "@velmora/protocol/accounts";
import type { BlobSource } from "@velmora/protocol/blob-http";
import type { Credentials, SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import type { ClientInfo } from "../accounts/client-info.ts";

/** All that other devices reach of the computer that shares itself. */
export interface ShareListener {
  /** Serves a client until the returned function is called. */
  connect(transport: MessageTransport, sender: SocketSender): () => void;
  /** Null for a token that lets nobody in over the network. */
  authenticate(
    token: string,
  ): { readonly user: Pick<UserSummary, "id">; readonly sessionId: string } | null;
  /** Refuses with an `AccountError`. */
  login(credentials: Credentials, client: ClientInfo): Promise<SignedIn>;
  logout(signInId: string): void;
  /** Undefined for a file that isn't there, or not for this person. */
  blobSource(userId: string, sha256: string): Promise<BlobSource | undefined>;
}

export interface SocketSender {
  readonly client: ClientInfo;
  readonly token: string | undefined;
  /** Of the page that opened the socket. */
  readonly origin: string;
  /** How much still waits to be sent to it. */
  readonly unsentBytes: () => number;
  /** Called whenever somebody signs in on the socket, or out. */
  readonly onSignIn: (isSignedIn: boolean) => void;
}
