import { useSyncExternalStore } from "react";
import { createSignal } from "./signal.ts";

interface Waiting<Question, Answer> {
  readonly question: Question;
  readonly answer: (answer: Answer) => void;
}

/**
 * Questions that any part of the window may ask the person, one after another. They wait until the
 * dialog that shows them is mounted: what nobody could see is never taken for answered.
 */
export function createQuestionQueue<Question, Answer>() {
  const changed = createSignal();
  let waiting: readonly Waiting<Question, Answer>[] = [];

  return {
    ask(question: Question): Promise<Answer> {
      return new Promise((resolve) => {
        const entry = {
          question,
          answer: (answer: Answer) => {
            waiting = waiting.filter((other) => other !== entry);
            changed.emit();
            resolve(answer);
          },
        };
        waiting = [...waiting, entry];
        changed.emit();
      });
    },
    /** All that wait, the oldest first, for the dialog. */
    useWaiting: () => useSyncExternalStore(changed.on, () => waiting),
  };
}
