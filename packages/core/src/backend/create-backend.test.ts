/*
 * Starts real backends on temporary folders and checks what a first window is told and which file
 * modes the data gets. startBackend fills in a minimal desktop platform, lets a test override
 * parts of it and disposes of the backend when the test ends.
 */
import { mkdirSync, statSync, writeFileSync } from "node:fs";
import { join } from "node:path";
import { contract } from "@velmora/protocol/rpc/contract";
import { checkedClient } from "@velmora/testkit/checked-client";
import { transportPair } from "@velmora/testkit/transport-pair";
import { expect, onTestFinished, test } from "vitest";
import { trialFolder } from "../trial-folder.ts";
import type { BackendPlatform } from "./backend-platform.ts";
import { createBackend } from "./create-backend.ts";

async function startBackend(platform: Partial<BackendPlatform> = {}) {
  const folder = trialFolder();
  // The cipher hands text back unchanged and env is empty, so neither a keychain nor the variables
  // of the machine affect the result.
  const backend = await createBackend({
    surface: "desktop",
    configDir: folder,
    dataDir: join(folder, "data"),
    cipher: { encrypt: async (text) => text, decrypt: async (text) => text },
    env: {},
    logger: { info: () => {}, error: (message, error) => console.error(message, error) },
    ...platform,
  });
  onTestFinished(() => backend.dispose());
  return backend;
}

test("a window of a new desktop backend learns that nobody has set it up", async () => {
  const backend = await startBackend();
  const { client, server } = transportPair();
  backend.connect(server, { client: { clientKind: "desktop" } });
  const window = checkedClient(contract, client);
  expect(await window.call("app.info", {})).toMatchObject({ surface: "desktop" });
  expect(await window.call("auth.status", {})).toMatchObject({ setupRequired: true, local: true });
  // The two calls before this work without a sign-in, while data of a person is refused.
  await expect(window.call("sessions.list", {})).rejects.toThrow("Sign in to continue.");
});

test("other accounts of the computer read neither data nor settings", async () => {
  const folder = trialFolder();
  const [configDir, dataDir] = [join(folder, "settings"), join(folder, "data")];
  // The folder starts out readable by others, so the 700 expected below can only come from the
  // backend tightening a folder that already exists.
  mkdirSync(dataDir, { mode: 0o755 });
  writeFileSync(join(dataDir, "notes.txt"), "", { mode: 0o644 });
  await startBackend({ configDir, dataDir });
  const modes = [configDir, dataDir, join(dataDir, "notes.txt")].map((path) => statSync(path).mode);
  // The mask drops the file type bits, so 0o100644 becomes "644". The file keeps its own mode,
  // since the closed folder above it already keeps other accounts out.
  expect(modes.map((mode) => (mode & 0o777).toString(8))).toEqual(["700", "700", "644"]);
});
