/**
 * Git obeys the configuration of any folder whose files look like a repository without a working
 * tree, and such files may come with a harmless project, or be written there: `git status` would then
 * run what they name. It still works with one that a command names by `--git-dir` or as a remote. Nor
 * does an agent's look at a repository need the program that watches its files.
 */
const SETTINGS = [
  ["safe.bareRepository", "explicit"],
  ["core.fsmonitor", "false"],
] as const;

/** The environment of agents' commands, with these settings for git after the person's own. */
export function ignoringFoundRepositories(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const count = Number(env.GIT_CONFIG_COUNT) || 0;
  const added = SETTINGS.flatMap(([name, value], index) => [
    [`GIT_CONFIG_KEY_${count + index}`, name],
    [`GIT_CONFIG_VALUE_${count + index}`, value],
  ]);
  return {
    ...env,
    ...Object.fromEntries(added),
    GIT_CONFIG_COUNT: String(count + SETTINGS.length),
  };
}
