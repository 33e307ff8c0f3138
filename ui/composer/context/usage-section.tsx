/*
 * Frames a block of usage figures with a heading, which also names the section for screen readers,
 * and a button that calls `onOpenUsage`. The plan limits and the usage summary both put their
 * content inside it.
 */
import { ExternalLink } from "lucide-react";
import type { ReactNode } from "react";
import { IconButton } from "../../kit/icon-button.tsx";

export interface UsageSectionProps {
  title: string;
  onOpenUsage: () => void;
  children: ReactNode;
}

/** What a model costs, below what it remembers. */
export function UsageSection({ title, onOpenUsage, children }: UsageSectionProps) {
  return (
    <section aria-label={title} className="mt-3 border-t border-subtle pt-2">
      <div className="mb-1 flex items-center gap-2">
        <h3 className="flex-1 font-name">{title}</h3>
        <IconButton
          size="xs"
          icon={ExternalLink}
          label="Open Usage in Settings"
          onClick={onOpenUsage}
        />
      </div>
      {children}
    </section>
  );
}
