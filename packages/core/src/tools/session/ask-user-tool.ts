/*
 * Lets the model put one to four multiple-choice questions to the person and wait for the answers.
 * The schema bounds the questions and options, `run` refuses repeated questions, and the injected
 * `ask` does the waiting. What comes back is looked up by question text and turned into lines that
 * the model reads. Dismissed questions give a normal result, not an error, so the model carries on
 * with its own assumptions.
 */
import type { QuestionAnswer, QuestionRequest } from "@velmora/protocol/interactions";
import { z } from "zod";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

/** Waits for the person's answers, which are none when they dismiss the questions. */
export type AskQuestions = (
  sessionId: string,
  request: QuestionRequest,
  signal: AbortSignal,
) => Promise<QuestionAnswer>;

/**
 * The limits here are hard: an 81-character label fails the schema. The 1 to 5 words are only
 * advice to the model.
 */
const Option = z.object({
  label: z.string().min(1).max(80).describe("The choice in 1 to 5 words."),
  description: z.string().max(300).describe("What choosing this means."),
});

const Input = z.object({
  questions: z
    .array(
      z.object({
        question: z
          .string()
          .min(1)
          .max(500)
          .describe("The full question, ending with a question mark."),
        header: z
          .string()
          .max(12)
          .describe('A label of at most 12 characters for the question\'s chip ("Database").'),
        options: z.array(Option).min(2).max(4),
        multiSelect: z.boolean().describe("Whether several options can be chosen."),
      }),
    )
    .min(1)
    .max(4),
});

/**
 * Stands twice in the example below, because a question needs at least two options to pass the
 * schema.
 */
const EXAMPLE_OPTION = { label: "<option>", description: "<what it means>" };

export const createAskUserTool = (ask: AskQuestions): AgentTool =>
  defineTool({
    name: "AskUser",
    description: describe,
    input: Input,
    compactExample: {
      questions: [
        {
          question: "<question>?",
          header: "<short label>",
          options: [EXAMPLE_OPTION, EXAMPLE_OPTION],
          multiSelect: false,
        },
      ],
    },
    readOnly: false,
    run: async ({ questions }, { sessionId, callId, signal }) => {
      // Answers are keyed by the question's text, so two equal questions would share one answer.
      // Three questions of which two are equal make a set of 2, which is less than 3, and are
      // refused. The comparison is exact: a difference in case or spacing makes them different.
      if (new Set(questions.map(({ question }) => question)).size < questions.length) {
        return textOutput("Each question must be different.", true);
      }
      // The call rests here until the person is done. The `signal` is handed on so that a stop can
      // reach the wait.
      const { answers } = await ask(sessionId, { callId, questions }, signal);
      // A missing or blank answer becomes an empty array, which `flatMap` drops. With two of three
      // questions answered the model reads two lines, and nothing about the third.
      const answered = questions.flatMap(({ question }) => {
        const answer = answers[question]?.trim();
        return answer ? `"${question}" = "${answer}"` : [];
      });
      return textOutput(
        answered.length > 0
          ? `The person answered:\n${answered.join("\n")}\nContinue with these answers in mind.`
          : "The person dismissed the questions without answering. Continue with your best judgment and say which assumptions you made.",
      );
    },
  });

function describe({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return descriptionLines(
      "Asks the person up to four questions, each with 2 to 4 options, and waits for the answers.",
      "- Only for choices that belong to the person.",
      "- Put the option that you recommend first.",
    );
  }
  // Names ExitPlanMode only when the model has that tool. The text starts with a comma because it
  // is set into the middle of the sentence below.
  const plan = has("ExitPlanMode") ? ", or to get a plan approved (ExitPlanMode does that)" : "";
  return descriptionLines(
    "Puts up to four questions with fixed choices to the person, and waits for their answers.",
    `- Use it when the work can't go on without a choice that belongs to the person: a preference, the scope, a trade-off without a clear default. Don't use it for what you can find out yourself, to get permission for a tool call (the permission system asks for that)${plan}.`,
    '- `question` is the full question, ending with "?"; `header` labels its chip in at most 12 characters. Each of the 2 to 4 options has a short `label` (1 to 5 words) and a `description` of what choosing it means. Put the option that you recommend first, with "(Recommended)" added to its label.',
    '- The person can always type an answer of their own, so don\'t add an "Other" option.',
    "- Set `multiSelect` when the choices don't exclude each other.",
  );
}
