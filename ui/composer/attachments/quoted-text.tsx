/*
 * Shows the passage in a small card, clamped to five lines with its line breaks kept, next to a
 * button that drops it.
 */
import { X } from "lucide-react";
import { IconButton } from "../../kit/icon-button.tsx";

/** A passage to which the message will reply. */
export function QuotedText({ text, onRemove }: { text: string; onRemove: () => void }) {
  // The button is hidden by opacity alone, so the keyboard can still reach it, and focus makes it
  // visible; coarse pointers, which often can't hover, see it without either.
  return (
    // biome-ignore lint/a11y/useSemanticElements: a fieldset is for fields
    <div
      role="group"
      aria-label="Quoted text"
      className="group/quote relative max-h-[120px] min-h-14 w-[200px] shrink-0 overflow-hidden rounded-lg border bg-surface p-2.5"
    >
      <p className="line-clamp-5 whitespace-pre-wrap border-l-2 border-strong pl-2 text-sm text-secondary">
        {text}
      </p>
      <IconButton
        floating
        variant="secondary"
        size="xs"
        icon={X}
        label="Remove quoted text"
        onClick={onRemove}
        className="absolute top-1 right-1 opacity-0 group-hover/quote:opacity-100 group-focus-within/quote:opacity-100 pointer-coarse:opacity-100"
      />
    </div>
  );
}
