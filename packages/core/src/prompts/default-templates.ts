import { globSync, readFileSync } from "node:fs";
import { join } from "node:path";

/** The system's own prompt texts by name. Each is a Markdown file, so that it reads as what it is. */
export const defaultTemplates: ReadonlyMap<string, string> = new Map(readTemplates());

function readTemplates(): [name: string, text: string][] {
  const folder = join(import.meta.dirname, "templates");
  return globSync("**/*.md", { cwd: folder }).map((path) => {
    const name = path.slice(0, -".md".length).replaceAll("\\", "/");
    // Git may write other line ends on Windows, and would change what every provider has cached.
    const text = readFileSync(join(folder, path), "utf8").replaceAll("\r\n", "\n");
    // The line end that closes every file is no part of the prompt.
    return [name, text.replace(/\n$/, "")];
  });
}
