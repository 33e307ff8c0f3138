/*
 * Plays the sign-in commands and hands back an exit code instead of ending the process. The
 * sign-in object is the shared state: status reads its flag, login and logout set it.
 */
import { createInterface } from "node:readline/promises";
import type { SignInFile } from "./sign-in-file.ts";

/** `auth status --json`, `auth login --claudeai` and `auth logout`. The code "wrong" is refused, any other is good. */
export async function runAuth(args: string[], signIn: SignInFile): Promise<number> {
  // The arguments are compared as one string, so number and order count: `status` without `--json`
  // ends as an unknown command.
  switch (args.join(" ")) {
    case "status --json":
      console.log(JSON.stringify(statusOf(signIn)));
      return signIn.signedIn ? 0 : 1;
    case "login --claudeai":
      return login(signIn);
    case "logout":
      signIn.signedIn = false;
      console.log("Successfully logged out from your Anthropic account.");
      return 0;
    default:
      console.error(`error: unknown command 'auth ${args.join(" ")}'`);
      return 1;
  }
}

function statusOf({ signedIn }: SignInFile) {
  if (!signedIn) return { loggedIn: false, authMethod: "none" };
  const account = { email: "person@example.com", subscriptionType: "max" };
  return { loggedIn: true, authMethod: "claude.ai", ...account };
}

async function login(signIn: SignInFile): Promise<number> {
  console.log("Opening browser to sign in…");
  // A terminal shows it as an underlined link.
  const url = "https://claude.ai/oauth/authorize?code=true";
  console.log(`If the browser didn't open, visit: \x1b[4m${url}\x1b[24m`);
  process.stdout.write("Paste code here if prompted > ");
  // The first line decides, as both ways through the loop return. If the input closes before any
  // line, the flag stays as it was and the code is 1.
  for await (const code of createInterface({ input: process.stdin })) {
    if (code === "wrong") {
      console.error("\nLogin failed: Invalid code");
      return 1;
    }
    signIn.signedIn = true;
    console.log("\nLogin successful.");
    return 0;
  }
  return 1;
}
