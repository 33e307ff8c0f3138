/*
 * Holds the draft of one media provider and takes it through editing, testing and saving. The
 * draft is validated on every render, but faults are shown only after the first attempt to test or
 * save. A test sends the unsaved draft, and the models it finds feed the visibility list and the
 * trial panels until the draft changes. Saving stores the provider first and the visibility
 * choices second, then refreshes queries and leaves the step.
 */
import type { ImageModelInfo, ImageProviderConfig } from "@velmora/protocol/images";
import type { ProviderStatus } from "@velmora/protocol/models";
import { type FormEvent, useState } from "react";
import { toast } from "sonner";
import { isLocalMode } from "../../../client/auth-flags.ts";
import { isVideoModel } from "../../../client/media-queries.ts";
import { queryClient } from "../../../client/query-client.ts";
import { detectedImageProvidersKey, queryKeys } from "../../../client/query-keys.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { useSecrets } from "../../../client/secret-queries.ts";
import { storedKeyHint } from "../../../client/stored-key-hint.ts";
import { useActionError } from "../../../client/use-action-error.ts";
import { ServerFormFooter } from "../../servers/server-form-footer.tsx";
import { ProviderTestStatus } from "../providers/provider-test-status.tsx";
import { useTrial } from "../use-trial.ts";
import { FoundModelsVisibility } from "./found-models-visibility.tsx";
import { type MediaDraft, mediaProviderInput, validateMediaDraft } from "./media-draft.ts";
import { MediaFields } from "./media-fields.tsx";
import { MediaTrialPanels } from "./media-trial-panels.tsx";

interface MediaFormStepProps {
  initial: MediaDraft;
  existing?: ImageProviderConfig;
  taken: ReadonlySet<string>;
  onBack: () => void;
  onDone: () => void;
}

/** Everything about one media provider, tried out before it is saved if the person likes. */
export function MediaFormStep(props: MediaFormStepProps) {
  const { initial, existing, taken, onBack, onDone } = props;
  // The prop only seeds the state; a later change to `initial` has no effect while this component
  // stays mounted.
  const [draft, setDraft] = useState(initial);
  /** From the moment it is saved on, all the rest is an edit. */
  const [stored, setStored] = useState(existing);
  const [attempted, setAttempted] = useState(false);
  const [isSaving, setIsSaving] = useState(false);
  /** Whether to hide a model, by its ref, in the order in which they were chosen. */
  const [hidden, setHidden] = useState<ReadonlyMap<string, boolean>>(new Map());
  const { data: secrets } = useSecrets();
  const { error, run } = useActionError();
  const { trial, ...connection } = useTrial<{
    status: ProviderStatus;
    models: ImageModelInfo[];
  }>();

  // Turns true after the first successful save. A retry is then not refused for its own id being
  // taken, and the way back to the previous step goes away.
  const editing = stored !== undefined;
  const storedKey = storedKeyHint(stored?.apiKey, secrets);
  const faults = validateMediaDraft(draft, { taken, editing, hasStoredKey: Boolean(storedKey) });
  const isValid = Object.keys(faults).length === 0;
  // Empty unless the last test finished with an ok status, which hides whatever depends on the
  // found models.
  const found = trial.phase === "done" && trial.result.status.ok ? trial.result.models : [];

  // A test result holds only for the draft it was made with, so an edit resets the trial, and the
  // found models disappear with it.
  const change = (next: MediaDraft) => {
    setDraft(next);
    connection.reset();
  };
  const test = () => {
    setAttempted(true);
    if (!isValid) return;
    // Visibility choices belong to the models of the previous result, so a new test starts without
    // them.
    setHidden(new Map());
    connection.run(() => rpcClient.call("imageProviders.test", mediaProviderInput(draft)));
  };
  const save = async (event: FormEvent) => {
    event.preventDefault();
    setAttempted(true);
    // A second submit, by Enter for instance, ends here while the first is still under way.
    if (!isValid || isSaving) return;
    setIsSaving(true);
    // The steps run in order and a failure skips the rest, so `onDone` is reached only when the
    // provider and the visibility choices are all saved.
    await run(async () => {
      const saved = await rpcClient.call("imageProviders.save", mediaProviderInput(draft));
      // Comes before the visibility writes: if one of them fails, the provider already exists and
      // the form must go on as an edit.
      setStored(saved);
      // Holds only models whose visibility was changed here, written one at a time. A Map keeps a
      // key's first place, so choosing A, B and then A again writes A with its latest value, then
      // B.
      for (const [ref, value] of hidden) {
        const path = ["imageModels", "overrides", ref, "hidden"];
        await rpcClient.call("settings.set", { layer: "global", path, value });
      }
      // Not awaited, so the step closes without waiting for fresh data.
      for (const queryKey of [queryKeys.secrets, detectedImageProvidersKey])
        queryClient.invalidateQueries({ queryKey });
      // `existing` tells how the form was opened, unlike `stored`. A new provider that needed a
      // second try is therefore still reported as added.
      toast.success(`${existing ? "Saved" : "Added"} ${saved.name}`);
      onDone();
    });
    setIsSaving(false);
  };

  return (
    <form noValidate onSubmit={save}>
      <div className="flex flex-col gap-4">
        <MediaFields
          draft={draft}
          onChange={change}
          errors={attempted && !isSaving ? faults : {}}
          taken={taken}
          editing={editing}
          storedKey={storedKey}
        />
        <ProviderTestStatus test={trial} />
        {found.length > 0 && !isLocalMode() && (
          <FoundModelsVisibility
            models={found}
            hidden={hidden}
            onChange={(ref, value) => setHidden(new Map(hidden).set(ref, value))}
          />
        )}
        {found.length > 0 && <MediaTrialPanels draft={draft} models={found} />}
        {found.length > 0 && found.every(isVideoModel) && (
          <p className="text-sm text-muted">
            There is no test clip: a video takes minutes and costs real money, so the check above,
            which lists the models with your key, is all this does. The first video is made when
            someone asks for one in a chat.
          </p>
        )}
        {error && (
          <p role="alert" className="text-sm text-danger-text">
            {error}
          </p>
        )}
      </div>
      <ServerFormFooter
        testLabel="Test connection"
        isTesting={trial.phase === "running"}
        onTest={test}
        onBack={editing ? undefined : onBack}
        submitLabel={editing ? "Save" : "Add provider"}
        isSaving={isSaving}
      />
    </form>
  );
}
