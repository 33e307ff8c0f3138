import { readFile } from "node:fs/promises";
import { homedir } from "node:os";
import { join } from "node:path";

/** The hosts that the person's SSH configuration names, without its patterns. */
export async function sshConfigHosts(home = homedir()): Promise<string[]> {
  const config = await readFile(join(home, ".ssh", "config"), "utf8").catch(() => "");
  const names = config.split("\n").flatMap((line) => {
    const [, hosts = ""] = /^\s*Host\s+(.*)/i.exec(line) ?? [];
    return hosts.split(/\s+/);
  });
  return [...new Set(names.filter((name) => name && !/[*?!]/.test(name)))];
}
