const VALUED_OPTIONS: ReadonlySet<string> = new Set([
  "-c",
  "-C",
  "--git-dir",
  "--work-tree",
  "--namespace",
  "--config-env",
  "--exec-path",
  "--super-prefix",
  "--list-cmds",
  "--attr-source",
]);

/** Git's subcommand behind its global options, and the words after it. */
export function gitSubcommand(args: readonly string[]): {
  readonly subcommand?: string;
  readonly rest: readonly string[];
} {
  let at = 0;
  while (args[at]?.startsWith("-")) {
    const option = args[at] ?? "";
    at += VALUED_OPTIONS.has(option) ? 2 : 1;
    if (option === "--") break;
  }
  const subcommand = args[at];
  return { ...(subcommand === undefined ? {} : { subcommand }), rest: args.slice(at + 1) };
}
