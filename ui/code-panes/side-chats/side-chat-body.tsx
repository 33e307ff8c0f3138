import type { ComponentType } from "react";
import { SplitCellContext } from "../../client/split-cell.ts";
import type { ActivityProps } from "../../conversation/turn/assistant-turn.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { SideChatAskBox } from "./side-chat-ask-box.tsx";
import { SideChatConversation } from "./side-chat-conversation.tsx";
import type { SideChats } from "./use-side-chats.ts";

/** The window's shortcuts belong to the message box of the session, not to the one beside it. */
const aside = { active: false, first: false, last: false, close: () => {}, openSession: () => {} };

export interface SideChatBodyProps {
  sideChats: SideChats;
  /** Draws the steps between the answers. */
  activity?: ComponentType<ActivityProps>;
}

export function SideChatBody({ sideChats, activity }: SideChatBodyProps) {
  const { shown, starting, chosen, start } = sideChats;
  // What was left open the last time doesn't take the focus from somebody who writes to the session.
  const autoFocus = chosen || !(document.activeElement instanceof HTMLTextAreaElement);
  return (
    <SplitCellContext value={aside}>
      {shown ? (
        <SideChatConversation
          key={shown.id}
          sessionId={shown.id}
          activity={activity}
          autoFocus={autoFocus}
        />
      ) : (
        <>
          {starting && (
            <p className="m-auto text-muted">
              <Spinner label="Starting the side chat" />
            </p>
          )}
          {/* It stays, so that it still has the question when the start fails. */}
          <SideChatAskBox hidden={starting} onAsk={start} autoFocus={autoFocus} />
        </>
      )}
    </SplitCellContext>
  );
}
