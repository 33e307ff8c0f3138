/*
 * Connects the dictation of a message box to its button. State and actions come in through
 * `dictation`, while changes to the language and to holding are written as preferences. A stop
 * from the button is always forced, and its promise isn't waited for.
 */
import { useSetPref } from "../../client/prefs-queries.ts";
import { DictationButton } from "./dictation-button.tsx";
import type { useComposerDictation } from "./use-composer-dictation.ts";

export type ComposerDictation = ReturnType<typeof useComposerDictation>;

/** The microphone button of a message box. */
export function DictationControl({ dictation }: { dictation: ComposerDictation }) {
  const { phase, binding, language, holdToRecord, start, stop } = dictation;
  const setPref = useSetPref();
  return (
    <DictationButton
      phase={phase}
      binding={binding}
      onStart={start}
      onStop={() => void stop({ force: true })}
      language={language}
      onLanguage={(value) => setPref.mutate({ path: ["dictation", "language"], value })}
      holdToRecord={holdToRecord}
      onHoldToRecord={(value) => setPref.mutate({ path: ["dictation", "holdToRecord"], value })}
    />
  );
}
