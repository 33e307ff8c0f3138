/*
 * Turns a model's capabilities into two groups of badges: accented ones for what it makes, plain
 * ones for the rest. One helper picks both lists by the kind of output, and the component skips
 * the entries that are false, undefined or empty.
 */
import type { ImageCapabilities } from "@velmora/protocol/images";
import { Badge } from "../../../../kit/badge.tsx";
import { clipLengthText, durationRangeText } from "./duration-text.ts";

/**
 * A family without an entry here gets no badge, since the lookup gives undefined.
 */
const families: Partial<Record<string, string>> = {
  sd15: "SD 1.5",
  sdxl: "SDXL",
  "sdxl-distilled": "SDXL distilled",
  sd3: "SD3",
  flux: "FLUX",
  flux2: "FLUX.2",
  "z-image": "Z-Image",
};

const kinds = { speech: "Speech", music: "Music", sound: "Sound effects" };

/** What a media model makes and takes. */
export function MediaCapabilities({ capabilities }: { capabilities: ImageCapabilities }) {
  const { main, more } = badgesOf(capabilities);
  return (
    <span className="flex flex-wrap gap-1">
      {main.map((text) => (
        <Badge key={text} tone="accent">
          {text}
        </Badge>
      ))}
      {more.map((text) => text && <Badge key={text}>{text}</Badge>)}
    </span>
  );
}

/**
 * Lets the lists be written with `&&`: a feature that is absent leaves a value that the component
 * skips.
 */
type Text = string | false | undefined;

function badgesOf(capabilities: ImageCapabilities): {
  main: readonly string[];
  more: readonly Text[];
} {
  const { output, audio, video, family, edit, previews } = capabilities;
  // Needs the output and its details alike; a model without the details falls through to the last
  // return.
  if (output === "audio" && audio) {
    // A single voice is no choice, so the count shows from two on.
    const voices = audio.voices?.length ?? 0;
    return {
      main: audio.kinds.map((kind) => kinds[kind]),
      more: [
        voices > 1 && `${voices} voices`,
        (audio.maxSpeakers ?? 1) > 1 && "Dialogue",
        audio.direction && "Directions",
        audio.lyrics && "Lyrics",
        audio.durations && durationRangeText(audio.durations),
      ],
    };
  }
  if (output === "video" && video) {
    // Used only when the model takes a first frame; the wording tells whether it must have one.
    const start = video.firstFrameRequired ? "From a picture" : "Starts from a picture";
    return {
      main: ["Video"],
      more: [clipLengthText(video), video.audio !== "none" && "Sound", video.firstFrame && start],
    };
  }
  return { main: [], more: [families[family], edit && "Edits", previews && "Previews"] };
}
