/*
 * Defines the three tools through which a model searches, views and updates a person's memory.
 * They hold no memory of their own: each checks its input, calls the backend it was given and
 * turns the result into text for the model. Search gives ids with excerpts, view takes such ids
 * and gives the full details, and update passes a change on. The descriptions are built for the
 * model's tier and, for search, the tools at hand, so wording and behaviour have to be kept in
 * step here.
 */
import {
  formatMemoryHits,
  isFixedMemorySection,
  MEMORY_DETAILS_MAX,
  MEMORY_SUMMARY_MAX,
  MEMORY_TITLE_MAX,
  type MemoryEntry,
  MemorySection,
} from "@velmora/protocol/memory";
import { z } from "zod";
import { cutText } from "../cut-text.ts";
import {
  type AgentTool,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../tools/agent-tool.ts";
import { defineTool } from "../tools/define-tool.ts";
import { descriptionLines } from "../tools/description-lines.ts";

/**
 * The search tool states this limit in its description but doesn't cut the list itself. The
 * backend has to keep to it.
 */
export const MEMORY_SEARCH_MAX = 8;
/**
 * Enforced by the input schema as well as told in the description, so a request with six ids
 * doesn't reach `run`.
 */
const MEMORY_VIEW_MAX = 5;
const EXCERPT_CHARS = 300;

export const NO_ID_TO_DELETE = "Deleting needs the id of the entry.";

/**
 * Only `op` is required, because what else is needed depends on it. The schema doesn't check such
 * combinations: the tool looks for the target of a delete, and the rest is up to the backend's
 * `update`.
 */
export const MemoryUpdateInput = z.object({
  op: z.enum(["create", "update", "delete"]),
  id: z.string().optional().describe("The entry to update or delete."),
  section: MemorySection.optional(),
  title: z.string().max(MEMORY_TITLE_MAX).optional().describe("A few words."),
  summary: z
    .string()
    .max(MEMORY_SUMMARY_MAX)
    .optional()
    .describe("One line saying what the entry is about."),
  details: z
    .string()
    .max(MEMORY_DETAILS_MAX)
    .optional()
    .describe("One fact per line: all of a new entry's, or the ones to add to an existing entry."),
  replace: z
    .array(z.object({ old: z.string(), new: z.string() }))
    .optional()
    .describe(
      "Lines a newer fact supersedes: the old line as it is, and the line that replaces it.",
    ),
  remove: z
    .array(z.string())
    .optional()
    .describe("Lines to drop, only when the person asks to forget them."),
  private_topic: z.boolean().optional(),
});
/**
 * The type has the same name as the schema above, which TypeScript allows since types and values
 * are named separately. One import brings both.
 */
export type MemoryUpdateInput = z.infer<typeof MemoryUpdateInput>;

/** The person's memory, as far as one conversation may see and change it. */
export interface MemoryToolBackend {
  /** The best matches first. */
  search(query: string): MemoryEntry[];
  /**
   * Ids without an entry are simply absent from the result, and an id must not yield more than one
   * entry, as the view tool counts the unknown ids by subtraction.
   */
  view(ids: readonly string[]): MemoryEntry[];
  update(input: MemoryUpdateInput): Promise<ToolOutput>;
}

/**
 * `search` is taken out of the backend and called on its own, as `view` and `update` are below. A
 * backend must therefore not rely on `this` in these functions.
 */
export const createMemorySearchTool = ({ search }: MemoryToolBackend): AgentTool =>
  defineTool({
    name: "MemorySearch",
    description: describeSearch,
    input: z.object({ query: z.string().min(1).max(200).describe("Words to look for.") }),
    readOnly: true,
    run: async ({ query }) => {
      const found = search(query);
      if (found.length === 0) return textOutput(`No memories match "${query}".`);
      const count = found.length === 1 ? "1 memory matches" : `${found.length} memories match`;
      // The whole entry is passed on with a `body` beside it, which here is the excerpt and in the
      // view tool the full text.
      const hits = found.map((entry) => ({ ...entry, body: excerptOf(entry.details) }));
      return textOutput(formatMemoryHits(`${count} "${query}":`, hits));
    },
  });

export const createMemoryViewTool = ({ view }: MemoryToolBackend): AgentTool =>
  defineTool({
    name: "MemoryView",
    description: `Shows the full details of up to ${MEMORY_VIEW_MAX} memory entries, by the ids \`<memory>\` or MemorySearch gave.`,
    input: z.object({
      ids: z.array(z.string()).min(1).max(MEMORY_VIEW_MAX).describe("Entry ids."),
    }),
    readOnly: true,
    run: async ({ ids }) => {
      // Repeated ids would spoil the count of unknown ones. For ["a", "a", "b"] with just "a"
      // known, two ids are asked for and one is found, which gives "1 memory (1 of the ids matched
      // none)". Without the set it would say 2.
      const asked = [...new Set(ids)];
      const found = view(asked);
      if (found.length === 0) {
        const refusal =
          "None of these ids is a memory entry. Use ids from `<memory>` or MemorySearch.";
        return textOutput(refusal, true);
      }
      const count = found.length === 1 ? "1 memory" : `${found.length} memories`;
      const missing = asked.length - found.length;
      const unknown = missing > 0 ? ` (${missing} of the ids matched none)` : "";
      // `||` rather than `??`, since missing details are an empty string and not null.
      const hits = found.map((entry) => ({ ...entry, body: entry.details || "(no details yet)" }));
      return textOutput(formatMemoryHits(`${count}${unknown}:`, hits));
    },
  });

/**
 * `explicitOnly` goes into the description alone: it tells the model when to use the tool, while
 * `run` treats the input the same either way.
 */
export const createMemoryUpdateTool = (
  { update }: MemoryToolBackend,
  explicitOnly: boolean,
): AgentTool =>
  defineTool({
    name: "MemoryUpdate",
    description: ({ tier }) => describeUpdate(tier, explicitOnly),
    input: MemoryUpdateInput,
    readOnly: false,
    run: async (input) => {
      const isFixed = input.section !== undefined && isFixedMemorySection(input.section);
      // A delete must say which entry it means, and an empty id counts as none. `section: "topic"`
      // without an id is refused here, whereas a section with a single entry is clear enough to be
      // passed on.
      if (input.op === "delete" && !input.id && !isFixed) return textOutput(NO_ID_TO_DELETE, true);
      return update(input);
    },
  });

/**
 * The ellipsis takes one of the 300 characters. Details of exactly 300 stay whole, and from 301 on
 * the text is cut to 299 to make room for it.
 */
const excerptOf = (details: string) =>
  details.length > EXCERPT_CHARS ? `${cutText(details, EXCERPT_CHARS - 1)}…` : details;

function describeSearch({ tier, has }: ToolDescribeContext): string {
  if (tier === "compact") {
    return "Searches what you remember about the person (their memory) and returns matching entries with the start of their details.";
  }
  // MemoryView is mentioned only when the model has it, so that it isn't sent to a tool it can't
  // call.
  const full = has("MemoryView") ? "; MemoryView shows the full details" : "";
  return descriptionLines(
    "Searches the person's memory: what you remember about them from earlier conversations.",
    `- Returns up to ${MEMORY_SEARCH_MAX} matching entries, best first: id, section, title, summary and the start of the details${full}.`,
    "- Use it when something the person says may connect to what you know about them and the list in `<memory>` doesn't settle it. Short queries work best: a name, a topic, a word.",
  );
}

function describeUpdate(tier: ToolDescribeContext["tier"], explicitOnly: boolean): string {
  // Worked out before the tier is looked at, because both the short and the long description must
  // carry this condition.
  const when = explicitOnly
    ? "The person has turned off remembering on its own: use this only when they explicitly ask you to remember, change or forget something."
    : "Use it when the person tells you something lasting about themselves, how they want you to respond, their people or their projects, or asks you to remember or forget something. Not for small talk, one-off tasks or credentials.";
  if (tier === "compact") {
    return `Saves, changes or deletes one memory entry about the person. ${when}`;
  }
  return descriptionLines(
    "Saves, changes or deletes one entry of the person's memory.",
    `- ${when}`,
    "- Sections: `preferences` (how they want you to respond) and `profile` (who they are, their work) are one entry each: update them by section, without an id. `topic` is a hobby or interest, `area` a larger endeavour of theirs (something they build or run), `person` someone in their life; `project` holds notes for this chat's project, when it is in one.",
    "- `create` needs section, title, summary and details; `update` needs the id (or the section, for preferences and profile): its `details` are the new facts to add, `replace` rewrites a line a newer fact supersedes (quote the old line), `remove` drops lines the person asked you to forget; `delete` needs the id. Update an existing entry rather than creating a second one about the same thing.",
    '- `details` hold one fact per line, written about the person ("Plays the cello"), with the date when it is known. When something was wrong, add a line beginning "CORRECTION:".',
    "- Set `private_topic` for health, religious or political beliefs, sexuality, ethnicity or finances.",
    "- Don't announce routine saves; the person sees them in the conversation.",
  );
}
