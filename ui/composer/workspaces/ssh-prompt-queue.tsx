/*
 * Keeps a list of open SSH questions and shows the one that came first. `ssh.prompt` appends to
 * the list; `ssh.promptClosed` and the dialog's onDone take away by id, and the next question
 * moves up.
 */
import type { SshPrompt } from "@velmora/protocol/ssh";
import { useEffect, useState } from "react";
import { rpcClient } from "../../client/rpc-client.ts";
import { SshPromptDialog } from "./ssh-prompt-dialog.tsx";

/** Shows what connections to SSH hosts ask the person, one question after another. */
export function SshPromptQueue() {
  // Each id is in here once: a prompt that comes again leaves the list as it is.
  const [prompts, setPrompts] = useState<readonly SshPrompt[]>([]);
  const remove = (id: string) =>
    setPrompts((waiting) => waiting.filter((prompt) => prompt.id !== id));
  useEffect(() => {
    const stops = [
      rpcClient.on("ssh.prompt", (prompt) =>
        setPrompts((waiting) =>
          waiting.some(({ id }) => id === prompt.id) ? waiting : [...waiting, prompt],
        ),
      ),
      rpcClient.on("ssh.promptClosed", ({ id }) =>
        setPrompts((waiting) => waiting.filter((prompt) => prompt.id !== id)),
      ),
    ];
    return () => {
      for (const stop of stops) stop();
    };
  }, []);
  const [first] = prompts;
  // The key mounts a fresh dialog for each prompt, so a typed password or the pending flag doesn't
  // carry over.
  return first && <SshPromptDialog key={first.id} prompt={first} onDone={() => remove(first.id)} />;
}
