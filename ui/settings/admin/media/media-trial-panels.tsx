/*
 * Tries out a provider draft with one panel for its image models and one for its sound models.
 * Each panel keeps its own chosen model and its own trial, so an image and a sound can be made
 * independently. A click sends the draft and the model id to the server, and the result goes to
 * the render function that the panel got as its children.
 */
import type { ImageModelInfo } from "@velmora/protocol/images";
import { type ReactNode, useState } from "react";
import { blobUrl } from "../../../client/blob-url.ts";
import { isAudioModel, isImageModel } from "../../../client/media-queries.ts";
import { rpcClient } from "../../../client/rpc-client.ts";
import { SoundPlayer } from "../../../conversation/media/sound/sound-player.tsx";
import { Button } from "../../../kit/button.tsx";
import { Notice } from "../../../kit/notice.tsx";
import { Select } from "../../../kit/select.tsx";
import { Waiting } from "../../plans/device-code.tsx";
import { useTrial } from "../use-trial.ts";
import { type MediaDraft, mediaProviderInput } from "./media-draft.ts";

interface MediaTrialPanelsProps {
  draft: MediaDraft;
  models: readonly ImageModelInfo[];
}

/** Has a service that isn't saved yet really make something. */
export function MediaTrialPanels({ draft, models }: MediaTrialPanelsProps) {
  // A model that neither filter accepts gets no panel, and with two empty lists nothing is
  // rendered at all.
  const [images, sounds] = [models.filter(isImageModel), models.filter(isAudioModel)];
  // Built when a panel's `make` runs, from the draft of the latest render, so a changed `draft`
  // counts in the next trial without a save.
  const request = (modelId: string) => ({ draft: mediaProviderInput(draft), modelId });
  const { label, group } = draft.preset;
  // Picks the note under the button: a local preset tells of the slow first load, every other one
  // of the possible cost.
  const isFree = group === "local";
  return (
    <>
      {images.length > 0 && (
        <TrialPanel
          models={images}
          action="Make a test image"
          note={
            isFree
              ? "Makes one small image. The first one takes longer while the model loads."
              : `This is a real request to ${label} and may cost money.`
          }
          busyText="Making an image…"
          make={(modelId) => rpcClient.call("imageProviders.tryImage", request(modelId))}
        >
          {({ blob, width, height, durationMs }) => (
            <figure>
              <img
                src={blobUrl(blob)}
                alt="What the test made"
                className="max-h-64 max-w-full rounded-md"
              />
              <figcaption className="mt-1.5 text-sm text-muted">
                {`Made in ${secondsText(durationMs)} · ${width}×${height}`}
              </figcaption>
            </figure>
          )}
        </TrialPanel>
      )}
      {sounds.length > 0 && (
        <TrialPanel
          models={sounds}
          action="Make a test sound"
          note={
            isFree
              ? "Makes one sentence, or a few seconds of music. The first one takes longer while the model loads."
              : `This is a real request to ${label} and may cost money: one sentence, or a few seconds of music.`
          }
          busyText="Making a sound…"
          make={(modelId) => rpcClient.call("imageProviders.trySound", request(modelId))}
        >
          {({ blob, mime, text, kind, seconds, durationMs }) => (
            <figure>
              <SoundPlayer
                sound={{
                  ...{ id: blob, blob, mime, width: 0, height: 0, prompt: text },
                  ...{ ref: "", modelName: "", kind: "audio", audioKind: kind },
                  ...(seconds !== null && { seconds }),
                }}
              />
              <figcaption className="mt-1.5 text-sm text-muted">
                {`Made in ${secondsText(durationMs)}`}
              </figcaption>
            </figure>
          )}
        </TrialPanel>
      )}
    </>
  );
}

/**
 * One decimal below ten seconds, none from there on: 2340 ms gives "2.3 s" and 12600 ms gives "13
 * s". The limit is tested before rounding, so 9960 ms gives "10.0 s".
 */
const secondsText = (ms: number) => `${(ms / 1000).toFixed(ms < 10_000 ? 1 : 0)} s`;

/**
 * `Made` ties what `make` resolves to with what `children` takes, so each panel reads the fields
 * of its own result without a cast.
 */
interface TrialPanelProps<Made> {
  models: readonly ImageModelInfo[];
  action: string;
  note: string;
  busyText: string;
  /**
   * Gets the id that is selected at the moment of the click.
   */
  make: (modelId: string) => Promise<Made>;
  children: (made: Made) => ReactNode;
}

/**
 * Holds the steps that images and sounds share: choose a model, run the trial, show how it went.
 * The selector appears only from two models on, since one leaves nothing to choose.
 */
function TrialPanel<Made>(props: TrialPanelProps<Made>) {
  const { models, action, note, busyText, make, children } = props;
  // Prefers the first model that isn't hidden and falls back to the first of all, so a service
  // whose models are all hidden can still be tried. The parent renders a panel only for a list
  // with at least one model.
  const first = models.find(({ hidden }) => !hidden) ?? models[0];
  // The start value counts at mount alone, so a later change of `models` keeps the user's choice.
  const [modelId, setModelId] = useState(first?.modelId ?? "");
  // The phase decides what the live region shows: the waiting text, the failure message or the
  // made thing, one at a time.
  const { trial, run } = useTrial<Made>();
  return (
    <div className="flex flex-col items-start gap-2.5 rounded-lg border border-border p-3.5">
      <div className="flex w-full flex-wrap items-center gap-2">
        {models.length > 1 && (
          <Select
            aria-label="Model"
            variant="field"
            options={models.map((model) => ({ value: model.modelId, label: model.displayName }))}
            value={modelId}
            onValueChange={setModelId}
            className="max-w-60"
          />
        )}
        <Button loading={trial.phase === "running"} onClick={() => run(() => make(modelId))}>
          {action}
        </Button>
      </div>
      <p className="text-sm text-muted">{note}</p>
      <div aria-live="polite" className="w-full empty:hidden">
        {trial.phase === "running" && <Waiting>{busyText}</Waiting>}
        {trial.phase === "failed" && <Notice tone="danger">{trial.message}</Notice>}
        {trial.phase === "done" && children(trial.result)}
      </div>
    </div>
  );
}
