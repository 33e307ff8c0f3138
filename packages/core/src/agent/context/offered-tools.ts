import type { ModelInfo } from "@velmora/protocol/models";
import type { SessionRow } from "../../sessions/session-row.ts";
import { type AgentTool, type DescribedTool, describeTool } from "../../tools/agent-tool.ts";
import { orderTools } from "../../tools/builtin-tools.ts";
import { isMergedChat } from "../chat/session-kinds.ts";
import { isSideChat, sideChatTools } from "../chat/side-chat.ts";
import { compactConnector } from "./compact-connector.ts";

/** What models with short contexts can do without. */
const COMPACT_SKIPS: readonly string[] = [
  ...["TaskStop", "ChangeDirectory", "ComputerApps", "OpenApp", "SendMessage", "ListSessions"],
  ...["MemoryView", "ChatRead", "Time", "Usage", "ArtifactState"],
];
/** The same for a chat that has the file tools: those take their room. */
const COMPACT_MERGED_SKIPS: readonly string[] = [
  ...COMPACT_SKIPS,
  ...["inline_visual", "BashOutput", "KillShell"],
];

/** The session's tools as its model is shown them, in an order that never changes. */
export function offeredTools(
  session: SessionRow,
  { tier, capabilities }: Pick<ModelInfo, "tier" | "capabilities">,
  tools: readonly AgentTool[],
): DescribedTool[] {
  if (capabilities.tools === "none") return [];
  const { mode } = session;
  const allowed = isSideChat(session) ? sideChatTools(mode, tools) : tools;
  const skipped = tier === "compact" ? compactSkips(session, allowed) : [];
  const offered = orderTools(allowed.filter(({ name }) => !skipped.includes(name)));
  const names = new Set(offered.map(({ name }) => name));
  const context = { tier, mode, has: (name: string) => names.has(name) };
  return offered.map((tool) => compactConnector(describeTool(tool, context), tier));
}

function compactSkips(session: SessionRow, tools: readonly AgentTool[]): readonly string[] {
  const canWrite = tools.some(({ name }) => name === "Write");
  return isMergedChat(session) && canWrite ? COMPACT_MERGED_SKIPS : COMPACT_SKIPS;
}
