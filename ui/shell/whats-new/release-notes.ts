import type { LucideIcon } from "lucide-react";

/** A clip or picture; files of this folder, imported, so that the build finds them. */
export interface ReleaseMedia {
  readonly src: string;
  /** The still picture shown before the clip, and instead of it to people who want little motion. */
  readonly poster?: string;
  /** What the clip shows, in a sentence. */
  readonly alt: string;
}

export interface ReleaseHighlightItem {
  readonly icon: LucideIcon;
  readonly title: string;
  readonly body: string;
  readonly media?: ReleaseMedia;
}

export interface ReleaseNote {
  /** Three numbers, exactly as the app names its version. */
  readonly version: string;
  readonly intro: string;
  readonly highlights: readonly ReleaseHighlightItem[];
  /** Smaller news, a short sentence each. */
  readonly also: readonly string[];
}

/**
 * What each released version brought, the newest first. A release adds its entry; the app speaks of news
 * only when the running version has one, which betas don't.
 */
export const ReleaseNotes: readonly ReleaseNote[] = [];
