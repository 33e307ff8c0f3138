/*
 * Renders the start page, where the person picks a folder, a project, a model and an effort and
 * writes the first message. Those picks live in local state, while the temporary mode comes from
 * the URL's search, so switching it is a navigation. Folder and temporary mode are settled first,
 * since the session mode, the usual model, the draft key and the placeholder follow from them. On
 * submit the picks and the text go to the session starter together; if nothing starts, the text
 * goes back into the message box.
 */
import { useNavigate, useSearch } from "@tanstack/react-router";
import type { Effort } from "@velmora/protocol/models";
import { useRef, useState } from "react";
import { useAccount } from "../client/account-queries.ts";
import { useIsUnifiedChat } from "../client/app-info.ts";
import { askNotificationPermission } from "../client/ask-notification-permission.ts";
import { draftKeys } from "../client/draft-store.ts";
import { useModels } from "../client/model-queries.ts";
import { usePrefs } from "../client/prefs-queries.ts";
import { useSessions } from "../client/session-queries.ts";
import { useProviderType } from "../client/settings-queries.ts";
import { greeting } from "../client/time-format.ts";
import { useAttachments } from "../client/use-attachments.ts";
import { useDefaultModel } from "../client/use-default-model.ts";
import { useSlashCommands } from "../client/use-slash-commands.ts";
import { useWorkspaces } from "../client/workspace-queries.ts";
import { EmptyContextMeter } from "../composer/context/context-meter.tsx";
import { MessageComposer } from "../composer/message-composer.tsx";
import { ModelEffortControls } from "../composer/models/model-effort-controls.tsx";
import { useNewSessionChoices } from "../composer/new-session/use-new-session-choices.ts";
import { useSessionStarter } from "../composer/new-session/use-session-starter.ts";
import type { ComposerHandle } from "../conversation/outbox/composer-handle.ts";
import { AppMark } from "../kit/app-mark.tsx";
import { FileDropZone } from "../kit/file-drop-zone.tsx";
import { PageHeader } from "../kit/page-header.tsx";
import { FolderTag } from "./home/folder-tag.tsx";
import { ProjectPicker } from "./home/project-picker.tsx";
import { PromptIdeas } from "./home/prompt-ideas.tsx";
import { TemporaryChatHeader } from "./home/temporary-chat-header.tsx";
import { TemporaryChatNotice } from "./home/temporary-chat-notice.tsx";
import { TemporaryChatToggle } from "./home/temporary-chat-toggle.tsx";

/** With so many chats, people know what to ask. */
const PROMPT_IDEAS_CHAT_LIMIT = 5;

