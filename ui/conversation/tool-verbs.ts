/**
 * Gives a short phrase for what the agent does during a tool call. Connector tools are known by
 * their prefix, and names outside the table give "Working".
 */
const toolVerbs: Readonly<Record<string, string>> = {
  Bash: "Running a command",
  BashOutput: "Reading command output",
  Read: "Reading",
  Glob: "Searching",
  Grep: "Searching",
  Write: "Writing",
  Edit: "Editing",
  GenerateImage: "Making an image",
  SaveImage: "Saving an image",
  GenerateVideo: "Making a video",
  SaveVideo: "Saving a video",
  GenerateAudio: "Making a sound",
  SaveAudio: "Saving a sound",
  WebSearch: "Searching the web",
  WebFetch: "Reading the web",
  Agent: "Running a sub-agent",
  TodoWrite: "Planning",
  Skill: "Loading a skill",
};

/** What the agent does while it calls a tool. */
export function toolVerb(name: string): string {
  if (name.startsWith("mcp__")) return "Using a connector";
  // A bare lookup of a name like "constructor" would find what objects inherit, not a phrase.
  return Object.hasOwn(toolVerbs, name) ? (toolVerbs[name] ?? "Working") : "Working";
}
