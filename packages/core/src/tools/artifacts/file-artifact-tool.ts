/*
 * Shows a workspace file as an artifact and keeps its text as a version each time it has changed.
 * `run` reads the file through the workspace runner, turns its path into an identifier and then
 * creates the artifact, adds a version or finds it unchanged. Each of these three ends in an event
 * and a sentence with the version. The extension alone decides the type, which is set when the
 * artifact is created.
 */
import { type ArtifactType, artifactIdForPath } from "@velmora/protocol/workspaces";
import { z } from "zod";
import type { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import { extensionOf } from "../../fs/path-ops.ts";
import { messageOf } from "../../message-of.ts";
import type { WorkspaceRunner } from "../../workspaces/workspace.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import { IMAGES, MAX_CONTENT, STATE } from "./artifact-texts.ts";

/**
 * `get` is needed besides the others because it gives the content together with the summary that
 * the event for an unchanged file carries.
 */
type Artifacts = Pick<
  ArtifactRepo,
  "addVersion" | "create" | "findByIdentifier" | "get" | "latest"
>;

/** Artifacts that are files of the workspace: each time one is shown, its text is kept. */
export const fileArtifactTool = (
  repo: Artifacts,
  { runner }: { readonly runner: Pick<WorkspaceRunner, "call"> },
): AgentTool =>
  defineTool({
    name: "artifact",
    description: describe,
    input: z.object({ file_path: z.string() }),
    compactExample: { file_path: "<path>" },
    readOnly: false,
    run: async (input, { sessionId, messageId, signal, emit }) => {
      const path = modelText(input.file_path);
      const refuse = (sentence: string) => textOutput(sentence, true);
      const reading = runner.call("fs.read", { path }, { signal });
      // A failed read becomes a sentence instead of an exception, so `file` is either that string
      // or the result, and the next line tells them apart by type.
      const file = await reading.catch((error) => `Couldn't read ${path}: ${messageOf(error)}`);
      if (typeof file === "string") return refuse(file);
      const { content, binary, truncated } = file;
      // Comes before the size check, so a large binary file is refused for the reason that
      // shortening it wouldn't cure.
      if (binary) return refuse(`${path} is a binary file; an artifact shows text.`);
      // A truncated read holds only part of the file, and storing it would present a cut text as
      // the whole.
      if (truncated || content.length > MAX_CONTENT) {
        return refuse(`${path} is too large to show as an artifact.`);
      }

      // The same path always leads back to the same artifact. Different paths can meet in one
      // identifier: `site/index.html` and `site-index.html` both give "site-index-html" and so
      // share their versions.
      const identifier = artifactIdForPath(path);
      const known = await repo.findByIdentifier(sessionId, identifier);
      const show = (version: number) =>
        textOutput(`Showing ${path} beside the conversation (version ${version}).`);
      // Type, language and title come from the path only here. Later versions pass content alone,
      // so the title of the first path stays even if another path leads to the same artifact.
      if (!known) {
        const title = nameOf(path);
        const facts = { ...typeForPath(path), sessionId, identifier, title, content, messageId };
        emit({ type: "artifact", artifact: await repo.create(facts) });
        return show(1);
      }
      const latest = await repo.get(known.id);
      // Compares the whole text with the latest version. If they are equal, nothing is stored, but
      // the event still goes out, so that showing the file again has an effect.
      if (latest?.content.content === content) {
        emit({ type: "artifact", artifact: latest.summary });
        return textOutput(
          `${path} is unchanged since version ${latest.summary.version}, which is shown beside the conversation.`,
        );
      }
      const artifact = await repo.addVersion(known, content, messageId);
      emit({ type: "artifact", artifact });
      return show(artifact.version);
    },
  });

/**
 * The keys are lower-case and have no dot, as `extensionOf` gives them: "a/B.HTM" is found as
 * "htm".
 */
const TYPE_BY_EXTENSION: Readonly<Record<string, ArtifactType>> = {
  html: "html",
  htm: "html",
  svg: "svg",
  md: "markdown",
  markdown: "markdown",
  mmd: "mermaid",
  mermaid: "mermaid",
};

/** How a file is shown. */
export function typeForPath(path: string): {
  readonly type: ArtifactType;
  readonly language: string | null;
} {
  // An empty extension becomes null, so a `Makefile` is code without a language.
  const extension = extensionOf(path) || null;
  // `Object.hasOwn` keeps inherited names out: without it, "main.constructor" would find the
  // constructor of the table object and take that for a type.
  const type =
    extension && Object.hasOwn(TYPE_BY_EXTENSION, extension) && TYPE_BY_EXTENSION[extension];
  // A known type needs no language. Anything else is code, with its extension as the language,
  // such as "py".
  return type ? { type, language: null } : { type: "code", language: extension };
}

/**
 * Splits at both kinds of slash and skips empty parts, so "a/b/" gives "b". A path of nothing but
 * slashes has no part left and is its own name.
 */
const nameOf = (path: string) =>
  path
    .split(/[/\\]/)
    .filter((name) => name !== "")
    .at(-1) ?? path;

/**
 * Each hint about another tool is there only if the model has that tool. The two that are missing
 * become `false`, while the one about Preview is worded differently for each tier.
 */
function describe({ tier, has }: ToolDescribeContext): string {
  const preview = has("Preview");
  const images = has("GenerateImage") && IMAGES;
  const state = has("ArtifactState") && STATE;
  if (tier === "compact") {
    return descriptionLines(
      `Shows a file that you wrote (page, SVG, Markdown, Mermaid, code) in a pane beside the chat. Call it again after a change. Pages run offline: no CDN scripts or external URLs.${preview ? " A web page with its own files, or a dev server, goes to Preview." : ""}`,
      images,
      state,
    );
  }
  return descriptionLines(
    "Shows a file of the workspace in the Artifact pane beside the conversation, so that the person can look at what you made without leaving Velmora.",
    "- `file_path` is relative to the workspace root, or absolute. The extension decides how it is shown: `.html` as a page, `.svg` as an image, `.md` as a document, `.mmd` as a Mermaid diagram, anything else as code.",
    "- Write the file first. Call this again for the same path after a change: that adds a new version, and the pane follows the latest.",
    "- Pages run in a sandbox without network access (no external URLs or CDN scripts, no `localStorage`, `sessionStorage` or IndexedDB, no form submission), so keep a page that you want to show self-contained.",
    preview &&
      "- Open a web page that has stylesheets, scripts or images of its own, or loads from the web, with Preview instead, which shows it as a browser does; a dev server too.",
    images && `${images} A page opened outside Velmora has no such pictures.`,
    state,
  );
}
