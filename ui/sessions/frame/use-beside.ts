import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useUiStore } from "../../client/ui-store.ts";
import { downloadWorkspaceFile, type WorkspaceFileName } from "../../client/workspace-files.ts";
import { useSideChats } from "../../code-panes/side-chats/use-side-chats.ts";
import { useSideChatOpen } from "./use-side-chat-open.ts";

/** What a chat or a task shows at its right: an artifact or side chats. */
export function useBeside(sessionId: string, folder: WorkspaceSummary | undefined) {
  const artifact = useUiStore((state) =>
    state.artifact?.sessionId === sessionId ? state.artifact : null,
  );
  const { closeArtifact } = useUiStore.getState();
  const sideChats = useSideChats(sessionId);
  const sideChatOpen = useSideChatOpen(sessionId);

  return {
    artifact,
    openFile: (file: WorkspaceFileName) => {
      if (folder) void downloadWorkspaceFile(folder, file);
    },
    sideChats,
    sideChatOpen,
    showsSideChats: sideChatOpen.open && !artifact,
    /** Answers whether the question was taken. */
    ask: (question: string) => {
      closeArtifact();
      sideChatOpen.setOpen(true);
      return sideChats.start(question);
    },
  };
}

export type Beside = ReturnType<typeof useBeside>;
