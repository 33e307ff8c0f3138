/*
 * Shows one question with its type, its text and, unless it is a yes-or-no question, its options.
 * It keeps no state: each edit hands a whole new question to `onChange`. A change of type goes
 * through `withType`, which supplies the first options where they are needed, while text and
 * options are replaced directly.
 */
import type { DecisionQuestionType } from "@velmora/protocol/decisions";
import { X } from "lucide-react";
import { Field } from "../../kit/field.tsx";
import { IconButton } from "../../kit/icon-button.tsx";
import { SegmentedControl } from "../../kit/segmented-control.tsx";
import { TextInput } from "../../kit/text-input.tsx";
import { type DecideErrors, type DecideQuestion, withType } from "./decide-form.ts";
import { DecideOptionsEditor } from "./decide-options-editor.tsx";

/**
 * `as const` keeps each `value` a literal, so the items fit the control's question type and not
 * just `string`.
 */
const types = [
  { value: "yesno", label: "Yes or no" },
  { value: "choice", label: "Pick one" },
  { value: "score", label: "Score" },
] as const;

/**
 * The `Record` type makes the compiler ask for an example for each question type; one added to the
 * protocol needs an entry in `types` as well to be selectable.
 */
const placeholders: Record<DecisionQuestionType, string> = {
  yesno: "Does it ask for a reply?",
  choice: "What is it mostly about?",
  score: "How urgent is it?",
};

interface DecideQuestionCardProps {
  question: DecideQuestion;
  /** From 1. */
  place: number;
  errors?: DecideErrors["questions"][number];
  /** It was just added. */
  focus: boolean;
  /**
   * The question passed on has the same `key` as before, and the receiver finds the one to replace
   * by it.
   */
  onChange: (question: DecideQuestion) => void;
  /** Absent for the only question. */
  onRemove?: () => void;
}

export function DecideQuestionCard(props: DecideQuestionCardProps) {
  const { question, place, errors, focus, onChange, onRemove } = props;
  // Also the accessible name of the text field, whose `Field` is given no label.
  const name = `Question ${place}`;
  return (
    <div className="flex flex-col gap-2.5 rounded-lg border border-border p-3">
      <div className="flex flex-wrap items-center gap-x-2 gap-y-1.5">
        <h3 className="flex-1 font-name whitespace-nowrap">{name}</h3>
        <SegmentedControl<DecisionQuestionType>
          aria-label={`${name} type`}
          size="sm"
          items={types}
          value={question.type}
          onValueChange={(type) => onChange(withType(question, type))}
        />
        {onRemove && (
          <IconButton size="sm" icon={X} label={`Remove question ${place}`} onClick={onRemove} />
        )}
      </div>
      <Field error={errors?.text}>
        <TextInput
          aria-label={name}
          placeholder={placeholders[question.type]}
          autoFocus={focus}
          value={question.text}
          onChange={(event) => onChange({ ...question, text: event.target.value })}
        />
      </Field>
      {question.type !== "yesno" && (
        <DecideOptionsEditor
          question={question}
          place={place}
          error={errors?.options}
          onChange={(options) => onChange({ ...question, options })}
        />
      )}
    </div>
  );
}
