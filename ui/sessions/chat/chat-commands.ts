/*
 * Builds the slash commands of a chat's message box. Which ones are listed depends on the chat:
 * loops need `canHaveFolder`, goals need an actual folder, and the rest are there in either case.
 */
import { useNavigate } from "@tanstack/react-router";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ComposerCommand } from "../../composer/composer-command.ts";
import { btwCommand } from "../commands/btw-command.ts";
import { goalCommand } from "../commands/goal-command.ts";
import { announceLoops, loopCommand } from "../commands/loop-command.ts";
import type { Beside } from "../frame/use-beside.ts";
import type { SessionPage } from "../frame/use-session-page.ts";

export interface ChatParts {
  sessionId: string;
  page: SessionPage;
  beside: Beside;
  /** Tasks live among the chats, and this one stays. */
  canHaveFolder: boolean;
  folder: WorkspaceSummary | undefined;
}

/** What the message box of a chat does by itself when it is asked with a slash. */
export function useChatCommands(
  { sessionId, page, beside, canHaveFolder, folder }: ChatParts,
  openModels: () => void,
): ComposerCommand[] {
  const navigate = useNavigate();
  const { live, session, outbox } = page;
  // Starts over in the same kind of place. The temporary check comes first, so a temporary chat
  // leads to another temporary one even if it has a project; a project's chat leads to the
  // project's page, any other to the home page.
  const clear = () => {
    if (session?.temporary) return navigate({ to: "/", search: { temporary: true } });
    if (session?.projectId)
      return navigate({ to: "/projects/$projectId", params: { projectId: session.projectId } });
    return navigate({ to: "/" });
  };
  // A command that doesn't apply is left out of the list by spreading an empty array.
  return [
    { name: "clear", description: "Start a new session", run: clear },
    { name: "model", description: "Choose the model", run: openModels },
    ...(canHaveFolder ? [loopCommand(sessionId, () => announceLoops(live.tasks, "chat"))] : []),
    ...(folder ? [goalCommand(sessionId, session?.goal, (text) => void outbox.send(text))] : []),
    btwCommand(page, beside.ask),
  ];
}
