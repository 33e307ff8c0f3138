const texts: ReadonlyMap<string, string> = new Map([
  [
    "no_account",
    "There’s no account for this sign-in here. Ask an admin for one, or sign in another way and connect it in Settings › Account.",
  ],
  ["pending", "Your account is waiting for an admin to approve it."],
  ["disabled", "This account is disabled. Ask an admin to re-enable it."],
  ["denied", "The identity provider didn’t allow this sign-in."],
  ["expired", "That sign-in expired. Try again."],
  ["identity_taken", "That sign-in is already connected to another account."],
  ["not_found", "That sign-in isn’t set up on this server any more."],
]);

/** Why a sign-in through an identity provider failed, from the code that it came back with. */
export function signInErrorText(code?: string | null): string {
  return texts.get(code ?? "") ?? "That sign-in didn’t work. The server’s log says why.";
}

/** What the address says of a failed sign-in; undefined when it says nothing. */
export function signInErrorFromUrl(search = location.search): string | undefined {
  const code = new URLSearchParams(search).get("signIn");
  return code === null ? undefined : signInErrorText(code);
}

/** Takes the message out of the address, so that a reload doesn't show it again. */
export function clearSignInQuery(): void {
  if (location.search) history.replaceState(history.state, "", location.pathname + location.hash);
}
