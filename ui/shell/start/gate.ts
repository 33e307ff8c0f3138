/** Who is in front of this window, and what it therefore shows: one state, changed here alone. */
import type { AuthStatus, ScreenLockStatus, UserSummary } from "@velmora/protocol/accounts";
import type { LinkProblem } from "@velmora/protocol/connection";
import { toast } from "sonner";
import { create } from "zustand";
import {
  isSwitchingConnection,
  setHasIdentityProviders,
  setLocalMode,
  setPasskeysAllowed,
} from "../../client/auth-flags.ts";
import { localSignIn } from "../../client/auth-flows.ts";
import { desktopBridge } from "../../client/platform.ts";
import { queryClient } from "../../client/query-client.ts";
import { queryKeys } from "../../client/query-keys.ts";
import { onLocked, onSignedOut, rpcClient } from "../../client/rpc-client.ts";
import { clearServerUpdating, serverUpdatingToastId } from "../../client/server-updating.ts";
import { getTransport } from "../../client/transport/get-transport.ts";
import { unlocked } from "../../client/window-signals.ts";
import {
  gateStateForUser,
  gateStateFromStatus,
  inviteTokenFromHash,
  type StartGateState,
} from "./gate-state.ts";

export interface Gate {
  readonly state: StartGateState;
  /** How people sign in here; null until the backend has said so. */
  readonly status: AuthStatus | null;
  readonly lock: ScreenLockStatus | null;
  /** Where the desktop app's backend runs; null in a browser. */
  readonly connection: {
    readonly mode: "local" | "server" | null;
    readonly serverUrl: string | null;
  } | null;
  /** The person wants another one. */
  readonly changingConnection: boolean;
  /** Why the desktop app doesn't reach its backend. */
  readonly problem: LinkProblem | null;
}

export const useGate = create<Gate>()(() => ({
  state: { name: "loading" },
  status: null,
  lock: null,
  connection: null,
  changingConnection: false,
  problem: null,
}));

const { getState: gate, setState: change } = useGate;

export const changeConnection = () => change({ changingConnection: true });

export const show = (name: "login" | "signup" | "pending" | "inviteCode") =>
  change({ state: { name } });

export const signedIn = (user: UserSummary) => enter(gateStateForUser(user));

/** The backend takes the new password's sign-in only once it was handed over again. */
export function passwordChanged(): void {
  desktopBridge?.session.relink().catch(() => {});
  void lookWhoIsHere();
}

/** Follows the backend for as long as the window is open. Returns the function that ends it. */
export function openGate(): () => void {
  const stops = [
    rpcClient.on("lock.changed", lockChanged),
    rpcClient.on("auth.signedOut", signedOut),
    onSignedOut(signedOut),
    onLocked(() => void lookAtLock()),
    getTransport().onReconnect(() => void reconnected()),
    desktopBridge?.connection.onProblem((problem) => change({ problem })),
  ];
  void start();
  return () => {
    for (const stop of stops) stop?.();
  };
}

async function start(): Promise<void> {
  if (desktopBridge) {
    const { connection } = desktopBridge;
    const [choice, problem] = await Promise.all([connection.get(), connection.problem()]);
    change({ connection: choice, problem });
    if (choice.mode === null) {
      change({ state: { name: "connection" } });
      return;
    }
  }
  await lookWhoIsHere();
}

let looking: Promise<void> | null = null;

/** Asks until there is an answer; whoever asks meanwhile gets the same one. */
function lookWhoIsHere(): Promise<void> {
  looking ??= (async () => {
    for (let wait = 500; !(await checkStatus()); wait = Math.min(2 * wait, 10_000))
      await new Promise((resolve) => setTimeout(resolve, wait));
  })().finally(() => {
    looking = null;
  });
  return looking;
}

/** Whether the backend told who is here. */
async function checkStatus(): Promise<boolean> {
  try {
    const status = await rpcClient.call("auth.status", {});
    setLocalMode(status.local);
    setHasIdentityProviders(status.oidc.length > 0);
    setPasskeysAllowed(!status.passwordOnly);
    change({ status });
    if (status.local) lockChanged(await rpcClient.call("lock.status", {}));
    enter(await stateFrom(status));
    return true;
  } catch {
    return false;
  }
}

async function stateFrom(status: AuthStatus): Promise<StartGateState> {
  if (status.local && !status.user && !status.setupRequired) {
    try {
      return gateStateForUser(await localSignIn());
    } catch {
      // Then the sign-in screen offers another way.
    }
  }
  return gateStateFromStatus(status, inviteTokenFromHash(location.hash));
}

function enter(state: StartGateState): void {
  if (state.name === "app") {
    queryClient.setQueryData(queryKeys.account, state.user);
    if (inviteTokenFromHash(location.hash)) history.replaceState(history.state, "", "#/");
    // Signed in anew without having left: what was refused meanwhile is asked again.
    if (gate().state.name === "app") void queryClient.invalidateQueries();
  }
  change({ state });
}

function signedOut(): void {
  const { state, status } = gate();
  // Nobody is signed in on the other screens, and a late refusal must not close a half-filled form.
  const isIn = state.name === "app" || state.name === "changePassword";
  if (!isIn || isSwitchingConnection()) return;
  desktopBridge?.session.clear().catch(() => {});
  if (status?.local) void lookWhoIsHere();
  else show("login");
}

/** A backend that starts again with a lock starts locked, and tells nobody. */
async function reconnected(): Promise<void> {
  await lookAtLock();
  if (gate().state.name !== "app") return;
  clearServerUpdating();
  toast.dismiss(serverUpdatingToastId);
  void queryClient.invalidateQueries();
}

async function lookAtLock(): Promise<void> {
  if (!gate().status?.local) return;
  try {
    lockChanged(await rpcClient.call("lock.status", {}));
  } catch {
    // The connection is gone again: the next one looks.
  }
}

function lockChanged(lock: ScreenLockStatus): void {
  const wasLocked = gate().lock?.locked;
  change({ lock });
  if (!wasLocked || lock.locked) return;
  void queryClient.invalidateQueries();
  unlocked.emit();
}
