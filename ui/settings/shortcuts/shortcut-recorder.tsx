/*
 * Records one key combination. On mount it focuses its button and listens on the window in the
 * capture phase; each key press there is either a cancel, a binding to report, or ignored while it
 * keeps waiting. Losing focus cancels too, so the recorder can't linger once the user moves on.
 */
import { bindingOfEvent } from "@velmora/protocol/key-press";
import { useEffect, useRef } from "react";
import { isMac } from "../../client/platform.ts";
import { Button } from "../../kit/button.tsx";

export interface ShortcutRecorderProps {
  onPress: (binding: string) => void;
  onCancel: () => void;
}

/** Takes the next keys that are pressed, which reach nothing else meanwhile. */
export function ShortcutRecorder({ onPress, onCancel }: ShortcutRecorderProps) {
  const button = useRef<HTMLButtonElement>(null);
  // The listener is attached once, on mount, and would otherwise keep calling the handlers of the
  // first render. Going through the ref reaches the latest ones.
  const handlers = useRef({ onPress, onCancel });
  handlers.current = { onPress, onCancel };

  useEffect(() => {
    button.current?.focus();
    // Before anything else in the window hears of it: the app's own shortcuts listen there too.
    const capture = (event: KeyboardEvent) => {
      if (document.activeElement !== button.current) return;
      event.preventDefault();
      event.stopImmediatePropagation();
      const { ctrlKey, metaKey, altKey, shiftKey } = event;
      // Only a bare Escape cancels. With a modifier held it goes on as a possible binding.
      if (event.key === "Escape" && !ctrlKey && !metaKey && !altKey && !shiftKey) {
        handlers.current.onCancel();
        return;
      }
      const binding = bindingOfEvent(event, isMac);
      if (binding) handlers.current.onPress(binding);
    };
    window.addEventListener("keydown", capture, true);
    return () => window.removeEventListener("keydown", capture, true);
  }, []);

  // Cancel suppresses the default of pointer and mouse down so that pressing it doesn't take the
  // focus from the recording button, whose blur would cancel and could remove the row's buttons
  // before the click arrives.
  return (
    <div className="flex items-center gap-2">
      <Button
        ref={button}
        size="sm"
        aria-description="Press the new shortcut"
        className="inset-ring-2 inset-ring-focus-ring focus-visible:outline-none"
        onBlur={onCancel}
      >
        Press the new shortcut
      </Button>
      <Button
        size="sm"
        variant="ghost"
        onPointerDown={(event) => event.preventDefault()}
        onMouseDown={(event) => event.preventDefault()}
        onClick={onCancel}
      >
        Cancel
      </Button>
    </div>
  );
}
