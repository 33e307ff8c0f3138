/*
 * Shows one dialog in two steps: a preset chooser while there is no draft, then a form for the
 * draft that the choice made. Editing starts from a draft built out of the existing config, so it
 * opens on the form. The ids already in use are read from the settings and go both into a new
 * draft and into the form.
 */
import type { ImageProviderConfig } from "@velmora/protocol/images";
import { useState } from "react";
import { useSettings } from "../../../client/settings-queries.ts";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { type MediaDraft, mediaDraftFromConfig, newMediaDraft } from "./media-draft.ts";
import { MediaFormStep } from "./media-form-step.tsx";
import { MediaPresetChooser } from "./media-preset-chooser.tsx";

interface MediaProviderDialogProps {
  open: boolean;
  onOpenChange: (open: boolean) => void;
  existing?: ImageProviderConfig;
}

/** Adds a media provider or edits one. Needs a new `key` at each opening. */
export function MediaProviderDialog({ open, onOpenChange, existing }: MediaProviderDialogProps) {
  const taken = useTakenProviderIds();
  // The initialiser runs at mount alone, so a later `existing` doesn't reach the draft. Going back
  // sets it to undefined, which brings up the chooser again.
  const [draft, setDraft] = useState<MediaDraft | undefined>(
    () => existing && mediaDraftFromConfig(existing),
  );
  const addTitle = `Add ${draft ? draft.preset.label : "image provider"}`;
  return (
    <DialogRoot open={open} onOpenChange={onOpenChange}>
      <Dialog
        title={existing ? `Edit ${existing.name}` : addTitle}
        description={draft ? undefined : "Choose the service that makes your images."}
      >
        {draft ? (
          <MediaFormStep
            initial={draft}
            existing={existing}
            taken={taken}
            onBack={() => setDraft(undefined)}
            onDone={() => onOpenChange(false)}
          />
        ) : (
          <MediaPresetChooser onChoose={(preset) => setDraft(newMediaDraft(preset, taken))} />
        )}
      </Dialog>
    </DialogRoot>
  );
}

/** Text and media providers name their models in the same way, so they share their ids too. */
export function useTakenProviderIds(): ReadonlySet<string> {
  const { settings } = useSettings();
  // Until the settings arrive both lists are empty, so no id counts as taken.
  const { providers = [], imageProviders = [] } = settings ?? {};
  return new Set([...providers, ...imageProviders].map(({ id }) => id));
}
