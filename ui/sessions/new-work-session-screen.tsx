/*
 * Lets a person choose a folder or no folder, a model and other options, then starts a session
 * with the first message. The place to work lives in the address, or in local state inside a split
 * view's cell, and is resolved into a choice that submitting reads. Submitting refuses to start
 * without a model or a place, and the composer gets the text back whenever nothing started. Code
 * and work share the screen and differ in texts, drafts and permission controls.
 */
import { useNavigate, useSearch } from "@tanstack/react-router";
import type { Effort } from "@velmora/protocol/models";
import type { PermissionMode } from "@velmora/protocol/settings";
import { type ReactNode, useRef, useState } from "react";
import { toast } from "sonner";
import { useAccount } from "../client/account-queries.ts";
import { askNotificationPermission } from "../client/ask-notification-permission.ts";
import { draftKeys } from "../client/draft-store.ts";
import { useModels } from "../client/model-queries.ts";
import { desktopBridge } from "../client/platform.ts";
import { usePrefs } from "../client/prefs-queries.ts";
import { useProviderType } from "../client/settings-queries.ts";
import { useSplitCell } from "../client/split-cell.ts";
import { useAttachments } from "../client/use-attachments.ts";
import { useDefaultModel } from "../client/use-default-model.ts";
import { EmptyContextMeter } from "../composer/context/context-meter.tsx";
import { MessageComposer } from "../composer/message-composer.tsx";
import { ModelEffortControls } from "../composer/models/model-effort-controls.tsx";
import { useNewSessionChoices } from "../composer/new-session/use-new-session-choices.ts";
import { useSessionStarter } from "../composer/new-session/use-session-starter.ts";
import { PermissionModeMenu } from "../composer/permissions/permission-mode-menu.tsx";
import {
  nextPermissionMode,
  useEffectivePermissionMode,
} from "../composer/permissions/permission-modes.ts";
import { StatsPanel } from "../composer/stats/stats-panel.tsx";
import { EnvironmentPicker } from "../composer/workspaces/environment-picker.tsx";
import { noFolderOnWebText } from "../composer/workspaces/environments.ts";
import { noFolder, useEnvironmentChoice } from "../composer/workspaces/use-environment-choice.ts";
import type { ComposerHandle } from "../conversation/outbox/composer-handle.ts";
import { AppMark } from "../kit/app-mark.tsx";
import { FileDropZone } from "../kit/file-drop-zone.tsx";

/**
 * Greetings carry no closing mark: the heading adds the name and the question mark, as in "What’s
 * up next, Ada?".
 */
const newSessionTexts = {
  code: { greeting: "What’s up next", placeholder: "Describe a task or ask a question" },
  work: { greeting: "What should we get done", placeholder: "Describe a task for this folder" },
} as const;

/**
 * The search parameters this screen reads. The router's result is cast to this shape, not checked
 * against it, so each field has to be treated as possibly absent.
 */
interface WhereToWork {
  readonly workspace?: string | undefined;
  /**
   * Set only together with the no-folder choice; picking a folder clears it.
   */
  readonly host?: string | undefined;
  /**
   * Passed on as the new session's group. It can come only from the address, so a session begun in
   * a split cell gets none.
   */
  readonly group?: string | undefined;
}

/** The address holds where the session will work, so that a reload keeps it; a split view's cell has none. */
function useWhereToWork(mode: "code" | "work") {
  const inCell = useSplitCell() !== null;
  const address = useSearch({ strict: false }) as WhereToWork;
  // Used in a split cell alone, yet declared in both cases because hooks can't be conditional.
  const [own, setOwn] = useState<WhereToWork>({});
  const navigate = useNavigate();
  const where = inCell ? own : address;
  const change = (workspace?: string, host?: string | null) => {
    // A host counts only without a folder: (noFolder, "box") keeps "box", while ("w1", "box")
    // gives workspace "w1" and no host. A null host becomes undefined, which is how the search
    // type marks absence.
    const next = { workspace, host: workspace === noFolder ? (host ?? undefined) : undefined };
    if (inCell) return setOwn(next);
    // The group is copied over because the new search replaces the old one whole; without it,
    // choosing a folder would lose the group. Replacing the history entry keeps Back from stepping
    // through each folder tried.
    void navigate({ to: `/${mode}`, search: { ...next, group: address.group }, replace: true });
  };
  return [where, change] as const;
}

