/*
 * Holds the sessions in which the scripted model uses tools: it searches and edits files, runs
 * commands, keeps a to-do list, hands work to sub-agents and asks the person. Small builders at
 * the top make the arguments that come up again and again, and the list below puts them into
 * scenes. The calls refer to the files in folders.ts: the failing build relies on a package.json
 * without a build script, and on src/missing.ts not being there. Sessions that name the same
 * folder share it and are played at the same time, so none may count on another having finished.
 * In the two waiting sessions the replies after the open call stay unused until somebody answers.
 */
import type { Conversation } from "./conversation.ts";

/**
 * The old string is a line of src/tide.js in folders.ts, down to its two leading spaces, so the
 * two have to change together. A quarter of the way from 0.4 to 3.6 m the height is 1.2: the old
 * line gives 1, the new one rounds 12 tenths and gives 1.2. Half way both give 2, which is why the
 * test in that folder passes before and after the edit.
 */
const rounding = {
  file_path: "src/tide.js",
  old_string: "  return Math.round(low.height + (high.height - low.height) * part);",
  new_string:
    "  const height = low.height + (high.height - low.height) * part;\n  return Math.round(height * 10) / 10;",
};

/**
 * Takes the steps first and the number of finished ones later, so a session can send its whole
 * list again at each stage without repeating the texts. The step whose index equals done is the
 * one in progress; those before it are completed and those after it pending. With three steps, 1
 * gives completed, in progress, pending. With 3 no index is equal, so all are completed.
 */
const todosOf =
  (...contents: string[]) =>
  (done: number) => ({
    todos: contents.map((content, index) => ({
      content,
      status: index < done ? "completed" : index === done ? "in_progress" : "pending",
    })),
  });
/**
 * Goes from 0 to 3 in the first session. Each list is sent in the same reply as the work it
 * announces: 0 with the search, 1 with the edit, 2 with the test run. The last stands alone, once
 * the tests have run.
 */
const todos = todosOf("Find where heights are rounded", "Keep one decimal", "Run the tests");
/**
 * Two steps, so 2 is the finished list. The second step covers both files that the session writes,
 * the plan and the shopping list, and that is why 1 is sent only once.
 */
const breadTodos = todosOf("Read the notes", "Write the plan and the shopping list");

/**
 * Spread into the arguments of a call that the session shouldn't wait for. In the session with
 * three helpers, the check of the heights goes without it, and the next reply already tells its
 * result; the typos and the sleeping command have it, and a third reply follows for what comes in
 * later.
 */
const inBackground = { run_in_background: true };
/**
 * The prompt has to be the same text as the ask of a scene under agents, since that is how a
 * sub-agent's part is found. What is in more comes last, so it can add an argument or replace one
 * of the three; left out, it changes nothing. The look for typos gets run_in_background as its
 * fourth argument this way.
 */
const delegate = (description: string, prompt: string, more = {}) => ({
  call: "Agent",
  args: { description, prompt, subagent_type: "general-purpose", ...more },
});

