import type { JudgedCall } from "./permission-decision.ts";

/** Folders whose contents configure tools or the agent. */
const PROTECTED_DIRS: ReadonlySet<string> = new Set(
  ".git .githooks .vscode .idea .husky .cargo .devcontainer .yarn .mvn .claude .velmora".split(" "),
);

/** Files that configure shells, git, package managers, hooks or the agent. */
const PROTECTED_FILES: ReadonlySet<string> = new Set([
  // As a file, `.git` names the folder whose configuration git obeys.
  ".git",
  ...[".gitconfig", ".gitmodules", ".bashrc", ".bash_profile", ".bash_login", ".bash_aliases"],
  ...[".bash_logout", ".zshrc", ".zprofile", ".zshenv", ".zlogin", ".zlogout", ".profile"],
  ...[".envrc", ".npmrc", ".yarnrc", ".yarnrc.yml", ".pnpmfile.cjs", "bunfig.toml"],
  ...[".bunfig.toml", ".pre-commit-config.yaml", "lefthook.yml", "lefthook.yaml"],
  ...[".lefthook.yml", ".lefthook.yaml", ".devcontainer.json", ".mcp.json", ".claude.json"],
]);

/** The protected folder or file that a call would change, wherever it lies. */
export function protectedTarget({ input }: JudgedCall): string | undefined {
  const path = input.file_path ?? input.notebook_path;
  return typeof path === "string" ? protectedName(path) : undefined;
}

/**
 * Whether a file holds rules and hooks of a folder, or belongs to its repository's configuration:
 * whoever writes it can let any command run.
 */
export const letsCommandsRun = (path: string): boolean =>
  /(?:^|[/\\])\.(?:velmora|claude)[/\\]settings(?:\.local)?\.json[. ]*$/i.test(path) ||
  /(?:^|[/\\])\.git[. ]*(?::[^/\\]*)?(?:[/\\]|$)/i.test(path);

/**
 * Some disks don't tell letter cases apart: `.GIT/hooks` may be `.git/hooks`. Windows also drops
 * dots and blanks at the end of a name, and what follows a colon.
 */
export function protectedName(path: string): string | undefined {
  const names = path
    .toLowerCase()
    .split(/[/\\]/)
    .map((name) => name.replace(/[. ]*(?::.*)?$/s, ""));
  const file = names.pop() ?? "";
  const folder = names.find((name) => PROTECTED_DIRS.has(name));
  if (folder) return `${folder}/`;
  return PROTECTED_FILES.has(file) ? file : undefined;
}
