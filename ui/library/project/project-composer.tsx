/*
 * Wires the shared message composer to a single project, so that what is sent starts a chat
 * session carrying the project's id. The model and effort picked in the footer are held here, next
 * to the attachments and the further choices for a new session. On submit these are put together
 * into one session request and handed to the starter with the text.
 */
import type { Effort } from "@velmora/protocol/models";
import type { Project } from "@velmora/protocol/workspaces";
import { useRef, useState } from "react";
import { draftKeys } from "../../client/draft-store.ts";
import { useModels } from "../../client/model-queries.ts";
import { useAttachments } from "../../client/use-attachments.ts";
import { useDefaultModel } from "../../client/use-default-model.ts";
import { MessageComposer } from "../../composer/message-composer.tsx";
import { ModelEffortControls } from "../../composer/models/model-effort-controls.tsx";
import { useNewSessionChoices } from "../../composer/new-session/use-new-session-choices.ts";
import { useSessionStarter } from "../../composer/new-session/use-session-starter.ts";
import type { ComposerHandle } from "../../conversation/outbox/composer-handle.ts";
import { FileDropZone } from "../../kit/file-drop-zone.tsx";

/** Begins a chat that knows the project's instructions and files. */
export function ProjectComposer({ project }: { project: Project }) {
  const { id: projectId, name } = project;
  const composer = useRef<ComposerHandle>(null);
  // Null means that nothing was picked by hand, so the usual model applies.
  const [modelRef, setModelRef] = useState<string | null>(null);
  const [effort, setEffort] = useState<Effort | null>(null);
  const [isModelOpen, setIsModelOpen] = useState(false);

  const { data: models = [] } = useModels();
  const usualModel = useDefaultModel("chat");
  // A picked ref that is no longer in the list, or a list that hasn't loaded, finds nothing and
  // falls back to the usual model too.
  const model = models.find(({ ref }) => ref === modelRef) ?? usualModel;
  // The same key goes to the attachments and to the composer, so files and text belong to one
  // draft per project.
  const draftKey = draftKeys.project(projectId);
  const attachments = useAttachments(draftKey);
  const { choices, start: chosen } = useNewSessionChoices();
  const { sending, start } = useSessionStarter(attachments);

  const submit = async (text: string) => {
    if (!model) return;
    // `chosen` is spread last, so a field it shares with the ones before it would win.
    const session = { mode: "chat", model: model.ref, effort, projectId, ...chosen } as const;
    // Whatever kept it from starting, the words are still the person's.
    if (!(await start(session, text))) composer.current?.append(text);
  };

  return (
    <FileDropZone onFiles={(files) => attachments.add(files)}>
      <MessageComposer
        ref={composer}
        variant="new"
        autoFocus
        draftKey={draftKey}
        attachments={attachments}
        {...choices}
        model={model}
        streaming={sending}
        placeholder={`New chat in ${name}`}
        commands={[
          { name: "model", description: "Choose the model", run: () => setIsModelOpen(true) },
        ]}
        onSubmit={submit}
        footerEnd={
          <ModelEffortControls
            mode="chat"
            model={model}
            effort={effort}
            onModelChange={setModelRef}
            onEffortChange={setEffort}
            modelOpen={isModelOpen}
            onModelOpenChange={setIsModelOpen}
          />
        }
      />
    </FileDropZone>
  );
}