/** Where a conversation begins. */
export default function HomePage() {
  // With strict off the search isn't tied to one route's type, so the cast names the one field
  // used here. A URL without it means an ordinary chat.
  const { temporary = false } = useSearch({ strict: false }) as { temporary?: boolean };
  const navigate = useNavigate();
  const { prefs } = usePrefs();
  const { account } = useAccount();
  const isUnified = useIsUnifiedChat();
  const composer = useRef<ComposerHandle>(null);

  const [folderId, setFolderId] = useState<string | null>(null);
  const [modelRef, setModelRef] = useState<string | null>(null);
  const [effort, setEffort] = useState<Effort | null>(null);
  const [isModelOpen, setIsModelOpen] = useState(false);
  const [projectId, setProjectId] = useState<string | null>(null);

  const { data: workspaces = [] } = useWorkspaces();
  // A temporary chat ignores the picked folder, but folderId keeps it. An id that isn't in the
  // list, or not yet, gives undefined too and counts as no folder.
  const folder = temporary ? undefined : workspaces.find(({ id }) => id === folderId);
  // A folder makes it work, unless chats and tasks are unified: then the mode stays chat, and the
  // workspaceId sent on submit is what ties the session to the folder.
  const mode = folder && !isUnified ? "work" : "chat";
  const { data: models = [] } = useModels();
  const usualModel = useDefaultModel(mode);
  // modelRef is null until the person picks, and a picked model may be gone from the list. Both
  // fall back to the usual model of the mode, so adding a folder can change the model as long as
  // none was picked.
  const model = models.find(({ ref }) => ref === modelRef) ?? usualModel;
  const provider = useProviderType(model?.providerId);

  const temporaryKind = prefs?.privacy.temporaryChats ?? "private";
  // Projects are ruled out for a temporary chat that starts fresh. Preferences that haven't loaded
  // count as private, so the picker may show until they do.
  const allowsProjects = !temporary || temporaryKind === "private";
  const draftKey = temporary ? null : draftKeys.newChat;
  const attachments = useAttachments(draftKey);
  const { choices, start: chosen } = useNewSessionChoices();
  const { sending, start } = useSessionStarter(attachments);
  const placeholder = usePlaceholder(temporary, folder !== undefined);
  const { data: chats } = useSessions({ mode: "chat" });

  const submit = async (text: string) => {
    if (!model) return;
    // Not awaited, so that an unanswered permission question doesn't hold up the start.
    if (folder && prefs) void askNotificationPermission(prefs);
    // The picked project stays in state when the picker disappears, so whether it applies is
    // checked again here: one picked before a folder turned the mode to work is not sent.
    const filed = projectId && allowsProjects && mode === "chat" ? { projectId } : {};
    // Fields that don't apply are left out rather than sent as null or false: an ordinary chat has
    // neither workspaceId nor temporary. The effort is different and goes along as null until one
    // is picked.
    const started = await start(
      {
        mode,
        model: model.ref,
        effort,
        ...chosen,
        ...filed,
        ...(folder && { workspaceId: folder.id }),
        ...(temporary && { temporary: true }),
      },
      text,
    );
    // Whatever kept it from starting, the words are still the person's.
    if (!started) composer.current?.append(text);
  };

  // Uses || because ?? would let a blank name through: a callMe of two spaces trims to nothing,
  // and the account's name takes over.
  const name = (prefs?.callMe ?? "").trim() || (account?.name ?? "").trim();
  // Chats that are still loading are undefined, not an empty list, so the ideas don't flash up for
  // someone who has many. Four chats still show them, five don't.
  const showsIdeas =
    !temporary && !folder && chats !== undefined && chats.length < PROMPT_IDEAS_CHAT_LIMIT;
  return (
    <FileDropZone
      onFiles={(files) => attachments.add(files)}
      className="flex min-h-0 flex-1 flex-col"
    >
      {temporary ? (
        <TemporaryChatHeader onLeave={() => navigate({ to: "/" })} />
      ) : (
        <PageHeader>
          <span className="flex-1" />
          <TemporaryChatToggle
            on={false}
            onChange={() =>
              navigate({
                to: "/",
                // Spreads the current search, so that its other values survive the switch.
                search: (search: object) => ({ ...search, temporary: true }),
              })
            }
          />
        </PageHeader>
      )}
      <div className="flex min-h-0 flex-1 flex-col items-center justify-center gap-6 overflow-y-auto px-4 pb-[14vh]">
        <h1 className="flex items-center gap-3 text-center font-chat text-[2rem] leading-10 tracking-tight narrow:text-[1.625rem] narrow:leading-8">
          <AppMark className="size-8 shrink-0" />
          {temporary ? "You’re in a temporary chat" : greeting(name)}
        </h1>
        <div className="w-full max-w-[640px]">
          <MessageComposer
            ref={composer}
            variant="new"
            autoFocus
            draftKey={draftKey}
            temporary={temporary}
            attachments={attachments}
            {...choices}
            onAddFolder={temporary ? undefined : setFolderId}
            model={model}
            streaming={sending}
            placeholder={placeholder}
            commands={[
              {
                name: "model",
                description: "Choose the model",
                // Shares its state with the model control in the footer, so the command opens the
                // same menu as a click there.
                run: () => setIsModelOpen(true),
              },
            ]}
            onSubmit={submit}
            footerStart={
              folder ? (
                <FolderTag folder={folder} unified={isUnified} onRemove={() => setFolderId(null)} />
              ) : (
                allowsProjects && <ProjectPicker value={projectId} onChange={setProjectId} />
              )
            }
            footerEnd={
              <>
                {model && (
                  <EmptyContextMeter
                    limit={model.contextLength}
                    provider={provider}
                    providerId={model.providerId}
                  />
                )}
                <ModelEffortControls
                  mode={mode}
                  model={model}
                  effort={effort}
                  onModelChange={setModelRef}
                  onEffortChange={setEffort}
                  modelOpen={isModelOpen}
                  onModelOpenChange={setIsModelOpen}
                />
              </>
            }
          />
        </div>
        {temporary && <TemporaryChatNotice mode={temporaryKind} />}
        {showsIdeas && (
          <div className="w-full max-w-[640px] narrow:hidden">
            <PromptIdeas onPick={(prompt) => composer.current?.setText(prompt)} />
          </div>
        )}
      </div>
    </FileDropZone>
  );
}

/** Without one, the message box has its own. */
function usePlaceholder(temporary: boolean, hasFolder: boolean) {
  // Called before the returns, as hooks must be. Until the commands load the list is empty, so an
  // ordinary chat starts with the box's own placeholder.
  const { data: commands = [] } = useSlashCommands();
  if (temporary) return undefined;
  if (hasFolder) return "Describe a task for this folder";
  return commands.some(({ kind }) => kind === "skill") ? "Type / for skills" : undefined;
}
