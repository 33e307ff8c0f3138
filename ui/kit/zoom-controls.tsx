/*
 * Draws the zoom buttons in a corner of the stage; the view itself belongs to the caller, which
 * gets a callback for each press.
 */
import { Minus, Plus } from "lucide-react";
import { Button } from "./button.tsx";
import { IconButton } from "./icon-button.tsx";

interface ZoomControlsProps {
  /**
   * Shown only while zoomed; at the fitted size the word Fit stands in its place.
   */
  percent: number;
  /**
   * False disables zooming out and fitting, as there is nothing to go back from.
   */
  zoomed: boolean;
  onFit: () => void;
  onZoomIn: () => void;
  onZoomOut: () => void;
}

export function ZoomControls({ percent, zoomed, onFit, onZoomIn, onZoomOut }: ZoomControlsProps) {
  return (
    <div className="absolute bottom-4 left-4 flex items-center gap-0.5 rounded-lg border border-border bg-surface-popover p-1 shadow-popover narrow:hidden">
      <IconButton icon={Minus} label="Zoom out" disabled={!zoomed} onClick={onZoomOut} />
      <Button
        variant="ghost"
        size="sm"
        disabled={!zoomed}
        aria-label={zoomed ? "Fit to window" : undefined}
        onClick={onFit}
        className="w-14 px-0 tabular-nums"
      >
        {zoomed ? `${percent}%` : "Fit"}
      </Button>
      <IconButton icon={Plus} label="Zoom in" onClick={onZoomIn} />
    </div>
  );
}
