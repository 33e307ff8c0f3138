import { type KeyboardEvent, type RefObject, useLayoutEffect, useRef, useState } from "react";
import { usePrefs } from "../../client/prefs-queries.ts";
import { matchesShortcut, useShortcut } from "../../client/shortcuts.ts";
import { useIsActiveCell } from "../../client/split-cell.ts";
import { useWindowShortcut } from "../../client/use-window-shortcut.ts";
import { anchorAt, applyDictation, type DictationAnchor } from "./dictated-text.ts";
import { useCanDictate } from "./use-can-dictate.ts";
import { useDictationEngine } from "./use-dictation-engine.ts";
import { useHold } from "./use-hold.ts";

export interface DictatingBox {
  readonly text: string;
  readonly area: RefObject<HTMLTextAreaElement | null>;
  readonly edit: (text: string, caret: number) => void;
  readonly submit: (text: string) => void;
}

interface StopOptions {
  /** Sends the message with the words. */
  readonly send?: boolean;
  /** What was typed meanwhile, to stand after the words. */
  readonly typed?: string;
  /** Waits no longer for the final words. */
  readonly force?: boolean;
}

/** Speaking in a message box: from the first press to the words in its text. */
export function useComposerDictation(box: DictatingBox) {
  const { area } = box;
  const [anchor, setAnchor] = useState<DictationAnchor | null>(null);
  const pendingStop = useRef<{ send: boolean; typed: string } | null>(null);
  const language = usePrefs().prefs?.dictation.language ?? "auto";
  const holdToRecord = usePrefs().prefs?.dictation.holdToRecord ?? true;
  const isAvailable = useCanDictate();
  const dictation = useDictationEngine({
    language,
    onEnded: (words) => {
      // Whatever went wrong, nothing is sent of which a part may be missing.
      if (pendingStop.current) pendingStop.current.send = false;
      finish.current(words);
    },
    onLeft: (words) => anchor && box.edit(applyDictation(anchor, words).text, 0),
  });
  const { engine, phase, heard } = dictation;
  const isBusy = anchor !== null || phase !== "idle";

  const finish = useRef<(words: string) => void>(() => {});
  useLayoutEffect(() => {
    finish.current = (words) => {
      const stop = pendingStop.current;
      pendingStop.current = null;
      finish.current = () => {};
      if (!anchor) return;
      setAnchor(null);
      const { text } = box;
      const place = text === anchor.original ? anchor : anchorAt(text, text.length, text.length);
      const { text: written, caret } = applyDictation(place, words);
      const typed = stop?.typed ?? "";
      const next = written.slice(0, caret) + typed + written.slice(caret);
      if (next === text) area.current?.focus();
      else box.edit(next, caret + typed.length);
      if (stop?.send) box.submit(next);
    };
  });

  const start = () => {
    const { current } = area;
    if (!isAvailable || isBusy || !current) return;
    setAnchor(anchorAt(box.text, current.selectionStart, current.selectionEnd));
    current.focus();
    void engine.start();
  };
  const cancel = () => {
    engine.cancel();
    pendingStop.current = null;
    setAnchor(null);
    area.current?.focus();
  };
  const stop = async ({ send = false, typed = "", force = false }: StopOptions = {}) => {
    if (!anchor) return engine.cancel();
    const pending = pendingStop.current;
    if (pending) {
      pending.send ||= send;
      pending.typed += typed;
      if (force) void engine.stop();
      return;
    }
    pendingStop.current = { send, typed };
    finish.current(await engine.stop());
  };

  const binding = useShortcut("dictate");
  useDictateShortcut({ area, binding, isAvailable, isBusy, holdToRecord, start, stop });
  useWindowShortcut((event) => {
    const target = event.target instanceof Element ? event.target : null;
    const isElsewhere = target?.closest("[role=menu],[role=dialog],[role=listbox]");
    if (!anchor || event.key !== "Escape" || target === area.current || isElsewhere) return;
    event.preventDefault();
    cancel();
  });

  return {
    ...dictation,
    isAvailable,
    language,
    holdToRecord,
    binding,
    /** The button shows that it began before the microphone is open. */
    phase: anchor && phase === "idle" ? ("starting" as const) : phase,
    anchor,
    /** The text as it would be if the dictation ended now. */
    written: anchor ? applyDictation(anchor, heard).text : box.text,
    start,
    stop,
    /** Takes every key that means something else while somebody speaks. */
    onKeyDown(event: KeyboardEvent): boolean {
      if (!anchor) return false;
      if (event.nativeEvent.isComposing || matchesShortcut(binding, event)) return true;
      const { key } = event;
      const isCharacter = [...key].length === 1 && !event.ctrlKey && !event.metaKey;
      if (key === "Escape") cancel();
      else if (key === "Enter" && !event.shiftKey) void stop({ send: true });
      else if (isCharacter) void stop({ typed: key });
      else if (key === "Backspace" || key === "Delete") void stop();
      else return true;
      event.preventDefault();
      return true;
    },
  };
}

interface DictateShortcut {
  area: RefObject<HTMLTextAreaElement | null>;
  binding: string | null;
  isAvailable: boolean;
  isBusy: boolean;
  holdToRecord: boolean;
  start: () => void;
  stop: (options?: StopOptions) => unknown;
}

/** The keys that start and stop it, or record while they are held. */
function useDictateShortcut(props: DictateShortcut): void {
  const { area, binding, isAvailable, isBusy, start, stop } = props;
  const isActiveCell = useIsActiveCell();
  const held = useHold(["keyup"], () => props.holdToRecord && stop());
  useWindowShortcut((event) => {
    if (!isAvailable || !isActiveCell || !matchesShortcut(binding, event)) return;
    if (!isBusy && area.current !== boxToDictateInto()) return;
    event.preventDefault();
    if (event.repeat) return;
    if (isBusy) return void stop({ force: true });
    held();
    start();
  });
}

const boxes = "textarea[aria-label=Message]";

/** The message box that has the focus, else the first one of the page or of the split view's active cell. */
function boxToDictateInto(): Element | null {
  if (document.activeElement?.matches(boxes)) return document.activeElement;
  const cell = document.querySelector("[data-split-cell=active]") ?? document;
  return cell.querySelector(boxes);
}
