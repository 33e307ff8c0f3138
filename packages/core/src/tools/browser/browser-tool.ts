import type { AgentTool } from "../agent-tool.ts";
import { defineTool } from "../define-tool.ts";
import { BrowserInput, SingleBrowserInput } from "./browser-input.ts";
import { BrowserWork, type BrowserWorkDeps } from "./browser-work.ts";
import { describeBrowser } from "./describe-browser.ts";

export type BrowserToolDeps = BrowserWorkDeps;

export interface BrowserTool extends AgentTool {
  /** The session's turn has ended, or waits for the person's answer. */
  endTurn(sessionId: string, waiting: boolean): Promise<void>;
  /** The session has a new title. */
  renamed(sessionId: string): Promise<void>;
  /** Closes the session's tabs for good. */
  closeTabs(sessionId: string): Promise<void>;
}

/** The tool that works in web pages, in tabs of its own in the person's browser. */
export function createBrowserTool(deps: BrowserToolDeps): BrowserTool {
  const work = new BrowserWork(deps);
  const tool = defineTool<BrowserInput>({
    name: "Browser",
    description: (context) => describeBrowser(context, deps.browsers !== undefined),
    input: deps.browsers ? BrowserInput : SingleBrowserInput,
    readOnly: false,
    run: (input, { sessionId }) => work.run(sessionId, input),
  });
  return {
    ...tool,
    endTurn: (sessionId, waiting) => work.endTurn(sessionId, waiting),
    renamed: (sessionId) => work.renamed(sessionId),
    closeTabs: (sessionId) => work.closeTabs(sessionId),
  };
}
