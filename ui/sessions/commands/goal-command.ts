import { toast } from "sonner";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import type { ComposerCommand } from "../../composer/composer-command.ts";

const goalClearWords = ["clear", "off", "stop", "none", "reset", "done"];

/** Has the agent go on until something is true. `send` sends the goal as a message, so it starts at once. */
export function goalCommand(
  sessionId: string,
  goal: string | undefined,
  send: (text: string) => void,
): ComposerCommand {
  return {
    name: "goal",
    description: "Keep working until something is true",
    argumentHint: "<what must be true> | clear",
    run: async (args) => {
      const wanted = args.trim();
      if (!wanted) {
        toast.info(
          goal
            ? `Goal: ${goal}`
            : 'No goal is set. Write /goal and what must be true, for example "/goal the tests pass".',
        );
        return;
      }
      const clears = goalClearWords.includes(wanted.toLowerCase());
      if (!(await setGoal(sessionId, clears ? null : wanted))) return;
      if (clears) toast.success("Goal cleared.");
      else send(wanted);
    },
  };
}

/** Whether it could be set; if not, the person has been told. */
export async function setGoal(sessionId: string, goal: string | null): Promise<boolean> {
  try {
    await rpcClient.call("chat.goal", { sessionId, goal });
    return true;
  } catch (error) {
    toastError(error);
    return false;
  }
}
