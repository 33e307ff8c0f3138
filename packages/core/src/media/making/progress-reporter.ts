import type { ImageProgress } from "@velmora/protocol/images";
import { fitImage } from "../../providers/images/fit-image.ts";
import { imageSize } from "../../providers/images/image-header.ts";
import type { ToolCallContext } from "../../tools/agent-tool.ts";

const PROGRESS_EVERY_MS = 500;
const PREVIEW_EVERY_MS = 1000;
/** Fewer steps tell little about the speed of those to come. */
const ETA_AFTER_STEPS = 2;

const PREVIEW_SIDE = 512;
/** A preview of so many characters in base64 goes as it is; a shrunk one has so many bytes. */
const PREVIEW_BYTES = 200_000;
const MAX_PREVIEW_CHARS = 16_000_000;
const MAX_PREVIEW_PIXELS = 4_000_000;

type Preview = NonNullable<ImageProgress["preview"]>;

/** Tells the person how a job gets on, as often as it is of use. One job has one reporter. */
export class ProgressReporter {
  readonly #call: Pick<ToolCallContext, "emit" | "messageId" | "callId">;
  readonly #now: () => number;
  #progress: ImageProgress;
  #preview: Preview | undefined;
  #lastReport = Number.NEGATIVE_INFINITY;
  #lastPreview = Number.NEGATIVE_INFINITY;
  #firstStep: { readonly step: number; readonly at: number } | undefined;

  /** @param shape what is known of the result before the job begins */
  constructor(
    call: Pick<ToolCallContext, "emit" | "messageId" | "callId">,
    shape: Omit<ImageProgress, "phase">,
    now: () => number = Date.now,
  ) {
    this.#call = call;
    this.#progress = { phase: "queued", ...shape };
    this.#now = now;
  }

  /** For what the person has to see at once: another phase, or the results. */
  tell(news: Partial<ImageProgress> = {}): void {
    this.#merge(news);
    this.#report();
  }

  /** For steps, of which there may be many a second: most wait for the next report. */
  update(news: Partial<ImageProgress>): void {
    this.#merge(news);
    if (this.#now() - this.#lastReport >= PROGRESS_EVERY_MS) this.#report();
  }

  /** Shows the work so far. Never fails. */
  async preview(picture: Preview): Promise<void> {
    const now = this.#now();
    if (now - this.#lastPreview < PREVIEW_EVERY_MS) return;
    this.#lastPreview = now;
    this.#preview = (await shrinkPreview(picture)) ?? this.#preview;
    this.#report();
  }

  #merge(news: Partial<ImageProgress>): void {
    const etaMs = news.etaMs ?? this.#eta(news);
    this.#progress = { ...this.#progress, ...news, ...(etaMs !== undefined && { etaMs }) };
  }

  /** The time that is left at the pace so far, for servers that don't tell. */
  #eta({ step, steps = this.#progress.steps }: Partial<ImageProgress>): number | undefined {
    if (step === undefined) return undefined;
    const at = this.#now();
    this.#firstStep ??= { step, at };
    const done = step - this.#firstStep.step;
    if (done < ETA_AFTER_STEPS || !steps) return undefined;
    return ((at - this.#firstStep.at) / done) * Math.max(0, steps - step);
  }

  #report(): void {
    const { emit, messageId, callId } = this.#call;
    this.#lastReport = this.#now();
    const preview = this.#preview;
    const progress = { ...this.#progress, ...(preview && { preview }) };
    emit({ type: "tool_progress", messageId, callId, progress });
  }
}

/** Undefined for what isn't worth the work, or can't be read. */
export async function shrinkPreview({ mime, data }: Preview): Promise<Preview | undefined> {
  if (data.length <= PREVIEW_BYTES) return { mime, data };
  if (data.length > MAX_PREVIEW_CHARS) return undefined;
  const bytes = Buffer.from(data, "base64");
  const size = imageSize(bytes);
  if (!size || size.width * size.height > MAX_PREVIEW_PIXELS) return undefined;
  const fitted = await fitImage(bytes, mime, PREVIEW_SIDE, PREVIEW_BYTES);
  if (!fitted.ok) return undefined;
  const { image } = fitted;
  return { mime: image.mime, data: Buffer.from(image.bytes).toString("base64") };
}
