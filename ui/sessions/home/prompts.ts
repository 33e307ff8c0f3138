/*
 * Holds the ideas offered on the start page: fixed categories of prompts, and a separate pool from
 * which a random few are drawn.
 */
import { Code, GraduationCap, House, Pencil } from "lucide-react";
import type { IconSource } from "../../kit/icon.tsx";

export interface PromptCategory {
  readonly label: string;
  readonly icon: IconSource;
  /** Those that end in a space are for the person to complete. */
  readonly prompts: readonly string[];
}

/**
 * Labels serve as React keys in the row of categories, and prompts do within an open one, so keep
 * both free of duplicates.
 */
export const PROMPT_IDEAS: readonly PromptCategory[] = [
  {
    label: "Write",
    icon: Pencil,
    prompts: [
      "Help me write a friendly email that says no to ",
      "Turn these notes into a clear one-page summary: ",
      "Write a short speech for a friend’s birthday",
      "Make this text half as long without losing anything: ",
    ],
  },
  {
    label: "Learn",
    icon: GraduationCap,
    prompts: [
      "Explain like I’m new to it: ",
      "Quiz me, one question at a time, about ",
      "How does a heat pump work, and when is it worth it?",
      "Give me a two-week plan to learn the basics of ",
    ],
  },
  {
    label: "Code",
    icon: Code,
    prompts: [
      "Explain what this code does, and what could go wrong: ",
      "Write a regular expression that matches ",
      "Compare three ways to store dates in a database",
      "Find the bug in this function: ",
    ],
  },
  {
    label: "Life stuff",
    icon: House,
    prompts: [
      "Plan five quick dinners for this week, with one shopping list",
      "Help me prepare for a difficult talk about ",
      "What should I check before I rent a flat?",
      "Suggest a day trip for two adults and a bored teenager",
    ],
  },
];

/**
 * Complete as they stand, with no space at the end to type on from. With fewer than four here, a
 * draw would come out shorter.
 */
export const SURPRISE_PROMPTS: readonly string[] = [
  "Invent a holiday that the world needs, with three customs",
  "Describe my morning coffee as if it were a nature documentary",
  "Tell a bedtime story in which the villain is a lost sock",
  "What would cats put into their constitution?",
  "Design a museum of everyday sounds, room by room",
  "Write the weather forecast for an imaginary planet",
  "Give me a riddle, and only tell the answer when I give up",
  "Pitch a film about two rival bakers on the moon",
];

/** Four in a new order at each call. */
export function surprisePrompts(random = Math.random): string[] {
  // A copy, since the swaps below work in place and would otherwise reorder the shared list.
  const prompts = [...SURPRISE_PROMPTS];
  // A Fisher–Yates shuffle from the end, which makes all orders equally likely if random is
  // uniform. With eight prompts and a random value of 0.5, the first round has last = 7 and other
  // = floor(0.5 × 8) = 4, so entries 7 and 4 change places.
  for (let last = prompts.length - 1; last > 0; last--) {
    const other = Math.floor(random() * (last + 1));
    // As long as random stays below 1 both indexes are in range, so the fallbacks matter to the
    // types alone.
    [prompts[last], prompts[other]] = [prompts[other] ?? "", prompts[last] ?? ""];
  }
  return prompts.slice(0, 4);
}
