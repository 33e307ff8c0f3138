/** How the desktop app stands with its own updates, as its windows show it. */
import type { UpdateChannel } from "./server-updates.ts";

export interface UpdateStatus {
  /** Of the app that runs. */
  readonly version: string;
  readonly channel: UpdateChannel;
  /** Whether it looks for newer versions by itself. */
  readonly automatic: boolean;
  readonly state: UpdateState;
  /** When there was nothing newer, last time. */
  readonly checkedAt: number | null;
}

export type UpdateState =
  | { readonly kind: "unsupported"; readonly reason: string }
  | { readonly kind: "idle" }
  | { readonly kind: "checking" }
  /** Manual: this copy can't replace itself, but can save the new version's disk image. */
  | { readonly kind: "available"; readonly version: string; readonly manual?: true }
  /** The version may be empty while it isn't known. */
  | { readonly kind: "downloading"; readonly percent: number; readonly version: string }
  | { readonly kind: "downloaded"; readonly version: string }
  /** The disk image is in the Downloads folder. */
  | { readonly kind: "saved"; readonly version: string }
  | { readonly kind: "error"; readonly message: string };
