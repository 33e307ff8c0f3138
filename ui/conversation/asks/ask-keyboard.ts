import { type RefObject, useEffect, useEffectEvent } from "react";
import { isMac } from "../../client/platform.ts";

/** What keys do on a question's card. Letters and digits count only within the card. */
export interface AskKeys {
  readonly escape?: () => void;
  /** Command or Ctrl with Enter. */
  readonly mod?: () => void;
  readonly modShift?: () => void;
  readonly digit?: (digit: number) => void;
  readonly letters?: Readonly<Record<string, () => void>>;
}

const textFields = 'input, textarea, [contenteditable="true"]';

/**
 * Hears the document's keys before anything else does, so that Escape refuses a question and doesn't
 * stop the reply.
 */
export function useAskKeyboard(card: RefObject<HTMLElement | null>, keys: AskKeys): void {
  const onKeyDown = useEffectEvent((event: KeyboardEvent) => {
    const run = actionOf(event, card.current, keys);
    if (!run) return;
    event.preventDefault();
    event.stopImmediatePropagation();
    run();
  });
  useEffect(() => {
    const listener = (event: KeyboardEvent) => onKeyDown(event);
    document.addEventListener("keydown", listener, { capture: true });
    return () => document.removeEventListener("keydown", listener, { capture: true });
  }, []);
}

function actionOf(
  event: KeyboardEvent,
  card: HTMLElement | null,
  keys: AskKeys,
): (() => void) | undefined {
  const { key, altKey, ctrlKey, metaKey, shiftKey } = event;
  if (event.isComposing || altKey) return undefined;
  const target = event.target instanceof Element ? event.target : null;
  const isPlain = !metaKey && !ctrlKey && !shiftKey;
  const hasMod = isMac ? metaKey && !ctrlKey : ctrlKey && !metaKey;

  if (key === "Escape") return isPlain && !belongsToPopup(target) ? keys.escape : undefined;
  if (key === "Enter" && hasMod) return shiftKey ? keys.modShift : keys.mod;

  const isInCard = target && (card?.contains(target) || target.closest("[data-ask-view]"));
  if (!isPlain || !isInCard || target.closest(textFields)) return undefined;
  const { digit } = keys;
  if (/^[1-9]$/.test(key)) return digit && (() => digit(Number(key)));
  const letters = keys.letters ?? {};
  const letter = key.toLowerCase();
  return Object.hasOwn(letters, letter) ? letters[letter] : undefined;
}

/** An open menu or dialog closes first; the reason's field closes whatever else is open. */
function belongsToPopup(target: Element | null): boolean {
  if (target?.closest("[data-reason-field]")) return false;
  const hasPopup = document.querySelector('[role="menu"], [role="dialog"]') !== null;
  return hasPopup || target?.closest('[aria-expanded="true"]') != null;
}
