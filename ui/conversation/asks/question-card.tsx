/*
 * Asks the person one or more questions and sends all the answers together. QuestionCard holds one
 * Choice for each question, in the same order, and QuestionField draws a question and reports
 * changes as update functions. The answer texts are derived from the choices on each render, and
 * Submit waits until none of them is empty. Skipping sends an empty set of answers.
 */
import type { Question, QuestionRequest } from "@velmora/protocol/interactions";
import { useState } from "react";
import { AutoGrowTextArea } from "../../kit/auto-grow-text-area.tsx";
import { Badge } from "../../kit/badge.tsx";
import { AskButton, AskButtonBar, enterKeyCap, modKeyCap } from "./ask-buttons.tsx";
import { AskCard } from "./ask-card.tsx";
import type { AskProps } from "./ask-props.ts";
import { OptionRow } from "./option-row.tsx";
import { type Choice, chooseOption, chooseOther, questionAnswerText } from "./question-choice.ts";

/** Up to four questions with answers to choose from, or one of the person's own. */
export function QuestionCard({ request, sending, respond }: AskProps<QuestionRequest>) {
  const { questions, callId } = request;
  // Filled once, when the card mounts, and matched to the questions by index. A card for another
  // request therefore has to be mounted anew.
  const [choices, setChoices] = useState<readonly Choice[]>(() =>
    questions.map(() => ({ picked: [], other: null })),
  );
  // Picked labels come in the order of the options, not of the clicks, with the person's own text
  // last. Picking C, then A, and typing "later" gives "A, C, later".
  const texts = questions.map((question, index) => questionAnswerText(question, choices[index]));
  const isComplete = texts.every(Boolean);
  // Applies the update to the latest state, so two quick changes don't overwrite each other.
  const change = (index: number, update: (choice: Choice) => Choice) =>
    setChoices((all) => all.map((choice, at) => (at === index ? update(choice) : choice)));

  const skip = () => {
    if (!sending) respond({ answers: {} });
  };
  const submit = () => {
    // The shortcut calls this even when the button is disabled, so both conditions are checked
    // again.
    if (sending || !isComplete) return;
    // Answers are keyed by the question's text, so the texts must differ within one request; of
    // two equal ones, the later answer would win.
    const answers = questions.map(({ question }, index) => [question, texts[index] ?? ""]);
    respond({ answers: Object.fromEntries(answers) });
  };
  // Set when there is exactly one question. The title, the digit keys and the numbers beside the
  // options depend on it, because with several questions a digit wouldn't say which one it
  // answers.
  const [only] = questions.length === 1 ? questions : [];

  return (
    <AskCard
      title={only ? "A question for you" : `${questions.length} questions for you`}
      keys={{
        escape: skip,
        mod: submit,
        ...(only && {
          digit: (digit) => {
            // Digit 1 is the first option. A digit beyond the list finds nothing and is ignored;
            // "Other" has no number.
            const option = only.options[digit - 1];
            if (option) change(0, (choice) => chooseOption(only, choice, option.label));
          },
        }),
      }}
    >
      {questions.map((question, index) => (
        <QuestionField
          key={question.question}
          question={question}
          name={`${callId}:${index}`}
          numbered={only !== undefined}
          choice={choices[index] ?? { picked: [], other: null }}
          onChange={(update) => change(index, update)}
        />
      ))}
      <AskButtonBar
        start={<AskButton label="Skip" caps={["Esc"]} disabled={sending} onClick={skip} />}
        end={
          <AskButton
            primary
            label="Submit"
            caps={[modKeyCap, enterKeyCap]}
            disabled={sending || !isComplete}
            onClick={submit}
          />
        }
      />
    </AskCard>
  );
}

interface QuestionFieldProps {
  question: Question;
  /**
   * Shared by all rows of a question, so that the browser treats its radio buttons as one group.
   * The index keeps the questions of one call apart.
   */
  name: string;
  numbered: boolean;
  choice: Choice;
  /**
   * Takes a function from the old choice to the new one, so the field needn't work from a choice
   * that may be out of date.
   */
  onChange: (update: (choice: Choice) => Choice) => void;
}

/**
 * Draws the options and an "Other" row, whose text field appears once `other` is no longer null.
 * An empty string there means the row is chosen but nothing is typed yet.
 */
function QuestionField({ question, name, numbered, choice, onChange }: QuestionFieldProps) {
  const type = question.multiSelect ? "checkbox" : "radio";
  return (
    <fieldset className="flex flex-col gap-0.5">
      <legend className="mb-1.5 flex items-center gap-2">
        <Badge>{question.header}</Badge>
        <strong className="font-name">{question.question}</strong>
      </legend>
      {question.options.map(({ label, description }, index) => (
        <OptionRow
          key={label}
          type={type}
          name={name}
          label={label}
          description={description}
          number={numbered ? index + 1 : undefined}
          checked={choice.picked.includes(label)}
          onChange={() => onChange((before) => chooseOption(question, before, label))}
        />
      ))}
      <OptionRow
        type={type}
        name={name}
        label="Other"
        checked={choice.other !== null}
        onChange={() => onChange((before) => chooseOther(question, before))}
      />
      {choice.other !== null && (
        <AutoGrowTextArea
          autoFocus
          aria-label={`Your answer to “${question.question}”`}
          placeholder="Type your answer"
          maxLength={4000}
          value={choice.other}
          onChange={({ target }) => onChange((before) => ({ ...before, other: target.value }))}
          className="ml-8"
        />
      )}
    </fieldset>
  );
}
