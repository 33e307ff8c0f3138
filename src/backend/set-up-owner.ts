import { randomBytes } from "node:crypto";
import { userInfo } from "node:os";
import { messageOf } from "@velmora/core/message-of";
import { type NetworkShare, Password } from "@velmora/protocol/accounts";
import { type AppContract, contract } from "@velmora/protocol/rpc/contract";
import type { RpcClientInterface } from "@velmora/protocol/rpc/rpc-client";
import { Prompt } from "./prompt.ts";

type Window = RpcClientInterface<AppContract>;

/**
 * Asks for what isn't set up yet, and shares the backend with the owner's browsers. They can't open
 * folders of this computer themselves, so it opens those that are given.
 */
export async function setUpOwner(
  window: Window,
  folders: readonly string[],
): Promise<NetworkShare> {
  const prompt = new Prompt();
  try {
    await signIn(window, prompt);
    await openFolders(window, folders, process.stdin.isTTY ? prompt : undefined);
    const share = await window.call("network.status", {});
    if (share.enabled && share.passwordSet) return share;
    if (share.passwordSet) return await window.call("network.set", { enabled: true });
    const question = () => prompt.ask("Choose a password for your browser: ", { hidden: true });
    const password = (await valid(Password, question)) ?? madeUpPassword();
    return await window.call("network.set", { enabled: true, password });
  } finally {
    prompt.close();
  }
}

/** Sets the owner up first, if there is none: by asking, or else as the system's own user. */
export async function signIn(window: Window, prompt?: Prompt): Promise<void> {
  const { setupRequired } = await window.call("auth.status", {});
  if (!setupRequired) {
    await window.call("auth.localSignIn", { clientKind: "desktop" });
    return;
  }
  const asked = prompt && (await valid(OwnerName, () => prompt.ask("Your name: ")));
  const name = asked ?? userInfo().username;
  await window.call("auth.setupLocal", { name, clientKind: "desktop" });
}

/**
 * A folder's own settings may allow commands, and run some by themselves: that is for the person to
 * allow. Where nobody can be asked, they don't count yet.
 */
export async function openFolders(
  window: Window,
  folders: readonly string[],
  terminal?: Pick<Prompt, "ask">,
): Promise<void> {
  for (const path of folders) {
    try {
      const { id, root, trusted } = await window.call("workspaces.addLocal", {
        path,
        trust: false,
      });
      if (trusted !== false) continue;
      const question = `Do you trust ${root}? Its own settings may allow commands and run some. (y/N) `;
      const answer = await terminal?.ask(question);
      if (/^y(?:es)?$/i.test(answer?.trim() ?? "")) await window.call("workspaces.trust", { id });
      else
        console.log(`The settings in ${root} don’t count until you trust it: Settings › Folders.`);
    } catch (error) {
      console.error(messageOf(error));
    }
  }
}

const OwnerName = contract.procedures["auth.setupLocal"].input.shape.name;

/** Where nobody can be asked. It is told once, here. */
function madeUpPassword(): string {
  const password = randomBytes(12).toString("base64url");
  console.log(`\nThe password for your browser is ${password}`);
  return password;
}

/** Asks again until the answer can be used. Null when nobody is there to answer. */
async function valid(
  schema: typeof Password,
  ask: () => Promise<string | null>,
): Promise<string | null> {
  for (;;) {
    const answer = await ask();
    if (answer === null) return null;
    const { data, error } = schema.safeParse(answer);
    if (data !== undefined) return data;
    console.log(error?.issues[0]?.message);
  }
}
