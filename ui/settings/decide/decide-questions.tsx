/*
 * Lists the question cards and adds, replaces or removes questions by passing a new array to
 * `onChange`. A question's key ties it to its card, its errors and its replacement, while its
 * place is just the current index plus one and shifts after a removal.
 */
import { Plus } from "lucide-react";
import { useState } from "react";
import { Button } from "../../kit/button.tsx";
import { type DecideErrors, type DecideQuestion, newQuestion } from "./decide-form.ts";
import { DecideQuestionCard } from "./decide-question-card.tsx";

/** More can be asked at once, but not read. */
const mostQuestions = 8;

interface DecideQuestionsProps {
  questions: readonly DecideQuestion[];
  errors?: DecideErrors["questions"];
  onChange: (questions: readonly DecideQuestion[]) => void;
}

export function DecideQuestions({ questions, errors, onChange }: DecideQuestionsProps) {
  // Matches no question until one is added here, so the questions present at first don't take the
  // focus.
  const [added, setAdded] = useState<number>();
  // A longer list from the parent is still shown in full, with adding off.
  const isFull = questions.length >= mostQuestions;
  const add = () => {
    const question = newQuestion();
    // Set in the same click as the new list, so the card mounts with `focus` already true.
    setAdded(question.key);
    onChange([...questions, question]);
  };
  return (
    <>
      {questions.map((question, index) => (
        <DecideQuestionCard
          key={question.key}
          question={question}
          place={index + 1}
          errors={errors?.[question.key]}
          focus={question.key === added}
          onChange={(next) =>
            onChange(questions.map((each) => (each.key === next.key ? next : each)))
          }
          onRemove={
            questions.length > 1
              ? () => onChange(questions.filter(({ key }) => key !== question.key))
              : undefined
          }
        />
      ))}
      <div className="flex items-center gap-2.5">
        <Button size="sm" leadingIcon={Plus} disabled={isFull} onClick={add}>
          Add question
        </Button>
        {isFull && <span className="text-sm text-muted">Up to 8 questions here.</span>}
      </div>
    </>
  );
}
