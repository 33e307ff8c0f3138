/*
 * Steps to the version before or after the shown one, and leaves it to the caller to show it.
 */
import { ChevronLeft, ChevronRight } from "lucide-react";
import { IconButton } from "../../kit/icon-button.tsx";

export interface ArtifactVersionPickerProps {
  shown: number;
  latest: number;
  /** Null follows the newest. */
  onVersion: (version: number | null) => void;
}

/**
 * With 5 as the latest, going on from 3 reports 4, but going on from 4 reports null and not 5. The
 * panel is then not pinned and moves along when version 6 appears.
 */
export function ArtifactVersionPicker({ shown, latest, onVersion }: ArtifactVersionPickerProps) {
  return (
    <span className="flex items-center text-muted text-sm tabular-nums">
      <IconButton
        size="xs"
        icon={ChevronLeft}
        label="Previous version"
        disabled={shown <= 1}
        onClick={() => onVersion(shown - 1)}
      />
      v{shown}/{latest}
      <IconButton
        size="xs"
        icon={ChevronRight}
        label="Next version"
        disabled={shown >= latest}
        onClick={() => onVersion(shown + 1 >= latest ? null : shown + 1)}
      />
    </span>
  );
}
