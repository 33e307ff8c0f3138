/*
 * Lays out the side chats as a column beside the conversation or as a sheet over it, with tabs and
 * window buttons in the header. The chats and the fullscreen state are owned by the caller; this
 * only reads them and reports changes.
 */
import { Maximize2, Minimize2, X } from "lucide-react";
import { SideChatBody } from "../../code-panes/side-chats/side-chat-body.tsx";
import { SideChatTabs } from "../../code-panes/side-chats/side-chat-tabs.tsx";
import type { SideChats } from "../../code-panes/side-chats/use-side-chats.ts";
import { classNames } from "../../kit/class-names.ts";
import { IconButton } from "../../kit/icon-button.tsx";
import type { useSideChatOpen } from "./use-side-chat-open.ts";

export interface SideChatPanelProps {
  sideChats: SideChats;
  state: ReturnType<typeof useSideChatOpen>;
  /**
   * Called by the close button and also by the tabs when no chat is left, so it must cope with an
   * empty list.
   */
  onClose: () => void;
}

/** The side chats of a chat or a task, at its right or over it. */
export function SideChatPanel({ sideChats, state, onClose }: SideChatPanelProps) {
  const { fullscreen, setFullscreen } = state;
  // Beside the conversation the width is the smaller of 480px and 45 percent: 405px in a row of
  // 900px, 480px in one of 1200px. On narrow screens the panel covers the page anyway, so the
  // fullscreen button is hidden there. Both overlays are absolute and need a positioned ancestor
  // to fill. In fullscreen the header keeps at least 10px free at its right, more where window
  // controls need it.
  return (
    <section
      aria-label="Side chat"
      className={classNames(
        "flex flex-col bg-background",
        fullscreen
          ? "absolute inset-0 z-20"
          : "w-[min(480px,45%)] shrink-0 border-l border-subtle narrow:absolute narrow:inset-0 narrow:z-20 narrow:w-full narrow:border-l-0",
      )}
    >
      <header
        className={classNames(
          "flex h-11 shrink-0 items-center gap-1 pr-2.5 pl-2.5",
          fullscreen && "pr-[max(10px,var(--vm-window-controls,10px))]",
        )}
      >
        <SideChatTabs sideChats={sideChats} onEmpty={onClose} />
        <IconButton
          icon={fullscreen ? Minimize2 : Maximize2}
          label={fullscreen ? "Exit fullscreen: Side chat" : "Fullscreen Side chat"}
          onClick={() => setFullscreen(!fullscreen)}
          className="narrow:hidden"
        />
        <IconButton icon={X} label="Close Side chat" onClick={onClose} />
      </header>
      <SideChatBody sideChats={sideChats} />
    </section>
  );
}
