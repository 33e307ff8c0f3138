/*
 * Lets the model create, update and rewrite artifacts by passing their text in the call. `run`
 * looks the identifier up first: `create` needs it to be free, while the other two commands need
 * it to exist and share one path through `change`. New text goes through `modelText` and a length
 * check before the repository stores it, and an event with the stored artifact follows. What can't
 * be done comes back as a sentence that tells the model how to go on.
 */
import { ArtifactType } from "@velmora/protocol/workspaces";
import { z } from "zod";
import type { ArtifactRepo, ArtifactRow } from "../../artifacts/artifact-repo.ts";
import {
  type AgentTool,
  type ToolCallContext,
  type ToolDescribeContext,
  type ToolOutput,
  textOutput,
} from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import { IMAGES, MAX_CONTENT, RUNTIME, STATE } from "./artifact-texts.ts";

/**
 * The tool asks for these four methods only, so a caller can pass anything that has them.
 */
type Artifacts = Pick<ArtifactRepo, "addVersion" | "create" | "findByIdentifier" | "latest">;

/**
 * One flat object serves the three commands, so the fields that only some of them need are
 * optional here. `create`, `replaced` and `rewritten` check for them and name what is missing. The
 * identifier has 1 to 64 characters and can't start with a hyphen.
 */
const Input = z.object({
  command: z.enum(["create", "update", "rewrite"]),
  identifier: z
    .string()
    .regex(/^[a-z0-9][a-z0-9-]{0,63}$/)
    .describe("Kebab-case name; a new one for create, the existing one for update and rewrite."),
  type: ArtifactType.optional(),
  title: z.string().max(120).optional().describe("Shown above the panel."),
  language: z.string().optional().describe("The programming language, when type is code."),
  content: z.string().optional().describe("The complete content, for create and rewrite."),
  old: z
    .string()
    .optional()
    .describe("For update: text that occurs exactly once in the latest version."),
  new: z.string().optional().describe("For update: the text that replaces `old`."),
});
type Input = z.infer<typeof Input>;

/**
 * Taken from the schema, so the refusal and the full description name exactly the types that the
 * input accepts. The compact description spells them out by itself and has to be kept in step by
 * hand.
 */
const TYPES = ArtifactType.options.join(", ");

/** Artifacts whose content the model writes into its calls. */
export function contentArtifactTool(repo: Artifacts): AgentTool {
  return defineTool({
    name: "artifact",
    description: describe,
    input: Input,
    readOnly: false,
    run: async (input, context) => {
      const known = await repo.findByIdentifier(context.sessionId, input.identifier);
      if (input.command === "create") return create(repo, known, input, context);
      if (!known) return refuse(`No artifact "${input.identifier}" exists yet. Use create.`);
      return change(repo, known, input, context);
    },
  });
}

/**
 * Refusals are returned, not thrown, so that the model reads the sentence and can correct its
 * call.
 */
const refuse = (sentence: string) => textOutput(sentence, true);
const TOO_LARGE = refuse("Content is too large for an artifact.");

async function create(
  repo: Artifacts,
  known: ArtifactRow | undefined,
  input: Input,
  { sessionId, messageId, emit }: ToolCallContext,
): Promise<ToolOutput> {
  const { identifier, title, language } = input;
  // Checked before the fields, so a second `create` never replaces what is stored, whatever else
  // it holds.
  if (known) {
    return refuse(`An artifact "${identifier}" already exists. Use rewrite or update.`);
  }
  // Models like to name the type as the language.
  const named = ArtifactType.exclude(["code"]).safeParse(language).data;
  // A given type wins. Without one, the language "svg" gives the type svg, while "python" gives
  // none and the type is reported as missing. "code" is left out above, so it can't serve as a
  // type by this way.
  const type = input.type ?? named;
  // Undefined is kept apart from an empty string: empty content is valid, but an empty title
  // counts as missing.
  const content = input.content === undefined ? undefined : modelText(input.content);
  if (!type || !title || content === undefined) {
    const missing = [
      ...(type ? [] : ["type"]),
      ...(title ? [] : ["title"]),
      ...(content === undefined ? ["content"] : []),
    ];
    return refuse(
      `create needs type, title and content; missing or invalid: ${missing.join(", ")}. \`type\` is one of ${TYPES}.`,
    );
  }
  // Measured after `modelText`, on the text that would be stored. Exactly 500,000 characters still
  // pass.
  if (content.length > MAX_CONTENT) return TOO_LARGE;
  const artifact = await repo.create({
    ...{ sessionId, identifier, type, title, content, messageId },
    language: language && language !== type ? language : null,
  });
  // Emitted after the repository has answered, so the event carries the artifact as stored, and a
  // failed write announces nothing.
  emit({ type: "artifact", artifact });
  return textOutput(`Created artifact "${identifier}" (version 1).`);
}

