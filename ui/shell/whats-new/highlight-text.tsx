/*
 * Lays out one piece of release news as an icon beside its title and body. Pictured items get it
 * beneath their media through ReleaseHighlight, plain ones straight from the section.
 */
import { Icon } from "../../kit/icon.tsx";
import type { ReleaseHighlightItem } from "./release-notes.ts";

export function HighlightText({ item }: { item: ReleaseHighlightItem }) {
  return (
    <div className="flex gap-3">
      <span className="grid size-8 shrink-0 place-items-center rounded-md bg-interactive-subtle text-interactive-text">
        <Icon icon={item.icon} />
      </span>
      <div className="min-w-0">
        <h4 className="font-name">{item.title}</h4>
        <p className="text-secondary">{item.body}</p>
      </div>
    </div>
  );
}
