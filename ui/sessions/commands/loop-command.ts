/*
 * Turns the text after /loop into one of four outcomes: an error message, the page's own list, a
 * call that stops loops or a call that starts one. The text is parsed first, and what the server
 * answers, not what was typed, decides the wording of the toast. A separate helper counts the
 * running loops among background tasks and says so.
 */
import type { BackgroundTask } from "@velmora/protocol/domain";
import { formatInterval, parseLoopCommand } from "@velmora/protocol/loops";
import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import type { ComposerCommand } from "../../composer/composer-command.ts";

/** Sends a prompt again and again. `list` is the page's way to show what runs. */
export const loopCommand = (sessionId: string, list: () => void): ComposerCommand => ({
  name: "loop",
  description: "Send a prompt now and again every interval while the session is idle",
  argumentHint: "[interval] <prompt>",
  // Returns nothing to wait for. A rejected call from either RPC branch ends up in this one catch,
  // so the branches below need no error handling of their own.
  run: (args) => {
    runLoopCommand(sessionId, args, list).catch(toastError);
  },
});

async function runLoopCommand(sessionId: string, args: string, list: () => void): Promise<void> {
  const action = parseLoopCommand(args);
  switch (action.action) {
    case "error":
      toast.error(action.message);
      return;
    case "list":
      list();
      return;
    case "stop": {
      const { target } = action;
      const { stopped } = await rpcClient.call("loops.stop", { sessionId, target });
      // Zero is falsy, so it falls through to the errors: with a target the message names it,
      // without one it says that nothing was running.
      if (stopped) toast.success(stopped === 1 ? "Stopped the loop." : `Stopped ${stopped} loops.`);
      else if (target) toast.error(`There is no loop “${target}” in this session.`);
      else toast.error("This session has no loops running.");
      return;
    }
    case "start": {
      const { prompt, intervalMs: wanted } = action;
      const { intervalMs } = await rpcClient.call("loops.start", {
        sessionId,
        prompt,
        intervalMs: wanted,
      });
      // The server may lengthen the interval. If 10000 ms were wanted and 60000 came back, the
      // toast would give the longer one with the note; equal values leave the note out.
      const note = intervalMs > wanted ? " (the shortest interval)" : "";
      const text = `Loop started: every ${formatInterval(intervalMs)}${note}`;
      toast.success(text, { description: prompt });
    }
  }
}

/** Tells how many loops run in a chat or a task. */
export function announceLoops(tasks: readonly BackgroundTask[], noun: "chat" | "task"): void {
  // Background tasks of other kinds share this list, and loops that have ended may still be in it,
  // so both fields are checked.
  const running = tasks.filter(({ kind, status }) => kind === "loop" && status === "running");
  if (!running.length) {
    toast(`No loops are running in this ${noun}.`, {
      description: "Start one with /loop 5m and what to send.",
    });
    return;
  }
  toast(running.length === 1 ? "One loop is running." : `${running.length} loops are running.`, {
    description: "They are listed under Background, with Stop.",
  });
}