async function change(
  repo: Artifacts,
  artifact: ArtifactRow,
  input: Input,
  { messageId, emit }: ToolCallContext,
): Promise<ToolOutput> {
  // A string is the new content, and anything else is a refusal to hand back as it is. Only an
  // update reads the latest version, since a rewrite doesn't depend on it.
  const changed =
    input.command === "update"
      ? replaced((await repo.latest(artifact.id)).content, input)
      : rewritten(input);
  if (typeof changed !== "string") return changed;
  if (changed.length > MAX_CONTENT) return TOO_LARGE;
  const { title, type, language } = input;
  // A field that is missing or empty adds no key at all, so a change that gives only content
  // doesn't pass an undefined or empty title on to the repository.
  const summary = await repo.addVersion(artifact, changed, messageId, {
    ...(title && { title }),
    ...(type && { type }),
    ...(language && { language }),
  });
  emit({ type: "artifact", artifact: summary });
  return textOutput(`Updated artifact "${artifact.identifier}" (version ${summary.version}).`);
}

const rewritten = ({ content }: Input) =>
  content === undefined ? refuse("rewrite needs content.") : modelText(content);

/** The content with the one passage replaced, or why it can't be. */
function replaced(content: string, input: Input): string | ToolOutput {
  // Only undefined is refused: an empty `new` is a valid way to delete the passage.
  if (input.old === undefined || input.new === undefined) {
    return refuse("update needs old and new.");
  }
  // Stored content went through `modelText`, so the passage must as well, or a text that the
  // function alters would not be found.
  const old = modelText(input.old);
  const at = content.indexOf(old);
  if (at < 0) {
    return refuse("`old` was not found in the latest version. Copy it exactly, or use rewrite.");
  }
  // Searches on from one character after the match, not from its end, so overlapping matches
  // count: "aa" in "aaa" is found at 0 and 1. An empty `old` is refused here too, since `indexOf`
  // finds it at any start, even in empty content.
  if (content.indexOf(old, at + 1) >= 0) {
    return refuse("`old` occurs more than once. Include more surrounding text so it is unique.");
  }
  // Joined from slices because `String.replace` would read patterns such as `$&` in the new text.
  return content.slice(0, at) + modelText(input.new) + content.slice(at + old.length);
}

function describe({ tier, has }: ToolDescribeContext): string {
  // A text about a tool that isn't there becomes `false` in this list, so the model isn't told to
  // use it.
  const shared = [RUNTIME, has("GenerateImage") && IMAGES, has("ArtifactState") && STATE];
  if (tier === "compact") {
    return descriptionLines(
      "Creates or changes a standalone piece of content that is shown in a panel next to the chat.",
      "- `create` needs identifier, type, title and the complete content; `rewrite` replaces the content.",
      "- `type`: html, react, svg, mermaid, markdown or code.",
      ...shared,
    );
  }
  return descriptionLines(
    "Creates or changes a document, program, web page, React component, SVG or Mermaid diagram, which is shown in a panel next to the conversation. Every change makes a new version.",
    "- `create` takes a new `identifier` (kebab-case, unique in this conversation), a `type`, a `title` and the complete `content`.",
    "- `update` replaces `old`, which must occur exactly once in the latest version, with `new`: for small, local edits.",
    "- `rewrite` replaces the whole content, and the title if you give one: for larger changes.",
    `- Types: ${TYPES} (with \`language\`).`,
    ...shared,
    '- Content must be complete: no placeholders, no "rest unchanged" comments.',
    "- Make a single artifact in a reply, unless the person asks for several.",
  );
}
