import { existsSync } from "node:fs";
import { join } from "node:path";

const SANDBOX_EXEC = "/usr/bin/sandbox-exec";

/** What commands of chats may neither read nor write in the person's home folder. */
const PRIVATE = [
  ".ssh",
  ".aws",
  ".azure",
  ".gnupg",
  ".kube",
  ".docker",
  ".netrc",
  ".npmrc",
  ".pypirc",
  ".git-credentials",
  ".config/gh",
  ".config/gcloud",
  ".velmora",
  "Library/Keychains",
  "Library/Cookies",
  "Library/Application Support/Velmora",
  "Library/Application Support/Google/Chrome",
  "Library/Application Support/Firefox",
  "Library/Application Support/Arc",
  "Library/Safari",
  "Library/Mail",
  "Library/Messages",
];

/** The program that keeps a runner of this machine to a chat's folder; null where there is none. */
export function sandboxWrap(
  root: string,
  home: string,
  platform = process.platform,
): { readonly command: string; readonly args: readonly string[] } | null {
  if (platform !== "darwin" || !existsSync(SANDBOX_EXEC)) return null;
  return { command: SANDBOX_EXEC, args: ["-p", macosProfile(root, home)] };
}

/** Later rules win over earlier ones. */
export function macosProfile(root: string, home: string): string {
  const folder = `(subpath ${quoted(root)})`;
  const temporary = ["/private/tmp", "/private/var/folders", "/dev"].map(subpath).join(" ");
  const hidden = PRIVATE.map((name) => subpath(join(home, name))).join(" ");
  return [
    "(version 1)",
    "(allow default)",
    "(deny file-write* (require-not (require-any",
    `  ${folder} ${temporary})))`,
    `(deny file-read* file-write* ${hidden})`,
    // Finding out the folder's real path looks at those above it.
    `(allow file-read-metadata ${subpath(join(home, ".velmora"))})`,
    // The runner itself reads and writes there from its start.
    `(allow file-read* file-write* ${subpath(join(home, ".velmora/skills-cache"))})`,
    `(allow file-read* file-write* ${folder})`,
  ].join("\n");
}

const subpath = (path: string) => `(subpath ${quoted(path)})`;

const quoted = (path: string) => `"${path.replace(/[\\"]/g, "\\$&")}"`;
