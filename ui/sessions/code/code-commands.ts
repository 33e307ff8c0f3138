/*
 * Builds the slash commands of a Code session's message box. Those that need a part of the page,
 * such as the model picker, the tasks or the rewind, call an opener from the caller; the others
 * act on the session themselves.
 */
import { useNavigate } from "@tanstack/react-router";
import { rpcClient } from "../../client/rpc-client.ts";
import { toastError } from "../../client/toast-error.ts";
import type { ComposerCommand } from "../../composer/composer-command.ts";
import { btwCommand } from "../commands/btw-command.ts";
import { goalCommand } from "../commands/goal-command.ts";
import { loopCommand } from "../commands/loop-command.ts";
import type { SessionPage } from "../frame/use-session-page.ts";

interface Openers {
  readonly openModels: () => void;
  readonly openTasks: () => void;
  /**
   * Resolves to whether the question was taken.
   */
  readonly askBeside: (question: string) => Promise<boolean>;
  readonly openRewind: () => void;
}

/** What the message box of a Code session does by itself when it is asked with a slash. */
export function useCodeCommands(
  sessionId: string,
  page: SessionPage,
  { openModels, openTasks, openRewind, askBeside }: Openers,
): ComposerCommand[] {
  const navigate = useNavigate();
  const { session, outbox } = page;
  // Turns a null workspace into undefined, the form in which "clear" hands it to the search of the
  // new session's address.
  const workspace = session?.workspaceId ?? undefined;
  return [
    {
      name: "compact",
      description: "Summarize the conversation so far to free up context",
      argumentHint: "[focus]",
      // An empty focus is left out of the call instead of being sent as "". A failed call ends in
      // a toast, since nothing awaits it.
      run: (focus) => {
        rpcClient.call("chat.compact", { sessionId, ...(focus && { focus }) }).catch(toastError);
      },
    },
    loopCommand(sessionId, openTasks),
    goalCommand(sessionId, session?.goal, (text) => void outbox.send(text)),
    {
      name: "clear",
      description: "Start a new session",
      run: () => navigate({ to: "/code", search: { workspace } }),
    },
    { name: "model", description: "Choose the model", run: openModels },
    {
      name: "rewind",
      description: "Restore the code or the conversation to an earlier point",
      run: openRewind,
    },
    btwCommand(page, askBeside),
  ];
}
