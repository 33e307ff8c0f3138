import { useNavigate, useParams } from "@tanstack/react-router";
import { useState } from "react";
import { useIsUnifiedChat } from "../client/app-info.ts";
import { useUiStore } from "../client/ui-store.ts";
import type { ComposerCommand } from "../composer/composer-command.ts";
import { ArtifactPanel } from "../conversation/artifacts/artifact-panel.tsx";
import { CoopContext } from "../conversation/coop/coop-context.ts";
import { ImageRefProvider } from "../conversation/markdown/image-refs-provider.tsx";
import { StatusLine } from "../conversation/status-line.tsx";
import { classNames } from "../kit/class-names.ts";
import { FileDropZone } from "../kit/file-drop-zone.tsx";
import { goalCommand } from "./commands/goal-command.ts";
import { announceLoops, loopCommand } from "./commands/loop-command.ts";
import { CoopNoticeBand } from "./frame/coop-notice-band.tsx";
import { CoworkOffer } from "./frame/cowork-offer.tsx";
import { LoadFailure } from "./frame/load-failure.tsx";
import { SessionComposer } from "./frame/session-composer.tsx";
import { SessionHeader } from "./frame/session-header.tsx";
import { TranscriptColumn } from "./frame/transcript-column.tsx";
import { useSessionChoices } from "./frame/use-session-choices.ts";
import { useSessionModel } from "./frame/use-session-model.ts";
import { type SessionPage, useSessionPage } from "./frame/use-session-page.ts";
import { TemporaryChatHeader } from "./home/temporary-chat-header.tsx";

/** One conversation, live, with the box to go on with it. */
export default function ChatPage() {
  const { sessionId = "" } = useParams({ strict: false }) as { sessionId?: string };
  const page = useSessionPage(sessionId);
  const navigate = useNavigate();
  const artifact = useUiStore((state) =>
    state.artifact?.sessionId === sessionId ? state.artifact : null,
  );
  const { live, session, coop, attachments, outbox, scroll } = page;
  if (live.status === "error") return <LoadFailure message={live.error} />;

  const offersCowork = session && !session.temporary && !page.isGuest;
  return (
    <CoopContext value={coop}>
      <div className="relative flex min-h-0 flex-1 flex-col">
        {artifact && (
          <ImageRefProvider messages={live.messages}>
            <ArtifactPanel state={artifact} summary={live.artifacts[artifact.artifactId]} />
          </ImageRefProvider>
        )}
        <FileDropZone
          onFiles={(files) => attachments.add(files)}
          className={classNames(
            "flex min-h-0 flex-1 flex-col",
            artifact && !artifact.expanded && "mr-[calc(62%+16px)] narrow:hidden",
          )}
        >
          {session?.temporary ? (
            <TemporaryChatHeader onLeave={() => navigate({ to: "/" })} />
          ) : (
            <SessionHeader session={session} />
          )}
          <TranscriptColumn
            sessionId={sessionId}
            live={live}
            scroll={scroll}
            onQuote={page.quote}
            status={<StatusLine sessionId={sessionId} withActivity />}
            outbox={outbox.actions}
            footer={
              offersCowork && (
                <CoworkOffer
                  sessionId={sessionId}
                  messages={live.messages}
                  running={page.busy || live.outbox.length > 0}
                />
              )
            }
          />
          <div className="mx-auto w-full max-w-[calc(var(--vm-transcript-max)+48px)] px-6 pb-4 narrow:px-2 narrow:pb-2">
            <CoopNoticeBand live={live} />
            <ChatComposer sessionId={sessionId} page={page} />
          </div>
        </FileDropZone>
      </div>
    </CoopContext>
  );
}

function ChatComposer({ sessionId, page }: { sessionId: string; page: SessionPage }) {
  const { session, coop, isGuest } = page;
  const [isModelOpen, setIsModelOpen] = useState(false);
  const model = useSessionModel(session, coop);
  const choices = useSessionChoices(isGuest ? null : session);
  const commands = useChatCommands(sessionId, page, () => setIsModelOpen(true));
  const isUnified = useIsUnifiedChat();

  return (
    <SessionComposer
      sessionId={sessionId}
      page={page}
      mode="chat"
      {...choices}
      model={model}
      modelOpen={isModelOpen}
      onModelOpenChange={setIsModelOpen}
      showsGoal={isUnified}
      commands={commands}
      footerCenter={
        session?.temporary
          ? "Deleted when you leave · AI can make mistakes."
          : "AI can make mistakes."
      }
    />
  );
}

/** What the message box of a chat does by itself when it is asked with a slash. */
function useChatCommands(
  sessionId: string,
  { live, session, outbox }: SessionPage,
  openModels: () => void,
): ComposerCommand[] {
  const navigate = useNavigate();
  const isUnified = useIsUnifiedChat() && !session?.temporary;
  const clear = () => {
    if (session?.temporary) return navigate({ to: "/", search: { temporary: true } });
    if (session?.projectId)
      return navigate({ to: "/projects/$projectId", params: { projectId: session.projectId } });
    return navigate({ to: "/" });
  };
  return [
    { name: "clear", description: "Start a new session", run: clear },
    { name: "model", description: "Choose the model", run: openModels },
    ...(isUnified ? [loopCommand(sessionId, () => announceLoops(live.tasks, "chat"))] : []),
    ...(isUnified && session?.workspaceId
      ? [goalCommand(sessionId, session.goal, (text) => void outbox.send(text))]
      : []),
  ];
}
