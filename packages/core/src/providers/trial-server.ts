import {
  type ModelServer,
  type ModelServerOptions,
  startModelServer,
} from "@velmora/testkit/model-server/model-server";
import type { Step } from "@velmora/testkit/model-server/script";
import { onTestFinished } from "vitest";

/** For tests: scripted model services until the test ends. Steps alone answer every request. */
export async function trialServer(script: ModelServerOptions | Step[] = {}): Promise<ModelServer> {
  const options = Array.isArray(script) ? { rules: [{ reply: script }] } : script;
  const server = await startModelServer(options);
  onTestFinished(() => server.close());
  return server;
}
