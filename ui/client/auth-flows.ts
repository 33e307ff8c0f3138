/**
 * Signing in, up and out. In a browser the server keeps the sign-in in a cookie, so the page reloads
 * afterwards; the desktop app keeps a token of its own and goes on.
 */
import type { UserSummary } from "@velmora/protocol/accounts";
import type { Connection } from "@velmora/protocol/connection";
import type { Credentials, NewAccount, SignedIn } from "@velmora/protocol/rpc/contract/accounts";
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { toast } from "sonner";
import { isLocalMode, setSwitchingConnection } from "./auth-flags.ts";
import { goToPage, reloadPage } from "./leave-page.ts";
import { desktopBridge } from "./platform.ts";
import { authPost } from "./post-json.ts";
import { rpcClient } from "./rpc-client.ts";
import { signInErrorText } from "./sign-in-errors.ts";

const SIGN_OUT_LIMIT_MS = 5_000;
const clientKind = "desktop";

export async function setUpFirstAccount(
  input: NewAccount & { setupToken?: string },
): Promise<UserSummary> {
  if (desktopBridge)
    return saveDesktopSession(await rpcClient.call("auth.setup", { ...input, clientKind }));
  await authPost("setup", input);
  return reloadPage();
}

/** Gives the computer's own backend its one person. */
export async function setUpLocal(name: string): Promise<UserSummary> {
  return saveDesktopSession(await rpcClient.call("auth.setupLocal", { name, clientKind }));
}

export async function localSignIn(): Promise<UserSummary> {
  return saveDesktopSession(await rpcClient.call("auth.localSignIn", { clientKind }));
}

export async function passwordSignIn(input: Credentials): Promise<UserSummary> {
  if (desktopBridge)
    return saveDesktopSession(await rpcClient.call("auth.login", { ...input, clientKind }));
  await authPost("login", input);
  return reloadPage();
}

export async function checkInvite(invite: string): Promise<void> {
  await rpcClient.call("auth.checkInvite", { invite });
}

export async function acceptInvite(invite: string, input: NewAccount): Promise<UserSummary> {
  if (desktopBridge) {
    const accepted = await rpcClient.call("auth.acceptInvite", { ...input, invite, clientKind });
    return saveDesktopSession(accepted);
  }
  await authPost("invite", { ...input, invite });
  return reloadPage();
}

/** The account waits for an admin's approval, so this signs nobody in. */
export async function requestAccount(input: NewAccount): Promise<void> {
  await rpcClient.call("auth.signup", input);
}

export async function logOut(): Promise<void> {
  if (desktopBridge) {
    await rpcClient.call("auth.logout", {});
    await desktopBridge.session.clear();
    leaveAddress();
  } else {
    await authPost("logout");
    leaveAddress();
    await reloadPage();
  }
}

/** Whoever signs in next may be somebody else, to whom the last person's pages don't exist. */
const leaveAddress = () => location.replace("#/");

/** Back to the question where the app runs. Every window reloads. */
export async function resetConnection(): Promise<void> {
  await leaveConnection(() => desktopBridge?.connection.reset());
}

/** Goes to another server, or to this computer's own backend. Every window reloads. */
export async function switchConnection(choice: Connection): Promise<void> {
  if (choice.mode === "server") await desktopBridge?.connection.check(choice);
  await leaveConnection(() => desktopBridge?.connection.set(choice));
}

/** Sends the browser to an identity provider; with `link`, to connect it to the person's account. */
export async function startIdentitySignIn(providerId: string, link = false): Promise<never> {
  const { url } = await authPost(`oidc/${encodeURIComponent(providerId)}/start`, { link });
  return goToPage(String(url));
}

export async function linkIdentityProvider(provider: { id: string; name: string }): Promise<void> {
  if (!desktopBridge) return startIdentitySignIn(provider.id, true);
  const outcome = await desktopBridge.identities.connect(provider);
  if (outcome.status !== "failed") return;
  const { code, message } = outcome;
  throw appError(code ?? "failed", message ?? signInErrorText(code));
}

async function saveDesktopSession({ token, user }: SignedIn): Promise<UserSummary> {
  const saved = await desktopBridge?.session.save(token);
  if (saved?.remembered === false) {
    toast.message("You’re signed in for now", {
      description:
        "This computer has no secure storage Velmora can use, so it can’t keep you signed in. You’ll sign in again next time.",
      duration: 12_000,
    });
  }
  return user;
}

async function leaveConnection(leave: () => Promise<void> | undefined): Promise<void> {
  setSwitchingConnection(true);
  if (!isLocalMode()) await signOutIfReachable();
  try {
    await leave();
  } catch (error) {
    setSwitchingConnection(false);
    throw error;
  }
}

/** A server that can't be reached must not hold the person back. */
async function signOutIfReachable(): Promise<void> {
  const signal = AbortSignal.timeout(SIGN_OUT_LIMIT_MS);
  await rpcClient.call("auth.logout", {}, { signal }).catch(() => {});
}
