import { mkdtemp, rm } from "node:fs/promises";
import { tmpdir } from "node:os";
import { join } from "node:path";
import { BackendHost } from "@velmora/testkit/backend-host";
import { expect, onTestFinished, test } from "vitest";

const program = new URL("../src/backend/main.ts", import.meta.url);

async function startHost(env: Record<string, string> = {}) {
  const folder = await mkdtemp(join(tmpdir(), "velmora-"));
  const host = await BackendHost.start({ program, folder, env });
  onTestFinished(async () => {
    await host.kill();
    await rm(folder, { recursive: true });
  });
  return host;
}

test("a window talks to the backend process, which ends when its shell says so", async () => {
  const host = await startHost();
  const window = host.connect();
  expect(await window.call("auth.status", {})).toMatchObject({ setupRequired: true, local: true });
  expect(await host.blob("0".repeat(64))).toMatchObject({ found: false });
  expect(await host.shutDown()).toBe(0);
});
