/*
 * Checks the `network.*` calls against a trial backend whose network server opens no socket and
 * only keeps a list of open ports. The first test is one long story in which each step needs the
 * state left by the one before: password, port changes, a phone that signs in, switching off, then
 * a port that fails. The other tests begin from a saved choice, which is read when sharing starts,
 * and from a web surface, where sharing is refused.
 */
import { readFile, stat, writeFile } from "node:fs/promises";
import { join } from "node:path";
import { expect, test, vi } from "vitest";
import { ShareError } from "../../network/share-error.ts";
import { trialFolder } from "../../trial-folder.ts";
import type { NetworkServer } from "../areas/sharing.ts";
import { trialBackend } from "./trial-backend.ts";

const PASSWORD_FIRST = "Choose a password for the other devices first.";

/** A desktop whose server on the network only says where it would listen. */
async function sharedDesktop(platform = {}) {
  const backend = await trialBackend({ share: { uiDir: null }, ...platform });
  // Holds the ports that are open now, not a history: `start` adds one and `close` takes it out
  // again.
  const ports: number[] = [];
  const networkServer: NetworkServer = {
    start: vi.fn(async (_listener, { port }) => {
      // Thrown before the port is recorded, so a failed start never looks like an open listener.
      if (port === 8080) throw new ShareError("Port 8080 is in use.");
      ports.push(port);
      return { close: async () => void ports.splice(ports.indexOf(port), 1) };
    }),
    addresses: (port) => [`http://10.0.0.2:${port}`],
  };
  // Written into the existing services object, so whatever holds that object finds this server
  // once sharing starts.
  Object.assign(backend.services, { networkServer, backend: {} });
  // `starts` is the mock's own array of calls and keeps growing after it is handed out.
  return { ...backend, ports, starts: vi.mocked(networkServer.start).mock.calls };
}

test("sharing begins with a password, moves with its port, and ends with its sign-ins", async () => {
  const { person, window, services, ports, starts } = await sharedDesktop();
  const ada = await person("ada");
  const set = (change: { enabled: boolean; port?: number; password?: string }) =>
    ada.call("network.set", change);
  await expect(set({ enabled: true })).rejects.toThrow(PASSWORD_FIRST);
  const password = "correct horse";
  const on = { enabled: true, port: 7340, listening: true, error: null, passwordSet: true };
  expect(await set({ enabled: true, password })).toMatchObject({ ...on, username: "ada" });
  await set({ enabled: true, port: 7340 });
  // The server already listens on 7340, so repeating the same choice must not start it a second
  // time.
  expect(starts).toHaveLength(1);
  // Two changes sent at once must not leave two listeners behind: 7340 is closed, and just the
  // later port, 7342, stays open.
  await Promise.all([set({ enabled: true, port: 7341 }), set({ enabled: true, port: 7342 })]);
  expect(ports).toEqual([7342]);

  const client = { clientKind: "mobile", ip: "10.0.0.7", network: true } as const;
  // Without a token this window is signed in to nothing until `auth.login` succeeds.
  const phone = window(undefined, { client });
  await phone.call("auth.login", { username: "ada", password, clientKind: "mobile" });
  expect(await phone.call("app.info", {})).toMatchObject({ sharedComputer: true });
  expect((await phone.call("app.info", {})).networkShare).toBeUndefined();
  expect((await ada.call("account.pairStart", {})).addresses).toEqual(["http://10.0.0.2:7342"]);
  expect((await ada.call("network.status", {})).signedIn).toBe(1);

  const off = await set({ enabled: false });
  // Switching off ends the phone's sign-in, so the count falls from 1 to 0, but the password is
  // kept for the next time. The desktop's own window stays signed in.
  expect(off).toMatchObject({ enabled: false, listening: false, signedIn: 0, passwordSet: true });
  await expect(phone.call("account.get", {})).rejects.toThrow("Sign in to continue.");
  expect((await ada.call("account.get", {})).name).toBe("ada");
  await expect(ada.call("account.pairStart", {})).rejects.toThrow(
    "Turn on “Share on your network”",
  );

  const taken = { enabled: true, listening: false, error: "Port 8080 is in use." };
  // A port that can't be opened doesn't reject the call: the choice stays enabled, and the status
  // carries the error.
  expect(await set({ enabled: true, port: 8080 })).toMatchObject(taken);
  const file = join(services.platform.configDir, "network.json");
  // The exact comparison also shows that the password itself isn't in this file, just the fact
  // that there is one.
  expect(JSON.parse(await readFile(file, "utf8"))).toEqual({
    enabled: true,
    port: 8080,
    passwordSet: true,
  });
  // The mask drops the file type bits of the mode, which leaves the permissions: reading and
  // writing for the owner alone.
  expect((await stat(file)).mode & 0o777).toBe(0o600);
});

// Each row pairs a saved file with the status after the start. Port 80 becomes 7340, and without a
// password the start reports an error. Values of the wrong type fall back to off and 7340. The
// last row is taken as it is and listens.
test.each([
  [
    { enabled: true, port: 80 },
    { enabled: true, port: 7340, error: PASSWORD_FIRST },
  ],
  [
    { enabled: "yes", port: "7350" },
    { enabled: false, port: 7340, error: null },
  ],
  [
    { enabled: true, port: 7350, passwordSet: true },
    { port: 7350, listening: true },
  ],
])("the start follows the saved choice %j", async (saved, expected) => {
  const configDir = trialFolder();
  // The file has to be there before `start` reads it.
  await writeFile(join(configDir, "network.json"), JSON.stringify(saved));
  const { person, services } = await sharedDesktop({ configDir });
  await services.networkShare.start();
  expect(await (await person("ada")).call("network.status", {})).toMatchObject(expected);
});

test("a server isn’t shared", async () => {
  const { person } = await sharedDesktop({ surface: "web" });
  const refusal = { data: { code: "unsupported" } };
  await expect((await person("root")).call("network.status", {})).rejects.toMatchObject(refusal);
});
