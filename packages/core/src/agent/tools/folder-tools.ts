import type { Checkpoints } from "../../checkpoints/checkpoints.ts";
import { rec } from "../../loose-values.ts";
import { SANDBOX_TOOLS } from "../../permissions/sandbox-decide.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import { type AgentTool, textOutput } from "../../tools/agent-tool.ts";
import { withChangeReason } from "../../tools/code/change-reason.ts";
import { createCodeTools } from "../../tools/code/code-tools.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { BackgroundTasks } from "../sub-agents/background-tasks.ts";
import type { ToolServices } from "../tool-services.ts";

export interface FolderToolsDeps {
  readonly toolServices: Pick<ToolServices, "chatSandbox" | "chatSandboxAvailable">;
  readonly blobs: Pick<BlobStore, "put">;
  readonly checkpoints: Pick<Checkpoints, "capture" | "root">;
  readonly tasks: Pick<BackgroundTasks, "addCommand" | "commandKilled">;
  readonly warn: (message: string, error: unknown) => void;
}

/** The file, search and shell tools: of a session's folder, or of the one that is made for a chat. */
export class FolderTools {
  readonly #deps: FolderToolsDeps;
  /** One set for each open folder, since BashOutput goes on where it last read. */
  readonly #sets = new WeakMap<Workspace, readonly AgentTool[]>();

  constructor(deps: FolderToolsDeps) {
    this.#deps = deps;
  }

  in(folder: Workspace, { overrides }: SessionRow): readonly AgentTool[] {
    const tools = this.#set(folder);
    if (!overrides.explainChanges) return tools;
    return tools.map((tool) => (CHANGE_TOOLS.has(tool.name) ? withChangeReason(tool) : tool));
  }

  /** For a chat without a folder: a question that needs no tool never makes one. */
  onFirstUse(session: SessionRow): AgentTool[] {
    if (!this.#deps.toolServices.chatSandboxAvailable(session)) return [];
    return describedTools().map((tool) => ({
      ...tool,
      run: async (input, context) => {
        const folder = await this.#deps.toolServices.chatSandbox(session);
        return runIn(this.#set(folder), tool, input, context);
      },
    }));
  }

  /** For a temporary chat, which has no tools to follow a command in the background. */
  inTemporaryChat(session: SessionRow): AgentTool[] {
    const { toolServices } = this.#deps;
    if (!toolServices.chatSandboxAvailable(session)) return [];
    const offered = describedTools().filter(({ name }) => SANDBOX_TOOLS.has(name));
    return offered.map((tool) => ({
      ...tool,
      inputSchema: withoutProperty(tool.inputSchema, "run_in_background"),
      run: async (input, context) => {
        const folder = await toolServices.chatSandbox(session);
        if (!folder.sandbox) {
          return textOutput(
            "This chat works in a folder, not a sandbox; its commands and files need Chat and Cowork in one turned on.",
            true,
          );
        }
        return runIn(this.#set(folder), tool, input, context);
      },
    }));
  }

  #set(folder: Workspace): readonly AgentTool[] {
    const known = this.#sets.get(folder);
    if (known) return known;
    const { blobs, checkpoints, tasks } = this.#deps;
    const tools = createCodeTools(folder, {
      blobs,
      checkpoint: ({ sessionId }, path) => checkpoints.capture(folder, sessionId, path),
      background: {
        started: ({ sessionId }, command) =>
          this.#inTaskList(sessionId, (top) => tasks.addCommand(top, folder, command)),
        killed: ({ sessionId }, execId) =>
          this.#inTaskList(sessionId, (top) => tasks.commandKilled(top, execId)),
      },
    });
    this.#sets.set(folder, tools);
    return tools;
  }

  /** What sub-agents start stands in the list of the conversation that people see. */
  #inTaskList(sessionId: string, change: (topSessionId: string) => void): void {
    this.#deps.checkpoints
      .root(sessionId)
      .then(change)
      .catch((error) => this.#deps.warn("a background command couldn't be listed", error));
  }
}

const CHANGE_TOOLS: ReadonlySet<string> = new Set(["Edit", "Write"]);

/** The tools of a folder that isn't there yet, to be described but not to be run. */
const describedTools = () => createCodeTools(NOWHERE);

const noFolder = async (): Promise<never> => {
  throw new Error("This chat has no folder yet.");
};

const NOWHERE: Workspace = {
  id: "",
  kind: "local",
  host: null,
  deviceId: null,
  root: "",
  home: "",
  os: "",
  shell: "",
  pathSep: "/",
  trusted: false,
  runner: {
    call: noFolder,
    on: () => () => {},
    exited: new Promise(() => {}),
    get info(): never {
      throw new Error("This chat has no folder yet.");
    },
  },
  shellFor: noFolder,
};

async function runIn(
  tools: readonly AgentTool[],
  { name }: AgentTool,
  ...[input, context]: Parameters<AgentTool["run"]>
) {
  const tool = tools.find((own) => own.name === name);
  return tool ? tool.run(input, context) : noFolder();
}

function withoutProperty(schema: AgentTool["inputSchema"], property: string) {
  const { [property]: _, ...properties } = rec(schema.properties);
  return { ...schema, properties };
}
