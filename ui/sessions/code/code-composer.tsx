/*
 * Connects the shared SessionComposer to a Code session, with its slash commands, a keyboard
 * shortcut for the permission mode and a warning about small context windows. Guests get neither
 * the mode menu, nor the shortcut, nor the warning.
 */
import { useState } from "react";
import { formatTokens } from "../../client/format-tokens.ts";
import { PermissionModeMenu } from "../../composer/permissions/permission-mode-menu.tsx";
import { nextPermissionMode } from "../../composer/permissions/permission-modes.ts";
import { usePermissionMode } from "../../composer/permissions/use-permission-mode.ts";
import { SessionComposer } from "../frame/session-composer.tsx";
import { SessionLine } from "../frame/session-line.tsx";
import { useSessionChoices } from "../frame/use-session-choices.ts";
import { useSessionModel } from "../frame/use-session-model.ts";
import type { SessionPage } from "../frame/use-session-page.ts";
import { useCodeCommands } from "./code-commands.ts";

interface Props {
  sessionId: string;
  page: SessionPage;
  /** The folder, while it can be used. */
  workspaceId: string | undefined;
  openPlan: () => void;
  openTasks: () => void;
  openRewind: () => void;
  /** Answers whether the question was taken. */
  askBeside: (question: string) => Promise<boolean>;
}

/**
 * `openers` collects the remaining props, openTasks, openRewind and askBeside, which go on to
 * useCodeCommands together with the local openModels. A prop added to Props lands there too unless
 * it is named here.
 */
export function CodeComposer({ sessionId, page, workspaceId, openPlan, ...openers }: Props) {
  const { live, session, coop, isGuest } = page;
  // Shared by the composer's model picker and the "model" command.
  const [isModelOpen, setIsModelOpen] = useState(false);
  const [mode, chooseMode] = usePermissionMode(session);
  const model = useSessionModel(session, coop);
  const { connectors, imageModel } = useSessionChoices(isGuest ? null : session);
  const openModels = () => setIsModelOpen(true);
  const commands = useCodeCommands(sessionId, page, { openModels, ...openers });

  return (
    <SessionComposer
      sessionId={sessionId}
      page={page}
      mode="code"
      compact
      connectors={connectors}
      imageModel={imageModel}
      model={model}
      modelOpen={isModelOpen}
      onModelOpenChange={setIsModelOpen}
      placeholder="Type / for commands"
      suggestion={live.suggestion}
      workspaceId={workspaceId}
      above={<SessionLine sessionId={sessionId} page={page} />}
      onOpenPlan={openPlan}
      commands={commands}
      onKeyDown={(event) => {
        const isEmpty = event.currentTarget.value === "";
        // Shift+Tab moves to the next permission mode only while the box is empty. Once something
        // is typed, the key keeps its usual effect of moving the focus back.
        if (isGuest || !isEmpty || event.key !== "Tab" || !event.shiftKey) return;
        // Without this the browser would also move the focus out of the box.
        event.preventDefault();
        void chooseMode(nextPermissionMode(mode));
      }}
      footerStart={!isGuest && <PermissionModeMenu value={mode} onChange={chooseMode} />}
      footerCenter={!isGuest && smallContextWarning(live.context?.limit ?? model?.contextLength)}
    />
  );
}

/** Long tasks need room. */
export function smallContextWarning(tokens: number | undefined): string | undefined {
  // An unknown size gives no warning, and neither does exactly 16,000; 15,999 does. The caller
  // passes the live context's limit and falls back to the model's own length.
  if (tokens === undefined || tokens >= 16_000) return undefined;
  return `This model's ${formatTokens(tokens)} window is small for Code: long tasks compact often. Raise it in Settings › Admin › Models.`;
}
