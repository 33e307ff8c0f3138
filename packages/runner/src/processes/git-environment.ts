/**
 * The environment of agents' commands. Git obeys the configuration of any folder whose files look
 * like a repository without a working tree, and such files may come with a harmless project, or be
 * written there: `git status` would then run what they name. It still works with one that a command
 * names by `--git-dir` or as a remote.
 */
export function ignoringFoundRepositories(env: NodeJS.ProcessEnv): NodeJS.ProcessEnv {
  const count = Number(env.GIT_CONFIG_COUNT) || 0;
  return {
    ...env,
    GIT_CONFIG_COUNT: String(count + 1),
    [`GIT_CONFIG_KEY_${count}`]: "safe.bareRepository",
    [`GIT_CONFIG_VALUE_${count}`]: "explicit",
  };
}
