import type { GeneratedImage } from "@velmora/protocol/images";

type Kind = "image" | "video" | "audio";

/** The items of one kind, where each stands in the whole list, and which of them is open. */
export function shownOfKind(items: readonly GeneratedImage[], opened: number | null, kind: Kind) {
  const positions = items.flatMap((item, at) => ((item.kind ?? "image") === kind ? [at] : []));
  const index = opened === null ? -1 : positions.indexOf(opened);
  return {
    items: positions.flatMap((at) => items[at] ?? []),
    positions,
    index: index < 0 ? null : index,
  };
}
