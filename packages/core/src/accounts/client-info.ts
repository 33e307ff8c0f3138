import type { ClientKind } from "@velmora/protocol/accounts";

/** Who calls, as the backend saw it. */
export interface ClientInfo {
  readonly clientKind: ClientKind;
  readonly deviceId?: string | null | undefined;
  readonly userAgent?: string | undefined;
  /**
   * Empty or absent for this computer's own windows. An address is what marks a sign-in as one from
   * the network, which ends when sharing does, so every way to sign in has to pass it on.
   */
  readonly ip?: string | undefined;
  /** The connection came through the local-network share. */
  readonly network?: boolean | undefined;
}
