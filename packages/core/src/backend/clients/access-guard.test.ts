/*
 * Puts a stub handler behind the guard for each procedure in the contract and checks, caller by
 * caller, which ones run and which are refused with what code. Each table row holds a caller and a
 * rule that predicts the answer from the procedure's name; answers() builds a connection for that
 * caller, makes all the calls and returns a map from name to outcome. The two maps are compared
 * whole, so a procedure that is wrongly open fails the test just as one that is wrongly closed.
 */
import type { ClientKind, UserSummary } from "@velmora/protocol/accounts";
import {
  ADMIN_PROCEDURES,
  extensionMayCall,
  NOT_OVER_NETWORK,
  PUBLIC_PROCEDURES,
} from "@velmora/protocol/rpc/access";
import { contract } from "@velmora/protocol/rpc/contract";
import { transportPair } from "@velmora/testkit/transport-pair";
import { expect, test } from "vitest";
import type { BackendHandlers, CallContext } from "../handler-family.ts";
import type { Services } from "../services.ts";
import { guardHandlers } from "./access-guard.ts";
import { Connection } from "./connection.ts";

/**
 * Without a role nobody is signed in, and mustChangePassword then has no effect.
 */
interface Caller {
  readonly role?: UserSummary["role"];
  readonly mustChangePassword?: boolean;
  readonly kind?: ClientKind;
  readonly network?: boolean;
  readonly locked?: boolean;
}

type AnyCall = (input: object, context: CallContext) => Promise<unknown>;

const procedures = Object.keys(contract.procedures);
const isAdminOnly = (name: string) => ADMIN_PROCEDURES.has(name);
const isPublic = (name: string) => PUBLIC_PROCEDURES.has(name);

/** How each procedure answers the caller: "ran", or the code of the refusal. */
async function answers({ role, kind = "desktop", network, locked = false, ...user }: Caller) {
  const connection = new Connection({
    transport: transportPair().server,
    handlers: {},
    client: { clientKind: kind, network },
    auth: role
      ? {
          user: { id: "ada", role, mustChangePassword: false, ...user } as UserSummary,
          sessionId: "sign-in",
          fromNetwork: network ?? false,
          clientKind: kind,
        }
      : null,
    origin: null,
    onUnexpectedError: () => {},
    onPersonLeft: () => {},
  });
  // The calls pass an empty input, which names no session, so mirroredSession answers null and
  // each call that is let through ends at its stub.
  const services = {
    platform: { surface: "desktop" },
    screenLock: { locked },
    coopGateway: { owns: () => false },
  } as unknown as Services;
  const handlers = Object.fromEntries(procedures.map((name) => [name, () => "ran"]));
  const guarded = guardHandlers(handlers as unknown as BackendHandlers, services);
  const context: CallContext = { connection, signal: new AbortController().signal };
  const calls = Object.entries<AnyCall>(guarded as never).map(async ([name, call]) => [
    name,
    await call({}, context).catch(({ data }) => data.code),
  ]);
  return Object.fromEntries(await Promise.all(calls));
}

// The locked row expects what is public to run, though the guard asks LOCKED_PROCEDURES: for the
// contract's procedures the two sets have to agree. On the network row the lock is set but changes
// nothing, as the guard applies it only to clients that aren't on the network.
test.each<[string, Caller, (name: string) => string]>([
  ["nobody", {}, (name) => (isPublic(name) ? "ran" : "unauthenticated")],
  ["a person", { role: "user" }, (name) => (isAdminOnly(name) ? "forbidden" : "ran")],
  ["an admin", { role: "admin" }, () => "ran"],
  [
    "a locked window",
    { role: "admin", locked: true },
    (name) => (isPublic(name) ? "ran" : "locked"),
  ],
  [
    "a device on the network, whatever the lock says",
    { role: "admin", network: true, locked: true },
    (name) => (NOT_OVER_NETWORK.has(name) ? "forbidden" : "ran"),
  ],
  [
    "the browser extension",
    { role: "admin", kind: "extension" },
    (name) => (isPublic(name) || extensionMayCall(name) ? "ran" : "forbidden"),
  ],
  [
    "a person with a temporary password",
    { role: "user", mustChangePassword: true },
    (name) =>
      isPublic(name) || /^(account\..*|auth\.logout|prefs\.get)$/.test(name)
        ? "ran"
        : "password_change_required",
  ],
])("%s can call what their access allows", async (_who, caller, expected) => {
  const wanted = Object.fromEntries(procedures.map((name) => [name, expected(name)]));
  expect(await answers(caller)).toEqual(wanted);
});
