/**
 * The built-in tools in the order in which every request offers them. Providers cache a request's
 * beginning, so a tool that moves costs every running conversation its cache.
 */
export const BUILTIN_TOOLS = [
  ...["Read", "Write", "Edit", "Glob", "Grep", "Bash", "BashOutput", "KillShell"],
  ...["TaskStop", "ChangeDirectory", "TodoWrite", "AskUser", "Agent"],
  ...["SendMessage", "ListSessions", "Time", "Usage", "Skill", "ExitPlanMode"],
  ...["WebSearch", "WebFetch", "AddConnector"],
  ...["ComputerAccess", "ComputerApps", "OpenApp", "Screenshot", "FullControl", "ComputerAction"],
  ...["Browser", "MemorySearch", "MemoryView", "MemoryUpdate", "ChatSearch", "ChatRead"],
  ...["artifact", "ArtifactState", "Preview", "inline_visual"],
  ...["GenerateImage", "SaveImage", "GenerateVideo", "SaveVideo", "GenerateAudio", "SaveAudio"],
  "Decide",
] as const satisfies readonly string[];

export type BuiltinTool = (typeof BUILTIN_TOOLS)[number];

const positions = new Map<string, number>(BUILTIN_TOOLS.map((name, index) => [name, index]));
const positionOf = (name: string) => positions.get(name) ?? BUILTIN_TOOLS.length;

/** Built-in tools in their fixed order, then all others by the character codes of their names. */
export function orderTools<Tool extends { readonly name: string }>(tools: readonly Tool[]): Tool[] {
  return tools.toSorted(
    (a, b) => positionOf(a.name) - positionOf(b.name) || (a.name < b.name ? -1 : 1),
  );
}
