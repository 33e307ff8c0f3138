/**
 * The system wraps what it puts in front of a model in tags of its own. Text from outside (what
 * people write, files, web pages, results) must not be able to open or close one: `escapeTags`
 * puts ‹ in place of the < of such tags, and `unescapeTags` turns them back in what a model writes.
 */
export const VELMORA_TAGS = [
  "context-update",
  "workspace_content_settings",
  "instructions",
  "env",
  "project",
  "document",
  "command",
  "user_instructions",
  "available_skills",
  "skill",
  "connector_instructions",
  "tool_call",
  "tool_result",
  /** Around the conversation that a summarizing model reads. */
  "transcript",
  /** Around a fetched web page that a model reads. */
  "page",
  /** What the system remembers about the person. */
  "memory",
] as const;

/**
 * The tags around people's own messages, which tell who wrote them and what was asked. Where such
 * tags are written, pass these as extra names to both functions: what one escapes, the other must
 * turn back.
 */
export const MESSAGE_TAGS = ["sender", "navigator", "request", "edit"] as const;

export const escapeTags = (text: string, extraNames: readonly string[] = []) =>
  replaceLead(text, "<", "‹", extraNames);

export const unescapeTags = (text: string, extraNames: readonly string[] = []) =>
  replaceLead(text, "‹", "<", extraNames);

function replaceLead(text: string, lead: string, other: string, extraNames: readonly string[]) {
  if (!text.includes(lead)) return text;
  const names = [...VELMORA_TAGS, ...extraNames];
  // Each run of white space can match in one way only, so the time stays linear in the text.
  const shape = new RegExp(
    `${lead}(\\s*(?:(/)\\s*)?(${names.join("|")}))` +
      `(?=\\s*/?>|(\\s+[a-z_][\\w:-]*\\s*=\\s*")|\\s+[a-z_])`,
    "gi",
  );
  return text.replace(shape, (match, rest: string, slash, name: string, quotedAttribute) => {
    // In other letter case a short name may be somebody's own markup, like a <Page> component.
    const ours = names.includes(name) || /[-_]/.test(name) || slash || quotedAttribute;
    return ours ? other + rest : match;
  });
}
