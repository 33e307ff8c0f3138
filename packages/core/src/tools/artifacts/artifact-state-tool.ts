/*
 * Builds the tool that tells the model what a person picked or entered in an artifact's page. A
 * call resolves the given name to an artifact of the current session, reads its reported state
 * from the repo, marks that state as seen and returns it as text together with the artifact's
 * latest version. An unknown name is an error; an artifact without state gets a plain answer that
 * explains why.
 */
import { artifactIdForPath } from "@velmora/protocol/workspaces";
import { z } from "zod";
import type { ArtifactRepo } from "../../artifacts/artifact-repo.ts";
import { type AgentTool, textOutput } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";
import { modelText } from "../model-text.ts";
import { renderArtifactState } from "../render-artifact-state.ts";

export interface ArtifactStateToolOptions {
  /** Artifacts are files, and known by their paths. */
  readonly files: boolean;
  /**
   * Passed in as a function and called once per rendered answer, so a test can fix the time.
   */
  readonly now: () => number;
}

export const createArtifactStateTool = (
  repo: Pick<ArtifactRepo, "findByIdentifier" | "latest" | "markStateSeen" | "state">,
  { files, now }: ArtifactStateToolOptions,
): AgentTool =>
  defineTool({
    name: "ArtifactState",
    // Depends on the tier and on `files`, which is fixed when the tool is created, so equal
    // requests get the same text. The hint about when to use the tool is added for the "full" tier
    // alone.
    description: ({ tier }) =>
      descriptionLines(
        tier === "compact"
          ? "Returns what the person picked or entered in an artifact's page."
          : "Returns what the person picked or entered in an artifact's page, as the page last reported it (the artifact tool says how a page reports).",
        `- \`artifact\` is ${files ? "the `file_path` it was shown with" : "its `identifier`"}.`,
        tier === "full" &&
          "- Use it when you need the selection before the person's next message: with that message you are told anyway.",
      ),
    input: z.object({ artifact: z.string() }),
    compactExample: { artifact: files ? "<path>" : "<identifier>" },
    readOnly: true,
    run: async (input, { sessionId }) => {
      const name = modelText(input.artifact);
      // With `files` on, the name is first taken as a path and turned into an artifact id. If that
      // finds nothing, the name is tried as the identifier itself; with `files` off, that second
      // lookup is the only one.
      const byPath = files
        ? await repo.findByIdentifier(sessionId, artifactIdForPath(name))
        : undefined;
      const artifact = byPath ?? (await repo.findByIdentifier(sessionId, name));
      if (!artifact) {
        return textOutput(`No artifact "${name}" has been shown in this conversation.`, true);
      }
      const { id, title } = artifact;
      const state = repo.state(id);
      if (!state) {
        // Not marked as an error, because the artifact exists and the call was valid. The text
        // gives the model both possible causes, and the line of code a page needs in order to
        // report.
        return textOutput(
          `"${title}" hasn't reported any state. Either its page doesn't report (add \`window.parent.postMessage({ type: 'velmora-state', state: … }, '*')\` on every change, and once at the start), or the person hasn't opened it since Velmora started.`,
        );
      }
      // Reached only when there is a state to return, so a failed lookup or an empty answer marks
      // nothing as seen.
      repo.markStateSeen(id);
      const { version } = await repo.latest(id);
      return textOutput(renderArtifactState(title, state, version, now()));
    },
  });
