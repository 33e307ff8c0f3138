/*
 * Plays one sound, with a seek bar over its waveform, a time display and a few actions.
 * `usePlayback` holds the state and hands out the props of the `audio` element, so button, seek
 * bar and element all work through it. The waveform is decoded apart from that, and the sound can
 * be played before it is there. The part already played is painted past React, straight onto an
 * element.
 */
import type { GeneratedImageMeta } from "@velmora/protocol/images";
import { Download, Info, Pause, Play, VolumeX } from "lucide-react";
import { useEffect, useRef, useState } from "react";
import { blobUrl, saveBlob } from "../../../client/blob-url.ts";
import { toastError } from "../../../client/toast-error.ts";
import { Button } from "../../../kit/button.tsx";
import { classNames } from "../../../kit/class-names.ts";
import { Icon } from "../../../kit/icon.tsx";
import { IconButton } from "../../../kit/icon-button.tsx";
import { type MediaAction, MediaActionButtons, MediaActionMenu } from "../media-actions.tsx";
import { formatPlayTime } from "../media-times.ts";
import { shortPrompt } from "../short-prompt.ts";
import { decodeWaveform } from "./decode-waveform.ts";
import { playedStyle, SeekBar } from "./seek-bar.tsx";
import { soundFileName } from "./sound-file-name.ts";
import { soundFrameClass } from "./sound-frame-class.ts";
import { kindOfSound, soundKindIcons, soundKindText } from "./sound-kinds.ts";
import { usePlayback } from "./use-playback.ts";

export interface SoundPlayerProps {
  sound: GeneratedImageMeta;
  /**
   * Changes the button, its icon and the height of the seek bar, but not what can be done.
   */
  size?: "md" | "lg";
  /**
   * Without it there is no "Details" among the actions.
   */
  onDetails?: () => void;
}

export function SoundPlayer({ sound, size = "md", onDetails }: SoundPlayerProps) {
  const url = blobUrl(sound.blob);
  const kind = kindOfSound(sound);
  const label = soundKindText(kind, sound.voice);
  const played = useRef<HTMLDivElement>(null);
  // The share of the length under the pointer, or null when it isn't over the seek bar.
  const [hovered, setHovered] = useState<number | null>(null);
  // A length that isn't recorded starts as 0, and the time display then shows the place alone
  // until the metadata of the file gives the whole.
  const playback = usePlayback({
    seconds: sound.seconds ?? 0,
    // Called at every animation frame while the sound plays. Writing the style to the element
    // keeps that from rendering the player anew; the state `second` changes only when a whole
    // second has passed.
    onPlayed: (fraction) => {
      if (played.current) Object.assign(played.current.style, playedStyle(fraction));
    },
  });
  const { isPlaying, duration, second, rate } = playback;
  const peaks = useWaveform(url);

  // Comes after all the hooks, because it returns early. `usePlayback` doesn't take a failure
  // back, so this note stays for as long as the player is mounted.
  if (playback.hasFailed) {
    return (
      <div className={classNames(soundFrameClass, "py-4 text-muted")}>
        <Icon icon={VolumeX} />
        This sound is no longer available.
      </div>
    );
  }

  // While the pointer is over the bar, the time it points at is shown instead of the place: 0.25
  // of 80 seconds gives the time for second 20.
  const place = formatPlayTime(hovered === null ? second : hovered * duration);
  const actions: MediaAction[] = [
    {
      ...{ id: "download", label: "Download", icon: Download },
      // The promise isn't awaited by anyone, so a failed download has to be caught here to be told
      // at all.
      run: () => void saveBlob(sound.blob, soundFileName(sound)).catch(toastError),
    },
    ...(onDetails ? [{ id: "details", label: "Details", icon: Info, run: onDetails }] : []),
  ];
  const isLarge = size === "lg";
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for the fields of a form
    <div role="group" aria-label={`${label}: ${shortPrompt(sound.prompt)}`} className="@container">
      <div className={soundFrameClass}>
        <audio {...playback.element} src={url} />
        <IconButton
          icon={isPlaying ? Pause : Play}
          label={isPlaying ? "Pause" : "Play"}
          variant="primary"
          tooltip="none"
          iconSize={isLarge ? "md" : "sm"}
          onClick={playback.toggle}
          className={classNames("rounded-full", isLarge ? "size-12" : "size-9")}
        />
        <div className="min-w-0 flex-1">
          <div className="flex items-center gap-1.5 text-sm text-muted">
            <Icon icon={soundKindIcons[kind]} className="size-3.5" />
            <span className="min-w-0 flex-1 truncate">{label}</span>
            <span className={classNames("tabular-nums", hovered !== null && "text-primary")}>
              {duration > 0 ? `${place} / ${formatPlayTime(duration)}` : formatPlayTime(second)}
            </span>
          </div>
          <SeekBar
            playback={playback}
            peaks={peaks}
            playedRef={played}
            onHover={setHovered}
            className={isLarge ? "h-14" : "h-8"}
          />
        </div>
        <div className="flex shrink-0 items-center">
          {kind === "speech" && (
            <Button
              variant="ghost"
              size="sm"
              aria-label={`Playback speed, ${rate}×`}
              onClick={playback.nextSpeed}
              className="min-w-10 px-1.5 tabular-nums"
            >
              {rate}×
            </Button>
          )}
          <div className="flex @max-[319px]:hidden">
            <MediaActionButtons actions={actions} />
          </div>
          <div className="@min-[319px]:hidden">
            <MediaActionMenu actions={actions} label="Sound actions" />
          </div>
        </div>
      </div>
    </div>
  );
}

/** Null until it is decoded, and for good when it can't be. */
function useWaveform(url: string): readonly number[] | null {
  const [peaks, setPeaks] = useState<readonly number[] | null>(null);
  useEffect(() => {
    // Each run of the effect has its own flag. A result that comes after the url has changed or
    // the player is gone is dropped; otherwise a slow decode of the former sound could replace the
    // waveform of the new one.
    let isWanted = true;
    void decodeWaveform(url).then((decoded) => {
      if (isWanted) setPeaks(decoded);
    });
    return () => {
      isWanted = false;
    };
  }, [url]);
  return peaks;
}
