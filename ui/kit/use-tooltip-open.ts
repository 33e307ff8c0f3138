import type { Tooltip } from "@base-ui/react/tooltip";
import { useEffect, useRef, useState } from "react";

/**
 * Opens a tooltip for the focus as late as for the pointer: somebody who tabs through a row of buttons, or
 * whose focus comes back from a menu, would otherwise see each one flash.
 */
export function useTooltipOpen(delay: number) {
  const [open, setOpen] = useState(false);
  const timer = useRef<ReturnType<typeof setTimeout>>(undefined);
  useEffect(() => () => clearTimeout(timer.current), []);

  const onOpenChange: Tooltip.Root.Props["onOpenChange"] = (next, { reason }) => {
    clearTimeout(timer.current);
    if (next && reason === "trigger-focus") timer.current = setTimeout(() => setOpen(true), delay);
    else setOpen(next);
  };
  return { open, onOpenChange, cancel: () => clearTimeout(timer.current) };
}
