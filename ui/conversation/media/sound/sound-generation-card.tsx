/*
 * Shows one sound step of a turn in one of three states. While the step runs without a sound, a
 * placeholder and a status line follow its progress. Once there is a sound, the player and its
 * prompt take their place, and a dialog with the details can be opened from the player. If the
 * step has ended without one, only a failure note and the prompt are left.
 */
import { useState } from "react";
import { classNames } from "../../../kit/class-names.ts";
import { Dialog, DialogRoot } from "../../../kit/dialog.tsx";
import { reducedMotionClass } from "../../../kit/motion-classes.ts";
import type { MediaCardProps } from "../../cards/turn-cards.ts";
import { toolResultPlainText } from "../../steps/tool-call-input.ts";
import { askedSeconds } from "../asked-seconds.ts";
import { madeMedia } from "../made-media.ts";
import { classifyMediaFailure } from "../media-failure.ts";
import { MediaFailureNote } from "../media-failure-note.tsx";
import { progressFraction, soundProgressText } from "../media-progress.ts";
import { MediaStatus } from "../media-status.tsx";
import { PromptCaption } from "../prompt-caption.tsx";
import { useArrived } from "../use-arrived.ts";
import { soundCall } from "./sound-call.ts";
import { SoundDetails } from "./sound-details.tsx";
import { soundKindLabels } from "./sound-kinds.ts";
import { SoundPlaceholder } from "./sound-placeholder.tsx";
import { SoundPlayer } from "./sound-player.tsx";

/** Speech, music or an effect that the agent makes: how it gets on, and then the sound itself. */
export function SoundGenerationCard({ step, waiting }: MediaCardProps) {
  const { call, result, progress, running } = step;
  // Keeps what `running` was at the first render, so a sound that was already finished when the
  // card appeared comes in without a movement.
  const arrived = useArrived(running);
  const [hasDetails, setHasDetails] = useState(false);
  const asked = soundCall(call);
  const sound = madeMedia(step, "audio");
  // An empty prompt in the record also falls back to the words of the call, which `??` would not
  // do.
  const text = sound?.prompt || asked.text;

  // The hooks have to stay above this return, as a step can come here after it was drawn as
  // running.
  if (!sound && !running) {
    const told = result ? toolResultPlainText(result) : "Stopped.";
    return (
      <figure className="flex flex-col gap-1">
        <MediaFailureNote failure={classifyMediaFailure(told, "audio")} />
        <PromptCaption prompt={text} />
      </figure>
    );
  }

  // The record goes first, then the progress, then the call, so the placeholder has a kind before
  // any progress has come.
  const kind = sound?.audioKind ?? progress?.audioKind ?? asked.kind;
  const entrance = classNames(arrived && ["animate-phase-in", reducedMotionClass]);
  return (
    <figure className="flex w-[min(100%,640px)] flex-col gap-2">
      {sound ? (
        <div className={entrance}>
          <SoundPlayer sound={sound} onDetails={() => setHasDetails(true)} />
        </div>
      ) : (
        <SoundPlaceholder
          seed={call.id}
          kind={kind}
          fraction={progressFraction(progress)}
          quiet={waiting && !progress}
        />
      )}
      <figcaption>
        {sound ? (
          <div className={entrance}>
            <PromptCaption prompt={text} />
          </div>
        ) : (
          <MediaStatus
            phase={progress?.phase}
            text={soundProgressText(progress, kind, askedSeconds(call), waiting)}
          />
        )}
      </figcaption>
      <span role="status" className="sr-only">
        {sound && "Sound ready"}
      </span>
      {sound && (
        <DialogRoot open={hasDetails} onOpenChange={setHasDetails}>
          <Dialog title={soundKindLabels[kind]} width={440}>
            <SoundDetails sound={sound} />
          </Dialog>
        </DialogRoot>
      )}
    </figure>
  );
}
