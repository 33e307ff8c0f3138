/*
 * Pins down the plain functions behind the question cards, without rendering anything. The cases
 * cover the wording of permission titles, how picked and typed answers become one text, how a
 * connector's schema becomes fields and then checked content, and how comments on a plan are
 * shortened into a message. The helpers below build the smallest request or question that each
 * case needs.
 */
import type { PermissionRequest, Question } from "@velmora/protocol/interactions";
import { expect, test } from "vitest";
import { permissionTitle } from "./permission-title.ts";
import { planRevisionMessage } from "./plan-comments.ts";
import { chooseOption, chooseOther, questionAnswerText } from "./question-choice.ts";
import { collectElicitationContent, fieldDefault, schemaFields } from "./schema-fields.ts";

/**
 * The folder is fixed, which is why a path such as /home/ada/app/src/a.ts is expected as src/a.ts.
 * Whatever is in `more` is spread last and so wins over the defaults.
 */
const ask = (toolName: string, input: object, more: Partial<PermissionRequest> = {}) =>
  permissionTitle(
    { callId: "c", toolName, input, reason: "", suggestedRule: "", ...more },
    "/home/ada/app",
  );

// The titles are worked out while this table is built, before any case runs, so an exception in
// permissionTitle would fail the whole file and not one row. The first two rows differ just by the
// agent: with a sub-agent, the description is left out of the title.
test.each([
  [ask("Bash", { description: "the tests" }), "Allow Velmora to run the tests?"],
  [
    ask("Bash", { description: "the tests" }, { agent: "Look" }),
    "Allow sub-agent “Look” to run this command?",
  ],
  [ask("Edit", { file_path: "/home/ada/app/src/a.ts" }), "Allow Velmora to edit src/a.ts?"],
  [ask("GenerateImage", { count: 3 }), "Allow Velmora to make 3 images?"],
  [ask("coop_aB3_x9-k__search_docs", {}), "Allow Velmora to use search_docs?"],
  [ask("OpenApp", {}), "Allow Velmora to open an app?"],
])("%s", (title, expected) => expect(title).toBe(expected));

/**
 * Docs stands before Tests here, and the order of joined answers is measured against that.
 */
const question = (multiSelect: boolean): Question => ({
  question: "What next?",
  header: "Next",
  multiSelect,
  options: [
    { label: "Docs", description: "" },
    { label: "Tests", description: "" },
  ],
});

test("several answers come in the question's order, one alone takes the place of the others", () => {
  const many = question(true);
  const start = { picked: [], other: null };
  // Tests is picked first and Docs second, yet the text below starts with Docs. The typed answer
  // comes last and loses the spaces around it.
  const picked = chooseOption(many, chooseOption(many, start, "Tests"), "Docs");
  const own = { ...chooseOther(many, picked), other: " CI " };
  expect(questionAnswerText(many, own)).toBe("Docs, Tests, CI");

  const one = question(false);
  const typed = { ...chooseOther(one, start), other: "CI" };
  // With a single choice, picking Docs displaces the typed answer but doesn't erase it: going back
  // to the other answer two lines on yields “CI” again.
  const changed = chooseOption(one, typed, "Docs");
  expect(questionAnswerText(one, changed)).toBe("Docs");
  expect(questionAnswerText(one, chooseOther(one, changed))).toBe("CI");
  // The other answer chosen with nothing typed gives an empty text.
  expect(questionAnswerText(one, chooseOther(one, start))).toBe("");
});

test("a connector's form takes what its schema says, and nothing else", () => {
  // Six properties but five expected kinds: `deep` is an object, which gets no field and is
  // skipped without an error.
  const schema = {
    properties: {
      age: { type: "integer", title: "Age" },
      mail: { type: "string", format: "email" },
      size: { enum: [1, 2], enumNames: ["Small", "Large"], default: 2 },
      tags: { type: "array", items: { enum: ["a", "b"] } },
      news: { type: "boolean" },
      deep: { type: "object" },
    },
    required: ["age", "news"],
  };
  const fields = schemaFields(schema);
  expect(fields.map(({ kind }) => kind)).toEqual([
    "integer",
    "text",
    "choice",
    "choices",
    "boolean",
  ]);
  // Starts from the defaults, as the form does, so that each case below changes just the age.
  const values = Object.fromEntries(
    fields.map((field) => [field.name, fieldDefault(field, schema)]),
  );
  // Age is required and has no default, so the untouched form gives null, not partial content.
  expect(collectElicitationContent(fields, values)).toBeNull();
  expect(collectElicitationContent(fields, { ...values, age: "2.5" })).toBeNull();
  // The typed “30” becomes a number, while the choice's default of 2 comes out as the string “2”.
  // The optional mail and tags were left empty and are absent altogether. The required checkbox is
  // content with false.
  expect(collectElicitationContent(fields, { ...values, age: "30" })).toEqual({
    age: 30,
    size: "2",
    news: false,
  });
});

test("comments go along with a revision, short enough to be read", () => {
  // The line break and the space after it shrink to one space, so “Step one ” takes 9 characters.
  // With 130 of the 300 x's and the ellipsis, the quote comes to 140.
  const comments = [{ id: "c1", quote: `Step\n one ${"x".repeat(300)}`, text: " No " }];
  expect(planRevisionMessage("", comments)).toMatch(
    /^Comments on the plan:\n- On “Step one x{130}…”: No$/,
  );
  // An overlong message is cut to exactly 2000 characters, even when there are no comments.
  expect(planRevisionMessage("y".repeat(3000), [])).toHaveLength(2000);
});
