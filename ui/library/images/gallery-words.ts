import type { GeneratedImage, ImageModelInfo } from "@velmora/protocol/images";

export type GalleryKind = "all" | "image" | "video" | "audio";

/** The value of a filter that filters nothing. */
export const ALL = "all";

export interface Offered {
  readonly videos: boolean;
  readonly sounds: boolean;
}

const nouns = { video: "videos", image: "images", audio: "sounds" } as const;

/** What the page would show if there was any. */
export function galleryNoun(kind: GalleryKind, { videos, sounds }: Offered): string {
  if (kind !== ALL) return nouns[kind];
  if (videos && sounds) return "images, videos or sounds";
  if (videos) return "images or videos";
  return sounds ? "images or sounds" : "images";
}

export function nothingFoundText(noun: string, search: string, kind: GalleryKind): string {
  if (search) return `No ${noun} match “${search}”.`;
  return kind === ALL ? `No ${noun} from this model yet.` : `No ${noun} yet.`;
}

/** The models to filter by: those that can be used, then others that made something. */
export function galleryModels(
  models: readonly ImageModelInfo[],
  items: readonly GeneratedImage[],
): { value: string; label: string }[] {
  const names = new Map(
    models.filter(({ hidden }) => !hidden).map(({ ref, displayName }) => [ref, displayName]),
  );
  for (const { ref, modelName } of items) if (!names.has(ref)) names.set(ref, modelName);
  return [...names].map(([value, label]) => ({ value, label }));
}

/** In the units of disks and bills. */
export function formatStorageSize(bytes: number): string {
  if (bytes >= 1e9) return `${(bytes / 1e9).toFixed(1)} GB`;
  if (bytes >= 1e6) return `${Math.round(bytes / 1e6)} MB`;
  return `${Math.max(1, Math.round(bytes / 1e3))} KB`;
}
