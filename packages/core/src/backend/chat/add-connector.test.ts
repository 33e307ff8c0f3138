/*
 * Checks where a new connector ends up: in the app's settings on a desktop, among the person's own
 * on a server. The connector services are replaced in part, so nothing is contacted and each test
 * chooses the answer. The server tests drive a faked `setTimeout` in steps to measure how long
 * adding waits before the first try.
 */
import { type McpServerStatus, PersonalConnector } from "@velmora/protocol/mcp";
import { afterEach, beforeEach, expect, test, vi } from "vitest";
import { addConnector } from "./add-connector.ts";
import { trialSessions } from "./trial-sessions.ts";

const connector = { id: "0123456789abcdef", name: "mail", type: "http" } as const;
const PUBLIC = "https://93.184.216.34/mcp";
/**
 * An address in a private range, so the wait for a lending computer comes into play.
 */
const AT_HOME = "http://192.168.1.5/mcp";

const tool = (name: string, enabled: boolean) => ({ name, readOnly: true, enabled });
/**
 * One tool is enabled and one isn't, so the result must hold only the first, with its dot turned
 * into an underscore.
 */
const status: McpServerStatus = {
  name: "mail",
  type: "http",
  state: "ready",
  tools: [tool("read.all", true), tool("send", false)],
};

beforeEach(() => {
  // Only `setTimeout` is faked. The other clocks and timers stay real for the setup.
  vi.useFakeTimers({ toFake: ["setTimeout"] });
});
afterEach(() => {
  vi.useRealTimers();
});

test("on a desktop it is one of the app’s connectors", async () => {
  const { services, session } = await trialSessions();
  const added = { ...connector, url: PUBLIC };
  let answer: McpServerStatus | null = status;
  // Reads `answer` at the call, so assigning null to it later changes what the same stub returns.
  const connectors = Object.assign(services.connectors, { test: async () => answer });
  const add = async () => addConnector({ ...services, connectors }, await session(), added);
  expect(await add()).toEqual({
    where: "Settings › Connectors",
    state: "ready",
    tools: ["mcp__mail__read_all"],
  });
  const { mcpServers } = services.settings.effective;
  expect(mcpServers.mail).toMatchObject({ type: "http", url: PUBLIC });
  await expect(add()).rejects.toThrow(
    "A connector called mail exists already: choose another name.",
  );
  // Frees the name that the first call took. Otherwise the third call would stop at the duplicate
  // check and never reach the missing status.
  await services.settings.reset("global", ["mcpServers", "mail"]);
  answer = null;
  await expect(add()).rejects.toThrow("It was added, but the connectors did not reload.");
});

/** Adds a connector on a server, and tells when it was first tried, in milliseconds. */
async function addOnServer(url: string, lentAfterMs = Number.POSITIVE_INFINITY) {
  const { services, session, userId } = await trialSessions({ surface: "web" });
  const saved: unknown[] = [];
  let elapsed = 0;
  let triedAfter = 0;
  const personalConnectors = Object.assign(services.personalConnectors, {
    save: async (...given: unknown[]) => {
      saved.push(given);
      return PersonalConnector.parse(given[1]);
    },
    // Notes the time of the try and answers with an error state, which has to be reported and not
    // thrown.
    test: async (): Promise<McpServerStatus> => {
      triedAfter = elapsed;
      return { ...status, state: "error", error: "No answer.", tools: [] };
    },
  });
  const deviceLinks = Object.assign(services.deviceLinks, {
    devices: () => ["laptop"],
    // With the default of infinity no computer ever lends the address.
    lendsAddress: () => elapsed >= lentAfterMs,
  });
  const made = { ...services, personalConnectors, deviceLinks };
  let isDone = false;
  // `finally` ends the loop below on failure too, and awaiting `adding` afterwards then throws the
  // error.
  const adding = addConnector(made, await session(), { ...connector, url }).finally(() => {
    isDone = true;
  });
  // Moves the faked time in steps of 50 ms and lets promises settle in between. Without it the
  // wait inside `addConnector` would never end.
  while (!isDone) {
    await vi.advanceTimersByTimeAsync(50);
    elapsed += 50;
  }
  return { added: await adding, saved, userId, triedAfter };
}

test("on a server it is one of the person’s own", async () => {
  const { added, saved, userId, triedAfter } = await addOnServer(PUBLIC);
  const values = { args: [], env: {}, headers: {}, enabled: true, disabledTools: [] };
  // The fields that the caller didn't give are filled with empty values, and the connector is
  // saved as enabled.
  expect(saved).toEqual([[userId, { ...connector, url: PUBLIC, ...values }, true]]);
  expect(added).toEqual({
    where: "their own connectors (Customize › Connectors › Your connectors)",
    state: "error",
    error: "No answer.",
    tools: [],
  });
  // A public address is tried before any faked time has passed.
  expect(triedAfter).toBe(0);
});

test("at a private address it waits for a computer that reaches it, but not for long", async () => {
  // Lent after 500 ms. The range up to 650 leaves room for the steps in which both sides look.
  const lent = await addOnServer(AT_HOME, 500);
  expect(lent.triedAfter).toBeGreaterThanOrEqual(500);
  expect(lent.triedAfter).toBeLessThanOrEqual(650);
  // Never lent, so the wait gives up by itself after about three seconds and the connector is
  // tried all the same.
  const { triedAfter } = await addOnServer(AT_HOME);
  expect(triedAfter).toBeGreaterThanOrEqual(2900);
  expect(triedAfter).toBeLessThanOrEqual(3100);
});

test("on a server nobody’s conversation has nowhere to add it", async () => {
  const { services, session } = await trialSessions({ surface: "web" });
  const nobodys = await session({ userId: null });
  await expect(addConnector(services, nobodys, { ...connector, url: PUBLIC })).rejects.toThrow(
    "This conversation has no account to add it to.",
  );
});
