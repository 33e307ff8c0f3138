/** For tests: the service with a scripted program, whose model answers by the rules of a scripted server. */
import { mkdtempSync, rmSync } from "node:fs";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { installScriptedCli } from "@velmora/testkit/coding-cli/scripted-cli";
import {
  type ModelServerOptions,
  startModelServer,
} from "@velmora/testkit/model-server/model-server";
import { trialDeps } from "../providers/trial-provider.ts";
import { ClaudeCode, type ClaudeCodeDeps } from "./claude-code.ts";

export async function trialClaudeCode(
  { rules = [], models }: ModelServerOptions,
  deps: Partial<ClaudeCodeDeps> = {},
  { signedIn = true } = {},
) {
  const dir = mkdtempSync(join(tmpdir(), "claude-code-"));
  const server = await startModelServer({ rules, ...(models && { models }) });
  const cli = await installScriptedCli(server, join(dir, "cli"), { signedIn });
  const service = new ClaudeCode({
    dir: join(dir, "data"),
    fetch: server.fetch,
    desktop: true,
    readBlob: trialDeps.readBlob,
    ...deps,
    env: { PATH: process.env.PATH, VELMORA_CLAUDE_CODE_BIN: cli.path, ...deps.env },
  });
  return {
    dir,
    server,
    cli,
    service,
    /** What the program was told, in the order of its runs. */
    said: () => cli.inputs().map(({ message }) => (message as { content: unknown }).content),
    async [Symbol.asyncDispose]() {
      service.close();
      await server.close();
      rmSync(dir, { recursive: true, force: true, maxRetries: 5 });
    },
  };
}
