import type { UserSummary } from "@velmora/protocol/accounts";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { MessageTransport } from "@velmora/protocol/rpc/jsonrpc";
import { type RpcServerHandle, serveRpc } from "@velmora/protocol/rpc/serve-rpc";
import type { AuthInfo } from "../../accounts/account-service.ts";
import type { ClientInfo } from "../../accounts/client-info.ts";
import type { BackendHandlers } from "../handler-family.ts";

/** One start of a phone app. */
export interface PhoneLaunch {
  /** The account and the app's installation. */
  readonly key: string;
  readonly id: string;
}

export interface ConnectionOptions {
  readonly transport: MessageTransport;
  readonly handlers: Partial<BackendHandlers>;
  readonly client: ClientInfo;
  readonly auth: AuthInfo | null;
  readonly origin: string | null;
  readonly onUnexpectedError: (procedure: string, error: unknown) => void;
  /** The client is no longer the account's that it was. */
  readonly onPersonLeft: () => void;
  readonly unsentBytes?: (() => number) | undefined;
  readonly onSignIn?: ((isSignedIn: boolean) => void) | undefined;
}

/** A client that reads never has so much waiting for it, except for a moment. */
const MUCH_UNSENT = 1024 * 1024;

/** One client: a window, a phone, a browser's side panel. */
export class Connection {
  readonly client: ClientInfo;
  /** Of the page that the client runs in, where the transport knows it. */
  readonly origin: string | null;
  readonly rpc: RpcServerHandle<AppContract>;
  /** The sessions whose events the client receives. */
  readonly subscriptions = new Set<string>();
  deviceId: string | null;
  launch: PhoneLaunch | null = null;
  #auth: AuthInfo | null;
  readonly #onPersonLeft: () => void;
  readonly #unsentBytes: () => number;
  readonly #onSignIn: (isSignedIn: boolean) => void;

  constructor(options: ConnectionOptions) {
    const { transport, handlers, onUnexpectedError } = options;
    this.client = options.client;
    this.origin = options.origin;
    this.deviceId = options.client.deviceId ?? null;
    this.#auth = options.auth;
    this.#onPersonLeft = options.onPersonLeft;
    this.#unsentBytes = options.unsentBytes ?? (() => 0);
    this.#onSignIn = options.onSignIn ?? (() => {});
    this.#onSignIn(this.#auth !== null);
    const context = { connection: this };
    this.rpc = serveRpc({ contract, handlers, transport, context, onUnexpectedError });
  }

  /** The client's sign-in, or null. */
  get auth(): AuthInfo | null {
    return this.#auth;
  }

  /** The client doesn't take what it is sent as fast as it comes. */
  get isBehind(): boolean {
    return this.#unsentBytes() > MUCH_UNSENT;
  }

  signedIn(auth: AuthInfo | null): void {
    const before = this.#auth?.user.id;
    this.#auth = auth;
    this.#onSignIn(auth !== null);
    if (before !== auth?.user.id) this.#personLeft();
  }

  /** The client stays connected, and may sign in again. */
  signedOut(): void {
    this.#auth = null;
    this.#onSignIn(false);
    this.#personLeft();
    this.rpc.emit("auth.signedOut", {});
  }

  /** The account's name, role or the like changed: the next call is judged by the new one. */
  accountChanged(user: UserSummary): void {
    if (this.#auth?.user.id === user.id) this.#auth = { ...this.#auth, user };
  }

  /** What the client followed may be for that person alone. */
  #personLeft(): void {
    this.subscriptions.clear();
    this.#onPersonLeft();
  }
}

export function isAdmin({ auth }: Connection): boolean {
  return auth?.user.role === "admin";
}

export function isOf(userId: string): (connection: Connection) => boolean {
  return ({ auth }) => auth?.user.id === userId;
}

export const isAnyone = (): boolean => true;
