/*
 * Builds what tests of connectors need: configurations for the scripted tool server, either as a
 * program or at an address, and a real `McpManager` around them. The manager's surroundings are
 * replaced by maps and arrays in memory, which are handed back so that a test can fill them
 * beforehand and look into them afterwards. What a test passes as `given` is spread last and
 * replaces these defaults. Servers and managers are closed by hooks of the running test, so
 * `trialToolServer` and `trialConnectors` must be called inside one.
 */
import { createHash } from "node:crypto";
import { fileURLToPath } from "node:url";
import type { ElicitationAnswer, ElicitationRequest } from "@velmora/protocol/interactions";
import { McpServerConfig } from "@velmora/protocol/mcp";
import { ToolServer, type ToolServerOptions } from "@velmora/testkit/tool-server/tool-server";
import { onTestFinished } from "vitest";
import type { z } from "zod";
import { HeldClock } from "../scripted-clock.ts";
import type { McpManagerDeps } from "./connector-deps.ts";
import { McpManager } from "./mcp-manager.ts";

type Given = Partial<z.input<typeof McpServerConfig>>;

/**
 * A path rather than a URL, as it is passed as an argument to the Node process that runs the
 * program.
 */
const PROGRAM = fileURLToPath(import.meta.resolve("@velmora/testkit/tool-server/main"));

/** For tests: a connector whose program is the scripted tool server. */
export const programConnector = (given: Given = {}, ...kind: ("old" | "ends")[]) =>
  McpServerConfig.parse({ command: process.execPath, args: [PROGRAM, ...kind], ...given });

export const webConnector = (url: string, given: Given = {}) =>
  McpServerConfig.parse({ type: "http", url, ...given });

/** For tests: the scripted tool server at an address, until the test ends. */
export async function trialToolServer(options?: ToolServerOptions): Promise<ToolServer> {
  const server = await ToolServer.start(options);
  onTestFinished(() => server.close());
  return server;
}

/** For tests: connectors over the scripted tool servers, and what they asked, logged and stored. */
export function trialConnectors(
  servers: Record<string, McpServerConfig>,
  given: Partial<McpManagerDeps> = {},
) {
  const clock = new HeldClock();
  const secrets = new Map<string, string>();
  const asked: { readonly sessionId: string; readonly request: ElicitationRequest }[] = [];
  const logged: string[] = [];
  /** What the person answers. */
  const person = { answer: async (): Promise<ElicitationAnswer> => ({ action: "cancel" }) };
  const manager = new McpManager({
    // Hands out the same object that is returned below, so a server added to it later is there the
    // next time the manager asks.
    servers: () => servers,
    surface: "desktop",
    secret: async (id) => secrets.get(id),
    secrets: {
      get: async (id) => secrets.get(id),
      set: async ({ id = "", value }) => secrets.set(id, value),
      delete: (id) => secrets.delete(id),
    },
    env: {},
    blobs: {
      put: async (bytes, mime) => {
        // The hash is a real one, but the bytes aren't kept, so they can't be read back from here.
        const sha256 = createHash("sha256").update(bytes).digest("hex");
        return { sha256, size: bytes.length, mime };
      },
    },
    logger: { info: (line) => logged.push(line), error: (line) => logged.push(`! ${line}`) },
    elicit: (sessionId, request) => {
      asked.push({ sessionId, request });
      return person.answer();
    },
    fetch,
    clock,
    ...given,
  });
  onTestFinished(() => manager.close());
  return { manager, servers, clock, secrets, asked, logged, person };
}
