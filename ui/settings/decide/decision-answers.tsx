/*
 * Shows the answers of one decision under the questions they belong to, followed by a line with
 * the model, provider, time and input tokens. An answer finds its heading through the question's
 * name, such as `q2`, and not through its position.
 */
import type { DecideInput, DecideResult } from "@velmora/protocol/decisions";
import { formatCount } from "../../kit/format-count.ts";
import { DecisionAnswerView } from "./decision-answer-view.tsx";

interface DecisionAnswersProps {
  /** What was asked: the form may have changed since. */
  request: DecideInput;
  result: DecideResult;
}

/** They stand below a form that can be longer than the window. */
const show = (answers: HTMLElement | null) => answers?.scrollIntoView({ block: "nearest" });

/**
 * `show` lives outside the component so that it stays the same function between renders. React
 * then calls it when the section mounts and, with null, when it goes; an inline function would
 * scroll again on each render.
 */
export function DecisionAnswers({ request, result }: DecisionAnswersProps) {
  const { answers, model, source, ms, usage } = result;
  const questions = new Map(
    request.questions.map(({ name, instructions }) => [name, instructions]),
  );
  const tokens = `${formatCount(usage.inputTokens)} input token${usage.inputTokens === 1 ? "" : "s"}`;
  return (
    <section ref={show} aria-label="Answers" className="mt-5 border-t border-subtle pt-4">
      <div className="flex flex-col gap-4">
        {answers.map((answer, index) => (
          <div key={answer.name}>
            <h3 className="mb-1.5 font-name wrap-anywhere">
              {questions.get(answer.name) ?? `Question ${index + 1}`}
            </h3>
            <DecisionAnswerView answer={answer} />
          </div>
        ))}
      </div>
      <p className="mt-4 text-sm wrap-anywhere text-muted">
        {[model, source.provider, `${Math.round(ms)} ms`, tokens].join(" · ")}
      </p>
    </section>
  );
}
