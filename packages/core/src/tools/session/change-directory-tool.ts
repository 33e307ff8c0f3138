/*
 * Moves the session to another folder once the person has agreed. `run` reads the current folder,
 * shows it on an approval card with the proposed one, and then calls `move` with the folder that
 * the person settled on. A denial, an empty choice and a failed move all return error texts, and
 * the last two name the folder in which the session stays. The model may leave the path out, which
 * hands the choice to the person.
 */
import { z } from "zod";
import { messageOf } from "../../message-of.ts";
import { type AgentTool, type ToolDescribeContext, textOutput } from "../agent-tool.ts";
import type { Approve } from "../approve.ts";
import { defineTool } from "../define-tool.ts";
import { descriptionLines } from "../description-lines.ts";

export interface ChangeDirectoryDeps {
  /**
   * Asked once per call, before the approval. The card and the later "stays in" sentences share
   * that one answer.
   */
  readonly current: (sessionId: string) => Promise<CurrentFolder>;
  readonly approve: Approve;
  /** Answers where the model now works, and what the folder holds. Fails with a sentence. */
  readonly move: (sessionId: string, path: string) => Promise<string>;
}

export interface CurrentFolder {
  /** Empty when there is none. */
  readonly root: string;
  /** The SSH host that holds it. */
  readonly host: string | null;
  /** It was made for this conversation, and people don't know it by its path. */
  readonly scratch: boolean;
}

const Input = z.object({
  path: z
    .string()
    .optional()
    .describe("The folder to move to; leave out to let the person choose."),
  reason: z
    .string()
    .optional()
    .describe("Why the work belongs there, in a sentence the person reads."),
});

export const createChangeDirectoryTool = (deps: ChangeDirectoryDeps): AgentTool =>
  defineTool({
    name: "ChangeDirectory",
    description: describe,
    input: Input,
    readOnly: false,
    run: async ({ path = "", reason = "" }, { sessionId, callId, signal }) => {
      const { root, host, scratch } = await deps.current(sessionId);
      // A scratch folder's path would mean nothing to the person, so the card leaves it out and
      // sets `noFolder` instead. For other folders the spread of `false` adds no key at all.
      const card = {
        path: path.trim(),
        reason: reason.trim(),
        from: scratch ? "" : root,
        host,
        ...(scratch && { noFolder: true }),
      };
      const answer = await deps.approve(
        sessionId,
        {
          callId,
          toolName: "ChangeDirectory",
          input: card,
          reason: "The assistant wants to work in another folder.",
          suggestedRule: "",
        },
        signal,
      );
      if (answer.behavior === "deny") {
        return textOutput(
          answer.message
            ? `The person declined to change the folder and said: ${answer.message}`
            : "The person declined to change the folder. Keep working where you are, or ask them what they want.",
          true,
        );
      }
      // The folder from the approval wins over the model's. `||` rather than `??` lets an empty
      // one fall back as well: if the model proposed `../api` and the person picked `~/work/api`,
      // the session moves to `~/work/api`; if they just agreed, to `../api`.
      const target = (answer.path || path).trim();
      const stays = `the session stays in ${root}.`;
      // Reached when neither the model nor the person named a folder, although the request was
      // approved.
      if (target === "") return textOutput(`No folder was chosen, so ${stays}`, true);
      try {
        // The text from `move` goes to the model as it is. The `await` keeps a rejection inside
        // this `try`.
        return textOutput(await deps.move(sessionId, target));
      } catch (error) {
        // The reason is expected to be a whole sentence, so the next one follows it after just a
        // space.
        const failure = `Could not move to ${target}: ${messageOf(error)}`;
        return textOutput(`${failure} The session stays in ${root}.`, true);
      }
    },
  });

function describe({ tier }: ToolDescribeContext): string {
  if (tier === "compact") return "Moves this session to another folder, after the person agrees.";
  return descriptionLines(
    "Moves this session to another folder and carries on there, in the same conversation. The person is asked first, and may correct the folder or pick one.",
    "- Use it when the work belongs in another project or folder, for example a sibling repository. Nothing is copied: files stay where they are.",
    "- `path` is absolute, starts with `~/`, or is relative to the current folder. Leave it out to ask the person to choose.",
    "- Afterwards Read, Write, Edit, Bash and the search tools work in the new folder. The result says what it holds.",
  );
}
