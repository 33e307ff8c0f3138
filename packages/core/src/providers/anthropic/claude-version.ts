interface ClaudeVersion {
  readonly major: number;
  readonly minor: number;
}

/** "claude-3-5-sonnet-…", as the first models were named. */
const VERSION_FIRST = /^claude-(\d+)(?:[-.](\d))?-[a-z]/;
/** "claude-sonnet-4-5-…". Eight digits behind the version are a date. */
const FAMILY_FIRST = /^claude-[a-z]+-(\d+)(?:[-.](\d{1,2}))?(?:$|[-@:])/;

function claudeVersion(modelId: string): ClaudeVersion | undefined {
  const [, major, minor = "0"] = VERSION_FIRST.exec(modelId) ?? FAMILY_FIRST.exec(modelId) ?? [];
  return major === undefined ? undefined : { major: Number(major), minor: Number(minor) };
}

/** Whether the model thinks within a number of tokens, and not at a level of effort. */
export const usesBudgetThinking = (modelId: string) => isBelow(modelId, { major: 4, minor: 6 });

/** Newer models refuse a temperature. */
export const allowsSampling = (modelId: string) => isBelow(modelId, { major: 4, minor: 7 });

/** False for a model whose version isn't known: it is more likely new than old. */
function isBelow(modelId: string, { major, minor }: ClaudeVersion): boolean {
  const version = claudeVersion(modelId);
  if (!version) return false;
  return version.major < major || (version.major === major && version.minor < minor);
}
