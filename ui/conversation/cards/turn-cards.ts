import type { ToolCallPart, ToolResultPart } from "@velmora/protocol/messages";
import type { ArtifactSummary } from "@velmora/protocol/workspaces";
import type { ComponentType } from "react";
import type { ToolStep } from "../transcript-types.ts";

export interface MediaCardProps {
  sessionId: string;
  step: ToolStep;
  /** The run waits for the person. */
  waiting: boolean;
}

export interface InlineVisualProps {
  sessionId: string;
  call: ToolCallPart;
  result: ToolResultPart | undefined;
  /** What has streamed in of the call's input. */
  inputText: string | undefined;
  running: boolean;
}

export interface ArtifactChipProps {
  sessionId: string;
  call: ToolCallPart;
  artifacts: Readonly<Record<string, ArtifactSummary>>;
  inputText: string | undefined;
  status: "failed" | "writing" | "done";
}

/** What a turn shows of calls that made something to look at or listen to. */
export interface TurnCards {
  readonly visual: ComponentType<InlineVisualProps>;
  readonly artifact: ComponentType<ArtifactChipProps>;
  readonly image: ComponentType<MediaCardProps>;
  readonly video: ComponentType<MediaCardProps>;
  readonly audio: ComponentType<MediaCardProps>;
}
