import { type NetworkShare, Password } from "@velmora/protocol/accounts";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { Prompt } from "./prompt.ts";

/**
 * Asks for what isn't set up yet, and shares the backend with the owner's browsers. They can't open
 * folders of this computer themselves, so it opens those that are given.
 */
export async function setUpOwner(
  window: RpcClientInterface<AppContract>,
  folders: readonly string[],
): Promise<NetworkShare> {
  const prompt = new Prompt();
  try {
    await signIn(window, prompt);
    for (const path of folders) {
      await window
        .call("workspaces.addLocal", { path })
        .catch((error) => console.error(error.message));
    }
    const share = await window.call("network.status", {});
    if (share.enabled && share.passwordSet) return share;
    if (share.passwordSet) return await window.call("network.set", { enabled: true });
    const password = await valid(Password, () =>
      prompt.ask("Choose a password for your browser: ", { hidden: true }),
    );
    return await window.call("network.set", { enabled: true, password });
  } finally {
    // The next start signs in anew.
    await window.call("auth.logout", {}).catch(() => {});
    prompt.close();
  }
}

async function signIn(window: RpcClientInterface<AppContract>, prompt: Prompt): Promise<void> {
  const { setupRequired } = await window.call("auth.status", {});
  if (!setupRequired) {
    await window.call("auth.localSignIn", { clientKind: "desktop" });
    return;
  }
  const name = await valid(OwnerName, () => prompt.ask("Your name: "));
  await window.call("auth.setupLocal", { name, clientKind: "desktop" });
}

const OwnerName = contract.procedures["auth.setupLocal"].input.shape.name;

/** Asks again until the answer can be used. */
async function valid(schema: typeof Password, ask: () => Promise<string | null>): Promise<string> {
  for (;;) {
    const answer = await ask();
    if (answer === null) throw new Error("nobody is there to set it up. Start it in a terminal.");
    const { data, error } = schema.safeParse(answer);
    if (data !== undefined) return data;
    console.log(error?.issues[0]?.message);
  }
}
