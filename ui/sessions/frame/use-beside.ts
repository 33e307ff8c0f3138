import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { useUiStore } from "../../client/ui-store.ts";
import { downloadWorkspaceFile, type WorkspaceFileName } from "../../client/workspace-files.ts";
import { useSideChats } from "../../code-panes/side-chats/use-side-chats.ts";
import { outputFileAction } from "../files/output-file-action.ts";
import { useSideChatOpen } from "./use-side-chat-open.ts";

/** What a chat or a task shows at its right: an artifact, a file or side chats. */
export function useBeside(sessionId: string, folder: WorkspaceSummary | undefined) {
  const artifact = useUiStore((state) =>
    state.artifact?.sessionId === sessionId ? state.artifact : null,
  );
  const { closeArtifact } = useUiStore.getState();
  const [file, setFile] = useState<WorkspaceFileName | null>(null);
  // An artifact that was opened since takes the file's place.
  if (artifact && file) setFile(null);
  const sideChats = useSideChats(sessionId);
  const sideChatOpen = useSideChatOpen(sessionId);

  return {
    artifact,
    file: folder ? file : null,
    openFile: (next: WorkspaceFileName) => {
      if (!folder) return;
      if (outputFileAction(folder, next.name) === "preview") {
        closeArtifact();
        setFile(next);
      } else void downloadWorkspaceFile(folder, next);
    },
    closeFile: () => setFile(null),
    sideChats,
    sideChatOpen,
    showsSideChats: sideChatOpen.open && !artifact && !file,
    /** Answers whether the question was taken. */
    ask: (question: string) => {
      closeArtifact();
      setFile(null);
      sideChatOpen.setOpen(true);
      return sideChats.start(question);
    },
  };
}

export type Beside = ReturnType<typeof useBeside>;
