/*
 * Connects the shared SessionComposer to a chat: it gathers the model, the session's choices, the
 * permission mode and the slash commands, and adds the footer. The permission menu appears only
 * where the chat can have a folder and the user is no guest.
 */
import { useState } from "react";
import { PermissionModeMenu } from "../../composer/permissions/permission-mode-menu.tsx";
import {
  chatPermissionMode,
  chatPermissionModes,
} from "../../composer/permissions/permission-modes.ts";
import { usePermissionMode } from "../../composer/permissions/use-permission-mode.ts";
import { SessionComposer } from "../frame/session-composer.tsx";
import { SessionLine } from "../frame/session-line.tsx";
import { useSessionChoices } from "../frame/use-session-choices.ts";
import { useSessionModel } from "../frame/use-session-model.ts";
import { type ChatParts, useChatCommands } from "./chat-commands.ts";

/** The message box of a chat. */
export function ChatComposer(props: ChatParts) {
  const { sessionId, page, canHaveFolder } = props;
  const { session, coop, isGuest } = page;
  // Kept here because two things open the model picker: the composer's own control through
  // onModelOpenChange, and the "model" command.
  const [isModelOpen, setIsModelOpen] = useState(false);
  const model = useSessionModel(session, coop);
  // A guest's page passes null in place of the session, so the choices aren't taken from it.
  const choices = useSessionChoices(isGuest ? null : session);
  // The menu shows the mode as chatPermissionMode maps it, while a pick goes straight to
  // `chooseMode`.
  const [mode, chooseMode] = usePermissionMode(session);
  const commands = useChatCommands(props, () => setIsModelOpen(true));

  return (
    <SessionComposer
      sessionId={sessionId}
      page={page}
      mode="chat"
      {...choices}
      model={model}
      modelOpen={isModelOpen}
      onModelOpenChange={setIsModelOpen}
      above={<SessionLine sessionId={sessionId} page={page} showsGoal={canHaveFolder} />}
      commands={commands}
      footerStart={
        canHaveFolder &&
        !isGuest && (
          <PermissionModeMenu
            value={chatPermissionMode(mode)}
            modes={chatPermissionModes}
            hint={false}
            onChange={chooseMode}
          />
        )
      }
      footerCenter={
        session?.temporary
          ? "Deleted when you leave · AI can make mistakes."
          : "AI can make mistakes."
      }
    />
  );
}
