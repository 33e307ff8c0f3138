/**
 * A stand-in for the Claude Code program. It talks to the scripted model server as the real one talks to its own
 * service, so the rules of that server also say what it does:
 *
 *     const cli = await installScriptedCli(server, "/tmp/some-folder");
 *     env.VELMORA_CLAUDE_CODE_BIN = cli.path;
 *     …
 *     cli.starts();       // arguments, environment and folder of each process; cli.inputs() what they were told
 *
 * A call in a script (`{ call: "Read" }`) runs the tool of that name which the app lends. Three events of the reply
 * are for the program itself: `{ event: { cliLine: {…} } }` prints a line, `{ event: { cliExit: 1, error: "…" } }`
 * ends the process, and an error fault ends the reply with a failed result.
 */
import { chmod, mkdir, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { fileURLToPath } from "node:url";
import type { JsonObject } from "../model-server/json.ts";
import type { ModelServer } from "../model-server/model-server.ts";

export interface ScriptedCli {
  /** The program to run. */
  path: string;
  starts(): CliStart[];
  /** The lines that were written to its processes. */
  inputs(): JsonObject[];
}

export interface CliStart {
  pid: number;
  args: string[];
  env: Record<string, string>;
  cwd: string;
}

export async function installScriptedCli(
  server: ModelServer,
  dir: string,
  { signedIn = true } = {},
): Promise<ScriptedCli> {
  await mkdir(dir, { recursive: true });
  const path = join(dir, "claude");
  const program = fileURLToPath(new URL("main.ts", import.meta.url));
  const fixed = [process.execPath, program, server.url("claude-code"), dir, String(signedIn)];
  const words = fixed.map((word) => `'${word.replaceAll("'", "'\\''")}'`);
  await writeFile(path, `#!/bin/sh\nexec ${words.join(" ")} "$@"\n`);
  await chmod(path, 0o755);
  const told = (what: string) =>
    server.log.filter((request) => request.path === what).map((request) => request.body);
  return {
    path,
    starts: () => told("/cli/started") as unknown as CliStart[],
    inputs: () => told("/cli/input"),
  };
}
