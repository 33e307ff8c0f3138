import { ImageModelOverride } from "@velmora/protocol/images";

/** Stands in lists for no override. */
export const AUTO = "auto";

/** An admin's changes to one media model as they typed them. */
export interface TuningForm {
  displayName: string;
  description: string;
  steps: string;
  guidance: string;
  sampler: string;
  scheduler: string;
  seconds: string;
  fps: string;
  resolution: string;
  voice: string;
  soundSeconds: string;
}

export type TuningErrors = Partial<Record<keyof TuningForm, string>>;

export const TUNING_KEYS = ["displayName", "description", "tuning", "video", "audio"] as const;
export type TunedOverride = Pick<ImageModelOverride, (typeof TUNING_KEYS)[number]>;

export function tuningFormFromOverrides(stored: ImageModelOverride): TuningForm {
  const { displayName = "", description = "", tuning, video, audio } = stored;
  return {
    displayName,
    description,
    steps: String(tuning?.steps ?? ""),
    guidance: String(tuning?.guidance ?? ""),
    sampler: tuning?.sampler ?? AUTO,
    scheduler: tuning?.scheduler ?? AUTO,
    seconds: String(video?.seconds ?? ""),
    fps: String(video?.fps ?? ""),
    resolution: video?.resolution ?? AUTO,
    voice: audio?.voice ?? AUTO,
    soundSeconds: String(audio?.seconds ?? ""),
  };
}

export function tunedOverride(form: TuningForm): TunedOverride {
  return given({
    displayName: form.displayName.trim() || undefined,
    description: form.description.trim() || undefined,
    tuning: group({
      steps: numberOf(form.steps),
      guidance: numberOf(form.guidance),
      sampler: chosen(form.sampler),
      scheduler: chosen(form.scheduler),
    }),
    video: group({
      seconds: numberOf(form.seconds),
      fps: numberOf(form.fps),
      resolution: chosen(form.resolution),
    }),
    audio: group({ voice: chosen(form.voice), seconds: numberOf(form.soundSeconds) }),
  });
}

const numberOf = (text: string) => (text.trim() ? Number(text) : undefined);
const chosen = (value: string) => (value === AUTO ? undefined : value.trim() || undefined);

const given = <Value extends object>(value: Value): Value =>
  Object.fromEntries(Object.entries(value).filter(([, each]) => each !== undefined)) as Value;

/** Undefined for one in which nothing is given. */
function group<Value extends object>(value: Value): Value | undefined {
  const kept = given(value);
  return Object.keys(kept).length > 0 ? kept : undefined;
}

const problems: Record<string, [field: keyof TuningForm, problem: string]> = {
  "tuning.steps": ["steps", "Enter a whole number from 1 to 200."],
  "tuning.guidance": ["guidance", "Enter a number from 0 to 50."],
  "video.seconds": ["seconds", "Enter a number of seconds from 1 to 600."],
  "video.fps": ["fps", "Enter a whole number from 1 to 240."],
  "audio.seconds": ["soundSeconds", "Enter a number of seconds from 1 to 3600."],
};

export function tuningErrors(override: TunedOverride): TuningErrors {
  const issues = ImageModelOverride.safeParse(override).error?.issues ?? [];
  const wrong = issues.map(({ path }) => path.join("."));
  // Something shorter than a second could be stored, but nobody means it.
  for (const kind of ["video", "audio"] as const)
    if ((override[kind]?.seconds ?? 1) < 1) wrong.push(`${kind}.seconds`);
  return Object.fromEntries(wrong.flatMap((path) => (problems[path] ? [problems[path]] : [])));
}
