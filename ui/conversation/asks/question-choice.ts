import type { Question } from "@velmora/protocol/interactions";

export interface Choice {
  readonly picked: readonly string[];
  /** The person's own answer; null while they give none. */
  readonly other: string | null;
  /** What was typed before another answer was chosen. */
  readonly typed?: string;
}

export function chooseOption({ multiSelect }: Question, choice: Choice, label: string): Choice {
  if (!multiSelect)
    return { picked: [label], other: null, typed: choice.other ?? choice.typed ?? "" };
  const { picked } = choice;
  return {
    ...choice,
    picked: picked.includes(label) ? picked.filter((other) => other !== label) : [...picked, label],
  };
}

export function chooseOther({ multiSelect }: Question, choice: Choice): Choice {
  if (multiSelect) return { ...choice, other: choice.other === null ? "" : null };
  return { picked: [], other: choice.other ?? choice.typed ?? "" };
}

/** Empty as long as the question isn't answered. */
export function questionAnswerText({ options }: Question, choice: Choice | undefined): string {
  const picked = options
    .map(({ label }) => label)
    .filter((label) => choice?.picked.includes(label));
  return [...picked, choice?.other?.trim()].filter(Boolean).join(", ");
}
