/*
 * Signs a person in with a passkey or adds one to their account. Both ways fetch options and a
 * `flowId` from the server, let the browser ask the authenticator, and send its answer back with
 * the same `flowId`. A shared helper turns the browser's refusals into app errors.
 */
import { appError } from "@velmora/protocol/rpc/jsonrpc";
import { passkeysAllowed } from "./auth-flags.ts";
import { reloadPage } from "./leave-page.ts";
import { surface } from "./platform.ts";
import { authPost, postJson } from "./post-json.ts";

/** Browsers give passkeys to named hosts only, not to pages opened at an IP address. */
export function passkeysAvailable(): boolean {
  return (
    passkeysAllowed() &&
    surface === "web" &&
    typeof globalThis.PublicKeyCredential?.parseRequestOptionsFromJSON === "function" &&
    !/^(\[|[\d.]+$)/.test(location.hostname)
  );
}

export async function signInWithPasskey(): Promise<never> {
  const { flowId, options } = await authPost("passkey/options");
  const response = await answered(() =>
    navigator.credentials.get({
      publicKey: PublicKeyCredential.parseRequestOptionsFromJSON(
        options as PublicKeyCredentialRequestOptionsJSON,
      ),
    }),
  );
  // Throws when the server refuses, so the page reloads only after a sign-in that worked.
  await authPost("passkey", { flowId, response });
  return reloadPage();
}

export async function addPasskey(name: string): Promise<Readonly<Record<string, unknown>>> {
  const { flowId, options } = await postJson("api/passkeys/options", {});
  const response = await answered(() =>
    navigator.credentials.create({
      publicKey: PublicKeyCredential.parseCreationOptionsFromJSON(
        options as PublicKeyCredentialCreationOptionsJSON,
      ),
    }),
  );
  return postJson("api/passkeys", { flowId, response, name });
}

/** What the authenticator says, in the form that travels to the server. */
async function answered(ask: () => Promise<Credential | null>): Promise<unknown> {
  try {
    const credential = await ask();
    return (credential as PublicKeyCredential | null)?.toJSON();
  } catch (error) {
    const name = error instanceof Error ? error.name : "";
    // Browsers raise this while adding a passkey when the authenticator already holds one that the
    // options exclude.
    if (name === "InvalidStateError")
      throw appError("exists", "This device already has a passkey for your account.");
    if (name === "NotAllowedError")
      throw appError("cancelled", "The passkey request was cancelled or timed out.");
    throw error;
  }
}