/** Conversations in folders, and tasks with tools. */
export const codeSessions: readonly Conversation[] = [
  {
    title: "Heights lose their decimals",
    mode: "code",
    folder: "tide-tables",
    permissionMode: "acceptEdits",
    scenes: [
      {
        ask: "Heights are shown as whole metres. Keep one decimal.",
        replies: [
          [
            { thinking: "Somewhere a height is rounded. Search for Math.round first." },
            { text: "I’ll look for where heights are rounded." },
            { call: "TodoWrite", args: todos(0) },
            { call: "Grep", args: { pattern: "Math.round" } },
            { call: "Read", args: { file_path: "src/tide.js" } },
          ],
          [
            { call: "TodoWrite", args: todos(1) },
            { call: "Edit", args: rounding },
          ],
          [
            { call: "TodoWrite", args: todos(2) },
            { call: "Bash", args: { command: "node --test", description: "Run the tests" } },
          ],
          [{ call: "TodoWrite", args: todos(3) }],
          [
            {
              text: "Heights keep one decimal now. `heightAt` in `src/tide.js` rounded the metres themselves; it rounds tenths instead. The test passes.",
            },
          ],
        ],
      },
    ],
  },
  {
    title: "A command that fails",
    mode: "code",
    folder: "tide-tables",
    permissionMode: "acceptEdits",
    age: 4,
    scenes: [
      {
        ask: "Is the build still working?",
        replies: [
          [{ call: "Bash", args: { command: "npm run build", description: "Build it" } }],
          [{ call: "Read", args: { file_path: "src/missing.ts" } }],
          [{ text: "There is no `build` script in `package.json`, so there’s nothing to build." }],
        ],
      },
    ],
  },
  {
    title: "Three pairs of eyes",
    mode: "code",
    folder: "tide-tables",
    permissionMode: "acceptEdits",
    age: 2,
    scenes: [
      {
        ask: "Is everything in order here? Ask others to look too.",
        replies: [
          [
            delegate("Check the heights", "Compare the heights in the table with the calculator."),
            delegate("Look for typos", "Read all texts and list the typos.", inBackground),
            {
              call: "Bash",
              args: {
                command: "sleep 2; echo ok",
                description: "Wait for the tide",
                ...inBackground,
              },
            },
          ],
          [{ text: "The heights are right. The other looks are still going on." }],
          [{ text: "There are no typos either, so everything is in order." }],
        ],
      },
    ],
    agents: [
      {
        ask: "Compare the heights in the table with the calculator.",
        replies: [
          [{ call: "Read", args: { file_path: "src/tide.js" } }],
          [{ text: "All heights agree with `heightAt`." }],
        ],
      },
      {
        ask: "Read all texts and list the typos.",
        replies: [[{ call: "Grep", args: { pattern: "teh" } }], [{ text: "I found no typos." }]],
      },
    ],
  },
  {
    title: "Write to the notes",
    mode: "code",
    folder: "kitchen-notes",
    permissionMode: "default",
    now: "waiting",
    scenes: [
      {
        ask: "Add the oven’s temperature to the sourdough notes.",
        replies: [
          [
            { text: "I’ll add it below the water." },
            {
              call: "Edit",
              args: {
                file_path: "sourdough.md",
                old_string: "- 350 g water\n",
                new_string: "- 350 g water\n- Oven at 250 °C\n",
              },
            },
          ],
          [{ text: "The notes say 250 °C now." }],
        ],
      },
    ],
  },
  {
    title: "Which harbours to add",
    mode: "code",
    folder: "tide-tables",
    now: "waiting",
    scenes: [
      {
        ask: "Add a few more harbours.",
        replies: [
          [
            {
              call: "AskUser",
              args: {
                questions: [
                  {
                    question: "Which coast should the new harbours be on?",
                    header: "Coast",
                    multiSelect: false,
                    options: [
                      { label: "West", description: "Oban, Mallaig and Ullapool" },
                      { label: "East", description: "Dunbar, Arbroath and Wick" },
                      { label: "Both", description: "All six of them" },
                    ],
                  },
                ],
              },
            },
          ],
          [{ text: "They’re in `src/harbours.json`." }],
        ],
      },
    ],
  },
  {
    title: "A week of breads",
    mode: "work",
    folder: "kitchen-notes",
    permissionMode: "acceptEdits",
    scenes: [
      {
        ask: "Plan a week of breads from my notes, with a shopping list.",
        replies: [
          [
            { text: "I’ll read your notes first." },
            { call: "TodoWrite", args: breadTodos(0) },
            { call: "Read", args: { file_path: "sourdough.md" } },
          ],
          [
            { call: "TodoWrite", args: breadTodos(1) },
            {
              call: "Write",
              args: {
                file_path: "plans/week.md",
                content: "# A week of breads\n\n- Monday: sourdough\n- Thursday: rye\n",
              },
            },
            {
              call: "Write",
              args: { file_path: "plans/shopping.csv", content: "what,grams\nflour,1500\n" },
            },
          ],
          [{ call: "TodoWrite", args: breadTodos(2) }],
          [
            {
              text: "The week has **two bakes**: sourdough on Monday and rye on Thursday. You need 1.5 kg of flour for both; the list has the rest.",
            },
          ],
        ],
      },
    ],
  },
  {
    title: "Compare three ovens",
    mode: "work",
    age: 1,
    scenes: [
      {
        ask: "Compare three ovens for bread and give me a table.",
        replies: [
          [
            { text: "I’ll write it down as a document." },
            {
              call: "artifact",
              args: {
                command: "create",
                identifier: "ovens",
                type: "markdown",
                title: "Three ovens",
                content:
                  "# Three ovens\n\n| Oven | Hottest | Steam |\n| --- | --- | --- |\n| Alba | 300 °C | yes |\n| Brema | 275 °C | no |\n| Corvo | 280 °C | yes |\n",
              },
            },
          ],
          [{ text: "**Alba** gets the hottest and has steam, so bread rises best in it." }],
        ],
      },
    ],
  },
];
