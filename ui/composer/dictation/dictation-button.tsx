/*
 * Turns presses, keys and right-clicks on the microphone button into calls to start, stop or open
 * the settings menu. It doesn't record anything itself: `phase` comes from outside and decides
 * what a press means and how the button looks. Pointers act on the way down, which is what makes
 * holding possible, and the click handler is left to the keyboard.
 */
import { Mic } from "lucide-react";
import { useRef, useState } from "react";
import { shortcutLabel } from "../../client/shortcuts.ts";
import { Button } from "../../kit/button.tsx";
import { Icon } from "../../kit/icon.tsx";
import { Spinner } from "../../kit/spinner.tsx";
import { Tooltip } from "../../kit/tooltip.tsx";
import type { DictationState } from "./dictation-engine.ts";
import { DictationMenu, type DictationMenuProps } from "./dictation-menu.tsx";
import { useHold } from "./use-hold.ts";

export interface DictationButtonProps
  extends Pick<DictationMenuProps, "language" | "onLanguage" | "holdToRecord" | "onHoldToRecord"> {
  phase: DictationState["phase"];
  binding: string | null;
  onStart: () => void;
  onStop: () => void;
}

/** A click starts and stops dictation; held, it records as long as it is held. */
export function DictationButton({
  phase,
  binding,
  onStart,
  onStop,
  ...menu
}: DictationButtonProps) {
  const [isMenuOpen, setIsMenuOpen] = useState(false);
  const button = useRef<HTMLButtonElement>(null);
  // Starting and finishing count as active, so a press in those phases calls `onStop` again
  // instead of beginning a second dictation.
  const isActive = phase !== "idle";
  const isWaiting = phase === "starting" || phase === "finishing";

  // Letting go stops the recording only with `holdToRecord`; otherwise it runs on until the next
  // press. A cancelled pointer counts as letting go, since no `pointerup` follows it.
  const held = useHold(["pointerup", "pointercancel"], () => menu.holdToRecord && onStop());
  // The hold is armed before the start, and only by a press that starts something; a press that
  // stops has no release to wait for.
  const press = () => {
    if (isActive) return onStop();
    held();
    onStart();
  };

  const keys = shortcutLabel(binding);
  const idleHint = menu.holdToRecord ? "Press and hold to record" : "Click to dictate";
  return (
    <>
      <Tooltip
        disabled={isMenuOpen}
        content={
          <>
            {isActive ? "Stop dictation" : idleHint}
            {keys && <span className="ml-2 opacity-70">{keys}</span>}
            {!isActive && (
              <span className="block opacity-70">Right-click for microphone settings</span>
            )}
          </>
        }
      >
        <Button
          ref={button}
          iconOnly
          variant={isActive ? "brand" : "ghost"}
          aria-label={isActive ? "Stop dictation" : "Dictate"}
          aria-pressed={isActive}
          aria-haspopup="menu"
          aria-expanded={isMenuOpen}
          // The message box keeps the focus.
          onMouseDown={(event) => event.preventDefault()}
          onPointerDown={(event) => {
            // Only the main button of the first pointer counts, so a right-click opens the menu
            // without recording and a second finger does nothing.
            if (event.button === 0 && event.isPrimary) press();
          }}
          onClick={(event) => {
            // Without a pointer it was a key.
            if (event.detail === 0) (isActive ? onStop : onStart)();
          }}
          onContextMenu={(event) => {
            event.preventDefault();
            setIsMenuOpen(true);
          }}
          className={isMenuOpen && !isActive ? "bg-fill-ghost-hover text-primary" : undefined}
        >
          {isWaiting ? <Spinner /> : <Icon icon={Mic} />}
        </Button>
      </Tooltip>
      <DictationMenu open={isMenuOpen} onOpenChange={setIsMenuOpen} anchor={button} {...menu} />
    </>
  );
}
