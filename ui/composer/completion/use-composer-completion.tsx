/*
 * Decides from text and caret whether a command or a mention is being completed, and returns the
 * list, a key handler and the ARIA attributes for the message box. Both option hooks run on each
 * render, with null for the kind that is not being written. The box should offer each key to
 * `onKeyDown` first and act on it itself only when that returns false.
 */
import { type KeyboardEvent, type ReactNode, useId, useState } from "react";
import type { AnswerWithOption } from "../../conversation/coop/answer-with-groups.ts";
import type { ComposerCommand } from "../composer-command.ts";
import { CompletionList } from "./completion-list.tsx";
import { commandQuery, mentionAtCaret } from "./mention-at-caret.ts";
import { useCommandOptions } from "./use-command-options.tsx";
import { useMentionOptions } from "./use-mention-options.tsx";

interface Input {
  text: string;
  caret: number;
  commands: readonly ComposerCommand[];
  workspaceId: string | undefined;
  models: readonly AnswerWithOption[] | undefined;
  onModel: ((option: AnswerWithOption) => void) | undefined;
  onChange: (text: string, caret: number) => void;
}

export interface Completion {
  readonly list: ReactNode;
  /** Whether the key was meant for the list. */
  readonly onKeyDown: (event: KeyboardEvent) => boolean;
  readonly attributes: Record<`aria-${string}`, string | undefined>;
}

/** Completes "/" and "@" in a message box. */
export function useComposerCompletion(input: Input): Completion {
  const { text, caret, workspaceId, models, onModel } = input;
  const id = useId();
  // Stored with the trigger it was set for, so a changed query falls back to the first row without
  // a reset.
  const [highlight, setHighlight] = useState({ trigger: "", index: 0 });
  // Escape hides the list for exactly this text; a different text shows it again.
  const [dismissedText, setDismissedText] = useState<string | null>(null);

  const command = commandQuery(text);
  const canMention = workspaceId !== undefined || (models !== undefined && onModel !== undefined);
  const mention = command === null && canMention ? mentionAtCaret(text, caret) : null;
  const trigger =
    command !== null ? `/${command}` : mention ? `@${mention.start}:${mention.query}` : null;
  const commandOptions = useCommandOptions({ ...input, query: command });
  const mentionOptions = useMentionOptions({ ...input, mention });
  const options = command !== null ? commandOptions : mentionOptions;

  // A file search without hits still counts, so the list can say so; commands or models without a
  // match hide it.
  const hasAnswer = options !== null && (options.length > 0 || (mention && workspaceId));
  const isShown = trigger !== null && text !== dismissedText && Boolean(hasAnswer);
  if (!isShown || !options) {
    return { list: null, onKeyDown: () => false, attributes: { "aria-autocomplete": "list" } };
  }

  // Clamped because the options can shrink under the same trigger; it is -1 when there are none.
  const index = Math.min(highlight.trigger === trigger ? highlight.index : 0, options.length - 1);
  const move = (to: number) => setHighlight({ trigger, index: to });
  // While the list is empty, Escape is the one key it takes. The arrows wrap: with 5 rows, down
  // from 4 gives 0 and up from 0 gives 4.
  const onKeyDown = (event: KeyboardEvent): boolean => {
    const { key, shiftKey } = event;
    // Enter during an IME composition confirms the composed characters, so it must not pick a row.
    const picks = key === "Tab" || (key === "Enter" && !shiftKey && !event.nativeEvent.isComposing);
    if (key === "Escape") setDismissedText(text);
    else if (!options.length) return false;
    else if (key === "ArrowDown") move((index + 1) % options.length);
    else if (key === "ArrowUp") move((index - 1 + options.length) % options.length);
    else if (picks) options[index]?.pick();
    else return false;
    event.preventDefault();
    return true;
  };

  return {
    list: (
      <CompletionList
        id={id}
        label={command !== null ? "Commands" : workspaceId !== undefined ? "Files" : "Models"}
        options={options}
        highlighted={index}
        onHighlight={move}
      />
    ),
    onKeyDown,
    attributes: {
      "aria-autocomplete": "list",
      "aria-controls": id,
      "aria-activedescendant": options.length ? `${id}-${index}` : undefined,
    },
  };
}
