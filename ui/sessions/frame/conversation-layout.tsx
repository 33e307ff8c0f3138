/*
 * Lays out a chat or task: header, transcript, optional line and message box in a main column,
 * with an artifact, a file preview or side chats beside it. The page supplies the live messages,
 * scroll, outbox and attachments, while "beside" says which panels are open. The main column makes
 * way with margins or turns invisible but stays mounted, and files dropped on it become
 * attachments. The aside has two possible places, and the measured room decides between them.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import type { ComponentProps, ReactNode } from "react";
import { isNarrow } from "../../client/narrow-window.ts";
import { FilePreviewPanel } from "../../code-panes/files/file-preview-panel.tsx";
import { ArtifactPanel } from "../../conversation/artifacts/artifact-panel.tsx";
import { ImageRefProvider } from "../../conversation/markdown/image-refs-provider.tsx";
import { StatusLine } from "../../conversation/status-line.tsx";
import { TranscriptColumn } from "../../conversation/turn/transcript-column.tsx";
import { classNames } from "../../kit/class-names.ts";
import { FileDropZone } from "../../kit/file-drop-zone.tsx";
import { SessionContexts } from "./session-contexts.tsx";
import { SideChatPanel } from "./side-chat-panel.tsx";
import type { Beside } from "./use-beside.ts";
import { useRoomForAside } from "./use-room-for-aside.ts";
import type { SessionPage } from "./use-session-page.ts";

/**
 * Passed through to the transcript untouched. Taking the types from the component keeps the two in
 * step.
 */
type OfTranscript = Pick<
  ComponentProps<typeof TranscriptColumn>,
  "activity" | "footer" | "loadingLabel"
>;

export interface ConversationLayoutProps extends OfTranscript {
  sessionId: string;
  page: SessionPage;
  /**
   * While undefined, the contexts get a null root and no file preview is drawn.
   */
  folder: WorkspaceSummary | undefined;
  beside: Beside;
  header: ReactNode;
  /** How the task goes: at the right where there is room, else below the transcript. */
  aside: ReactNode;
  /** Between the transcript and what stands above the message box. */
  line?: ReactNode;
  composer: ReactNode;
}

/**
 * Shared by the line, the message box and the aside below the transcript, so their edges line up.
 * The extra 48px make up for the side padding of 24px twice, which leaves the full transcript
 * width for the content.
 */
const columnClass = "mx-auto w-full max-w-[calc(var(--vm-transcript-max)+48px)] px-6 narrow:px-2";

/** The page of a chat or a task. */
export function ConversationLayout(props: ConversationLayoutProps) {
  // What isn't named here is left in transcript, so a prop added to OfTranscript reaches the
  // column without a change in this place.
  const { sessionId, page, folder, beside, header, aside, line, composer, ...transcript } = props;
  const { live, attachments } = page;
  const { artifact, file, showsSideChats, sideChatOpen } = beside;
  // The ref goes on the row that holds both the transcript and the aside, not on the transcript
  // column, which gets 280px narrower when the aside appears beside it.
  const { ref, hasRoom } = useRoomForAside();
  // False until the session is ready, and while a file is open beside it. With room it becomes the
  // 280px column at the right; without, it is handed to the transcript as what comes after it. The
  // two conditions on hasRoom are opposites, so it is never drawn twice.
  const shownAside = live.status === "ready" && !file && aside;
  return (
    <SessionContexts page={page} root={folder?.root ?? null}>
      <div className="relative flex min-h-0 flex-1">
        {artifact && (
          <ImageRefProvider messages={live.messages}>
            <ArtifactPanel state={artifact} summary={live.artifacts[artifact.artifactId]} />
          </ImageRefProvider>
        )}
        {folder && file && (
          <FilePreviewPanel folder={folder} file={file} onClose={beside.closeFile} />
        )}
        <FileDropZone
          onFiles={(files) => attachments.add(files)}
          className={classNames(
            "flex min-w-0 flex-1 flex-col",
            artifact && !artifact.expanded && "mr-[calc(62%+16px)] narrow:hidden",
            // What lies under the side chats keeps its place, and can't be reached.
            showsSideChats && (sideChatOpen.fullscreen ? "invisible" : "narrow:invisible"),
            file && "mr-[calc(50%+16px)] narrow:hidden",
          )}
        >
          {header}
          <div ref={ref} className="flex min-h-0 flex-1">
            <div className="flex min-w-0 flex-1 flex-col">
              <TranscriptColumn
                {...transcript}
                sessionId={sessionId}
                live={live}
                scroll={page.scroll}
                onQuote={page.quote}
                status={<StatusLine sessionId={sessionId} withActivity />}
                outbox={page.outbox.actions}
                after={
                  !hasRoom &&
                  shownAside && (
                    <div className={`${columnClass} pb-8 narrow:px-4`}>{shownAside}</div>
                  )
                }
              />
              {line && <div className={columnClass}>{line}</div>}
              <div className={`${columnClass} pb-4 narrow:pb-2`}>{composer}</div>
            </div>
            {hasRoom && shownAside && (
              <div className="w-[280px] shrink-0 overflow-y-auto pt-9 pr-5 pb-6 pl-2">
                {shownAside}
              </div>
            )}
          </div>
        </FileDropZone>
        {showsSideChats && (
          <SideChatPanel
            sideChats={beside.sideChats}
            state={sideChatOpen}
            onClose={() => {
              // Under full-screen side chats the message box is invisible, and an invisible
              // element can't take focus. Closing first and focusing in the next frame gives React
              // time to show it again.
              sideChatOpen.setOpen(false);
              // On phones, the keyboard would come up.
              if (!isNarrow()) requestAnimationFrame(() => page.composer.current?.focus());
            }}
          />
        )}
      </div>
    </SessionContexts>
  );
}
