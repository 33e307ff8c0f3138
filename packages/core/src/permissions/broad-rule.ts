/** Specifiers that let a command run whatever script it is given. */
const ANY_SCRIPT =
  /^(?:python3?|node|ruby|perl|php|bash|sh|zsh|deno|bun|npx|pnpx|bunx|uv run|(?:npm|pnpm|yarn|bun) run)?[ :*]*\*$/;

/** Whether a rule for commands would let anything run, such as `Bash(npx *)`. */
export const allowsAnyScript = (specifier: string): boolean => ANY_SCRIPT.test(specifier);
