import type { DesktopBridge } from "@velmora/protocol/desktop-bridge";

/** What the shell writes in front of the script that runs before each page of a window. */
export interface PageConfig
  extends Pick<DesktopBridge, "platform" | "device" | "hourCycle" | "addresses"> {
  /** The name under which the page finds its line to the shell, until this script has taken it. */
  readonly binding: string;
  /** The name under which the shell finds what takes its messages. */
  readonly receiver: string;
  readonly origin: string;
}
