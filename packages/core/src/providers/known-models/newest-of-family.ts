interface FamilyMember {
  readonly family: string;
  /** 5.6 as 5006, so that 5.10 comes after 5.9. */
  readonly version: number;
}

/** "claude-opus-5-6-…". Eight digits behind the version are a date. */
const CLAUDE = /^(claude-[a-z]+)-(\d+)(?:[-.](\d{1,2}))?(?:$|[-@:])/;
/** "gpt-6.2-sol-…", or without a name of its own. */
const GPT = /^gpt-(\d+)(?:\.(\d+))?(?:-([a-z]+))?(?:$|-\d)/;

/** The entry of a model's newest sibling, for one that is newer than all of them. */
export function newestOfFamily<Entry>(
  table: Readonly<Record<string, Entry>>,
  modelId: string,
): Entry | undefined {
  const member = memberOf(modelId);
  if (!member) return undefined;
  const siblings = Object.keys(table)
    .map((id) => ({ id, ...memberOf(id) }))
    .filter(({ family }) => family === member.family)
    .sort((a, b) => (b.version ?? 0) - (a.version ?? 0));
  const [newest] = siblings;
  return newest && member.version > (newest.version ?? 0) ? table[newest.id] : undefined;
}

function memberOf(id: string): FamilyMember | undefined {
  const [, claude, claudeMajor, claudeMinor] = CLAUDE.exec(id) ?? [];
  if (claude) return { family: claude, version: versionOf(claudeMajor, claudeMinor) };
  const gpt = GPT.exec(id);
  return gpt ? { family: `gpt ${gpt[3] ?? ""}`, version: versionOf(gpt[1], gpt[2]) } : undefined;
}

const versionOf = (major = "0", minor = "0") => Number(major) * 1000 + Number(minor);