/** Where a Code session or a Cowork task begins. */
export function NewWorkSessionScreen({
  mode,
  children,
}: {
  mode: "code" | "work";
  /** Shown under the heading. */
  children?: ReactNode;
}) {
  const cell = useSplitCell();
  const [where, changeWhere] = useWhereToWork(mode);
  // Turns the raw ids into the environment, its folders and the current choice. The choice may be
  // missing, and then nothing can start.
  const place = useEnvironmentChoice(mode, where.workspace, where.host);
  const { choice, scratchHost } = place;
  // Undefined when working without a folder, so the composer then gets no workspace id.
  const folder = choice?.kind === "folder" ? choice.workspace : undefined;

  // Null means nothing was picked by hand, and the default model applies.
  const [modelRef, setModelRef] = useState<string | null>(null);
  const [effort, setEffort] = useState<Effort | null>(null);
  // Held here because two things open the menu: the composer's model command and the control in
  // the footer.
  const [isModelOpen, setIsModelOpen] = useState(false);
  // Stays null until the person picks a mode. The menu shows the effective mode meanwhile, but the
  // start request names a mode only when one was picked.
  const [chosenMode, setChosenMode] = useState<PermissionMode | null>(null);
  const permissionMode = useEffectivePermissionMode(chosenMode);
  const { data: models = [] } = useModels();
  const usualModel = useDefaultModel(mode);
  // A picked model that isn't in the list, for instance while the list is still loading, falls
  // back to the default instead of leaving none.
  const model = models.find(({ ref }) => ref === modelRef) ?? usualModel;
  const provider = useProviderType(model?.providerId);

  const composer = useRef<ComposerHandle>(null);
  // A split cell has no draft key. Otherwise Code and work use separate keys, so text typed for
  // one doesn't turn up in the other.
  const draftKey = cell ? null : mode === "code" ? draftKeys.newCode : draftKeys.newChat;
  const attachments = useAttachments(draftKey);
  // The choices feed the composer's controls; the second part is spread into the start request.
  const { choices, start: chosen } = useNewSessionChoices();
  // The starter is given the same attachments object that the drop zone and the composer use, so
  // files added either way belong to the one message.
  const { sending, start } = useSessionStarter(attachments);
  const { prefs } = usePrefs();
  const { account } = useAccount();
  // Blank counts as unset: a callMe of "  " with the account name "Ada" greets Ada. If both are
  // blank, the greeting goes without a name.
  const name = (prefs?.callMe ?? "").trim() || (account?.name ?? "").trim();

  // Resolves to false when nothing was started, which the submit handler takes as the sign to put
  // the text back.
  const begin = async (text: string): Promise<boolean> => {
    if (!model) return false;
    // The web wording differs because the folder advice for the desktop app doesn't apply there.
    if (!choice) {
      toast.error(desktopBridge ? "Choose a folder to work in first." : noFolderOnWebText);
      return false;
    }
    // Not awaited, so an unanswered permission prompt can't hold up the start. Skipped while the
    // preferences haven't loaded.
    if (mode === "work" && prefs) void askNotificationPermission(prefs);
    // Exactly one place is sent: folder "w1" gives workspaceId "w1", no folder on host "box" gives
    // scratch with sshHost "box", and no folder without a host gives an empty scratch object.
    // Order matters in the spreads: fields after the chosen ones would win over a field of the
    // same name.
    return start(
      {
        mode,
        model: model.ref,
        effort,
        ...chosen,
        ...(choice.kind === "folder"
          ? { workspaceId: choice.workspace.id }
          : { scratch: choice.host ? { sshHost: choice.host } : {} }),
        ...(mode === "code" && chosenMode && { permissionMode: chosenMode }),
        ...(where.group && { groupId: where.group }),
      },
      text,
    );
  };

  const { greeting, placeholder } = newSessionTexts[mode];
  return (
    <FileDropZone
      onFiles={(files) => attachments.add(files)}
      className="flex min-h-0 flex-1 flex-col"
    >
      {!cell && <div className="app-drag h-(--vm-layout-header-height) shrink-0" />}
      <div className="min-h-0 flex-1 overflow-y-auto px-4">
        <div className="mx-auto w-full max-w-(--vm-transcript-max) pt-[6vh] pb-8">
          <h1 className="flex items-center gap-3 font-chat text-[2rem] leading-10 tracking-tight narrow:text-[1.625rem] narrow:leading-8">
            <AppMark className="size-8 shrink-0" />
            {name ? `${greeting}, ${name}?` : `${greeting}?`}
          </h1>
          {!cell && <StatsPanel mode={mode} className="mt-6" />}
          <div className="mt-8">{children}</div>
        </div>
      </div>
      <div className="mx-auto w-full max-w-[calc(var(--vm-transcript-max)+32px)] px-4 pb-4">
        <div className="mb-1.5 flex min-w-0 flex-wrap items-center gap-x-3 gap-y-1">
          <EnvironmentPicker
            environment={place.environment}
            folders={place.folders}
            value={choice}
            noFolder={scratchHost !== undefined}
            onEnvironmentChange={(environment, id, host) => {
              // Both are needed: the first tells the environment hook what was picked, the second
              // records the place in the address or the cell's state.
              place.choose(environment);
              changeWhere(id, host);
            }}
            onChange={(id) => changeWhere(id, scratchHost)}
          />
          {!desktopBridge && !choice && <p className="text-muted text-sm">{noFolderOnWebText}</p>}
        </div>
        <MessageComposer
          ref={composer}
          variant="reply"
          compact
          autoFocus
          draftKey={draftKey}
          attachments={attachments}
          connectors={choices.connectors}
          imageModel={choices.imageModel}
          model={model}
          streaming={sending}
          placeholder={placeholder}
          workspaceId={folder?.id}
          commands={[
            { name: "model", description: "Choose the model", run: () => setIsModelOpen(true) },
          ]}
          onSubmit={async (text) => {
            // Whatever kept it from starting, the words are still the person's.
            if (!(await begin(text))) composer.current?.append(text);
          }}
          onKeyDown={(event) => {
            const isEmpty = event.currentTarget.value === "";
            // Shift+Tab switches the mode only in Code and only in an empty field; with text
            // typed, it keeps its usual meaning of moving the focus back.
            if (mode !== "code" || !isEmpty || event.key !== "Tab" || !event.shiftKey) return;
            // Without this the focus would leave the field along with the mode change.
            event.preventDefault();
            // Steps on from the effective mode, not the picked one, so the first press already
            // moves past the mode on display.
            setChosenMode(nextPermissionMode(permissionMode));
          }}
          footerStart={
            mode === "code" && (
              <PermissionModeMenu value={permissionMode} onChange={setChosenMode} />
            )
          }
          footerEnd={
            <>
              <ModelEffortControls
                mode={mode}
                model={model}
                effort={effort}
                onModelChange={setModelRef}
                onEffortChange={setEffort}
                modelOpen={isModelOpen}
                onModelOpenChange={setIsModelOpen}
              />
              {model && (
                <EmptyContextMeter
                  limit={model.contextLength}
                  provider={provider}
                  providerId={model.providerId}
                />
              )}
            </>
          }
        />
      </div>
    </FileDropZone>
  );
}
