/**
 * What the app and its sandboxed pages say to each other by window messages. The pages have no origin of
 * their own, so both sides know each other by the window that a message comes from.
 */
import type { ArtifactType } from "@velmora/protocol/workspaces";

export type SandboxTheme = "light" | "dark";

/** To the page that draws artifacts, once for each `ready`. */
export interface ArtifactRenderMessage {
  readonly type: "render";
  readonly artifactType: ArtifactType;
  readonly content: string;
  readonly theme: SandboxTheme;
}

export type ArtifactRuntimeMessage =
  | { readonly type: "ready" | "rendered" }
  | { readonly type: "error"; readonly message: string }
  /** From the artifact's own code: what the person picked or entered. */
  | { readonly type: "velmora-state"; readonly state: unknown };

/** To the page that draws visuals within an answer. */
export type InlineVisualHostMessage =
  | {
      readonly type: "inline:render";
      readonly html: string;
      /** The model has finished it: its scripts may run. */
      readonly final: boolean;
      readonly theme: SandboxTheme;
      readonly reducedMotion: boolean;
    }
  | { readonly type: "inline:visibility"; readonly visible: boolean }
  | { readonly type: "inline:export" };

export type InlineVisualPageMessage =
  | { readonly type: "inline:ready" | "inline:rendered" }
  | { readonly type: "inline:height"; readonly height: number }
  | { readonly type: "inline:error"; readonly message: string }
  | { readonly type: "inline:export"; readonly html: string };

/** All sandboxed pages run in one process: this asks one of them whether that process still answers. */
export const SANDBOX_PING = "sandbox:ping";
export const SANDBOX_PONG = "sandbox:pong";
