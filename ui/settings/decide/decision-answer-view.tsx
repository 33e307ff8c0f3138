/*
 * Renders an answer by its type: a single meter for yes or no, a row for each possible answer of a
 * choice or score, and a plain line for a refusal. Choice and score share one list and differ in
 * how the strong row is found, by value for a choice and by position for a score.
 */
import type { DecisionAnswer } from "@velmora/protocol/decisions";
import { classNames } from "../../kit/class-names.ts";
import { ProbabilityMeter, type ProbabilityMeterProps } from "./probability-meter.tsx";
import { probabilityText } from "./probability-text.ts";

/** One answer, with how likely each possible one was. */
export function DecisionAnswerView({ answer }: { answer: DecisionAnswer }) {
  switch (answer.type) {
    case "yesno":
      return (
        <div className="flex flex-col gap-1.5">
          <p>Yes, {probabilityText(answer.probability)}</p>
          <ProbabilityMeter label="Probability of yes" value={answer.probability} strong />
        </div>
      );
    case "choice":
      return (
        <Probabilities
          label="Options"
          rows={answer.probabilities}
          isStrong={({ value }) => value === answer.choice}
          note={confidenceText(answer.confidence)}
        />
      );
    case "score": {
      // Levels count from 0, so five rows give a top of 4. An empty list gives 0 and not -1.
      const top = Math.max(0, answer.probabilities.length - 1);
      // Rounded to one decimal: a score of 2.46 over five levels reads "Expected level 2.5 of
      // 0–4".
      const expected = `Expected level ${Math.round(answer.score * 10) / 10} of 0–${top}`;
      return (
        <Probabilities
          label="Levels"
          rows={answer.probabilities}
          isStrong={(_, place) => place === answer.level}
          note={[expected, confidenceText(answer.confidence)].filter(Boolean).join(" · ")}
        />
      );
    }
    case "refusal":
      return <p className="text-muted">The model didn’t answer this one.</p>;
  }
}

/**
 * The empty string matters to both callers: a score filters it out before joining, so no separator
 * is left hanging, and a choice then shows no note.
 */
const confidenceText = (confidence: number | null) =>
  confidence === null ? "" : `Confidence ${probabilityText(confidence)}`;

/**
 * Rows of a score are passed as this type too, so the two must keep the same shape.
 */
type Row = Extract<DecisionAnswer, { type: "choice" }>["probabilities"][number];

interface ProbabilitiesProps {
  label: string;
  rows: readonly Row[];
  /**
   * `place` is the index from 0. A score compares it with its `level`, so its rows must arrive in
   * level order and must not be sorted on the way.
   */
  isStrong: (row: Row, place: number) => boolean;
  note: string;
}

/**
 * Values serve as React keys, so they have to differ within one list.
 */
function Probabilities({ label, rows, isStrong, note }: ProbabilitiesProps) {
  return (
    <>
      <ul aria-label={label} className="flex flex-col gap-1">
        {rows.map((row, place) => (
          <ProbabilityRow
            key={row.value}
            label={row.value}
            value={row.probability}
            strong={isStrong(row, place)}
          />
        ))}
      </ul>
      {note && <p className="mt-1.5 text-sm text-muted">{note}</p>}
    </>
  );
}

function ProbabilityRow({ label, value, strong }: ProbabilityMeterProps) {
  return (
    <li
      className={classNames(
        "grid grid-cols-[minmax(0,2fr)_minmax(0,3fr)_3rem] items-center gap-3",
        strong ? "font-medium text-primary" : "text-secondary",
      )}
    >
      <span title={label} className="truncate">
        {label}
      </span>
      <ProbabilityMeter label={label} value={value} strong={strong} />
      <span className="text-right text-sm tabular-nums">{probabilityText(value)}</span>
    </li>
  );
}
