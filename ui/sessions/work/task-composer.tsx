/*
 * Fits the shared session composer to a task: it works out the model, connectors and image model
 * from the session and adds the commands a task offers. Commands act through what the page hands
 * over, such as the outbox for sending a goal's text and the side view for a question asked beside
 * the task.
 */
import { useNavigate } from "@tanstack/react-router";
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { btwCommand } from "../commands/btw-command.ts";
import { goalCommand } from "../commands/goal-command.ts";
import { announceLoops, loopCommand } from "../commands/loop-command.ts";
import { SessionComposer } from "../frame/session-composer.tsx";
import type { Beside } from "../frame/use-beside.ts";
import { useSessionChoices } from "../frame/use-session-choices.ts";
import { useSessionModel } from "../frame/use-session-model.ts";
import type { SessionPage } from "../frame/use-session-page.ts";

export interface TaskComposerProps {
  sessionId: string;
  page: SessionPage;
  beside: Beside;
  /**
   * Undefined when the session's folder isn't known; the composer then gets no workspace id.
   */
  folder: WorkspaceSummary | undefined;
}

export function TaskComposer({ sessionId, page, beside, folder }: TaskComposerProps) {
  const { live, session, coop, isGuest, outbox } = page;
  const navigate = useNavigate();
  // Shared by the composer's model menu and the model command, so the command can open the menu.
  const [isModelOpen, setIsModelOpen] = useState(false);
  const model = useSessionModel(session, coop);
  // A guest's session is withheld here, so the connectors and image model aren't looked up from
  // it.
  const { connectors, imageModel } = useSessionChoices(isGuest ? null : session);
  // Null becomes undefined, the form the search parameter of the start screen takes for no
  // workspace.
  const workspace = session?.workspaceId ?? undefined;

  return (
    <SessionComposer
      sessionId={sessionId}
      page={page}
      mode="work"
      connectors={connectors}
      imageModel={imageModel}
      model={model}
      modelOpen={isModelOpen}
      onModelOpenChange={setIsModelOpen}
      suggestion={live.suggestion}
      workspaceId={folder?.available ? folder.id : undefined}
      commands={[
        loopCommand(sessionId, () => announceLoops(live.tasks, "task")),
        goalCommand(sessionId, session?.goal, (text) => void outbox.send(text)),
        {
          name: "clear",
          description: "Start a new session",
          // Leads to the start screen with the same workspace already chosen. It uses the
          // session's id and not the folder's, so it doesn't depend on the folder being available.
          run: () => navigate({ to: "/work", search: { workspace } }),
        },
        { name: "model", description: "Choose the model", run: () => setIsModelOpen(true) },
        btwCommand(page, beside.ask),
      ]}
    />
  );
}
