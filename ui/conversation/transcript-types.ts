import type { ImageProgress } from "@velmora/protocol/images";
import type {
  Message,
  Notice,
  Part,
  ToolCallPart,
  ToolResultPart,
} from "@velmora/protocol/messages";

/** One unit of the transcript. */
export type TranscriptGroup =
  | { readonly kind: "user"; readonly message: Message }
  /** One turn: replies, the results of their tools, and notices that arrived while it went on. */
  | { readonly kind: "assistant"; readonly messages: readonly Message[] }
  | { readonly kind: "compaction"; readonly message: Message };

/** One part of a message. `key` stays the same while the message streams. */
export interface PartRef<P extends Part = Part> {
  readonly key: string;
  readonly message: Message;
  readonly index: number;
  readonly part: P;
}

/** One item of an assistant's turn. */
export type TurnItem =
  | { readonly kind: "activity"; readonly key: string; readonly steps: readonly PartRef[] }
  | { readonly kind: "thinking" | "text"; readonly ref: PartRef }
  | { readonly kind: SpecialToolItemKind; readonly ref: PartRef<ToolCallPart> }
  | { readonly kind: "error" | "refusal"; readonly message: Message };

/** Tools whose calls are shown as something of their own, not as a step. */
export const specialToolItems = {
  artifact: "artifact",
  inline_visual: "visual",
  GenerateImage: "image",
  GenerateVideo: "video",
  GenerateAudio: "audio",
} as const;

export type SpecialToolItemKind = (typeof specialToolItems)[keyof typeof specialToolItems];

export interface ThinkingStep {
  readonly kind: "thinking";
  readonly key: string;
  readonly text: string;
  /** More may follow. */
  readonly active: boolean;
}

export interface NoticeStep {
  readonly kind: "notice";
  readonly key: string;
  readonly notice: Notice;
}

export interface ToolStep {
  readonly kind: "tool";
  readonly key: string;
  readonly call: ToolCallPart;
  readonly result?: ToolResultPart | undefined;
  readonly running: boolean;
  readonly since: number;
  readonly output?: string | undefined;
  readonly progress?: ImageProgress | undefined;
}

/** One step of a turn with what is known of it right now. */
export type StepItem = ThinkingStep | NoticeStep | ToolStep;
