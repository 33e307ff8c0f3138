import type { UpdateStatus } from "@velmora/protocol/desktop-updates";
import type { UpdateChannel } from "@velmora/protocol/server-updates";
import type { AppUpdater } from "./app-updater.ts";
import type { BundleSwap } from "./bundle-swap.ts";
import type { UpdateFetch } from "./signature-gate.ts";

export interface UpdateOptions {
  readonly updater: AppUpdater;
  /** As Node.js names them. */
  readonly platform: string;
  readonly arch: string;
  readonly version: string;
  readonly channel: UpdateChannel;
  readonly automatic: boolean;
  readonly save: (change: { channel?: UpdateChannel; automatic?: boolean }) => Promise<unknown>;
  readonly fetch: UpdateFetch;
  readonly now: () => number;
  /** The person's folder for downloads. */
  readonly downloads: string;
  /** Shows a file in the system's file manager. */
  readonly reveal: (path: string) => void;
  readonly onStatus: (status: UpdateStatus) => void;
  /** Null when there is none; else without a slash at its end. */
  readonly publicFeed: string | null;
  readonly publicKey: string;
  /** On macOS, for a packaged app. */
  readonly swap: BundleSwap | null;
  readonly quit: () => void;
}
