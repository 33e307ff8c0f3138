/*
 * Wraps each handler so that a call is checked before it does anything. A call that passes goes
 * one of two ways: to the host, when it is about a session on another computer, or to the local
 * handler by way of auditedCall. The checks run from where the client is, through the lock and the
 * sign-in, to what the account may do, and the first that fails throws the error for the caller.
 */
import {
  ADMIN_PROCEDURES,
  extensionMayCall,
  LOCKED_PROCEDURES,
  NOT_OVER_NETWORK,
  PUBLIC_PROCEDURES,
} from "@velmora/protocol/rpc/access";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import type { AuthInfo } from "../../accounts/account-service.ts";
import type { BackendHandlers, CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { auditedCall } from "./audited-call.ts";
import type { Connection } from "./connection.ts";
import { callHost, mirroredSession } from "./mirrored-sessions.ts";

/** What all handlers are, apart from what each takes and answers. */
type AnyHandler = (input: never, context: CallContext) => unknown;

/** Puts the checks that every call has to pass before the handlers. */
export function guardHandlers(
  handlers: Partial<BackendHandlers>,
  services: Services,
): Partial<BackendHandlers> {
  const guarded = Object.entries<AnyHandler>(handlers).map(([procedure, handler]) => [
    procedure,
    async (input: never, context: CallContext) => {
      // The lock is read anew on each call, so handlers that were wrapped earlier follow it too.
      refuseUnlessAllowed(procedure, context.connection, services.screenLock.locked);
      const elsewhere = await mirroredSession(input, context.connection, services);
      if (elsewhere) return callHost(elsewhere, procedure, input, context.connection, services);
      return auditedCall({ procedure, input, context }, () => handler(input, context), services);
    },
  ]);
  // Each procedure keeps the input and the answer of its own handler.
  return Object.fromEntries(guarded) as Partial<BackendHandlers>;
}

/**
 * The network check comes before the public one, so a public procedure that is barred from the
 * network is still refused there. What gets past the sign-in check has an account, which
 * refuseUnlessEntitled relies on.
 */
function refuseUnlessAllowed(procedure: string, connection: Connection, isLocked: boolean): void {
  const { network } = connection.client;
  if (network && NOT_OVER_NETWORK.has(procedure)) {
    throw appError("forbidden", "Only Velmora on the computer you’re connected to can do this.");
  }
  if (isLocked && !network && !LOCKED_PROCEDURES.has(procedure)) {
    throw appError("locked", "Velmora is locked. Unlock it to continue.");
  }
  if (PUBLIC_PROCEDURES.has(procedure)) return;
  if (!connection.auth) throw appError("unauthenticated", "Sign in to continue.");
  refuseUnlessEntitled(procedure, connection.auth);
}

function refuseUnlessEntitled(procedure: string, { user, clientKind }: AuthInfo): void {
  if (user.mustChangePassword && !mayCallBeforeNewPassword(procedure)) {
    throw appError("password_change_required", "Choose a new password to continue.");
  }
  if (ADMIN_PROCEDURES.has(procedure) && user.role !== "admin") {
    throw appError("forbidden", "Only admins can do this.");
  }
  if (clientKind === "extension" && !extensionMayCall(procedure)) {
    throw appError("forbidden", "Open Velmora itself to do this; the browser extension can’t.");
  }
}

/**
 * The dot in the prefix matters: a name that starts with "accounts." doesn't pass.
 */
function mayCallBeforeNewPassword(procedure: string): boolean {
  return (
    procedure.startsWith("account.") || procedure === "auth.logout" || procedure === "prefs.get"
  );
}
