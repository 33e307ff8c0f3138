import { Badge } from "../kit/badge.tsx";
import { TextButton } from "../kit/text-button.tsx";

export interface OriginBadgeProps {
  origin: "project" | "local";
  onReset: () => unknown;
}

/** Says that the open project's own settings file sets the value, and lets it go. */
export function OriginBadge({ origin, onReset }: OriginBadgeProps) {
  return (
    <span className="inline-flex items-center gap-1.5">
      <Badge>{origin === "local" ? "Local" : "Project"}</Badge>
      <TextButton className="text-sm" onClick={onReset}>
        Reset
      </TextButton>
    </span>
  );
}
