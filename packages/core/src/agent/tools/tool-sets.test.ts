/*
 * Checks which tools a session is offered, by kind, folder, app, sharing and acting person. The
 * backend here has every service switched on, so a tool that is absent from a result was held back
 * by the rules and not by a missing service. Each case describes a situation, which is turned into
 * a session row and passed to the real tool list. Most comparisons are of sorted names; one test
 * looks at the tools' input fields instead.
 */
import type { ClientKind } from "@velmora/protocol/accounts";
import { expect, test, vi } from "vitest";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import { madeCatalog } from "../chat/made-catalog.ts";
import { madeParticipant } from "../people/scripted-people.ts";
import { soloActor } from "../people/turn-actor.ts";
import type { CoopParticipant } from "../ports.ts";
import { scriptedServices } from "../scripted-services.ts";
import { scriptedToolServices } from "../scripted-tool-services.ts";
import type { MediaTool, ToolServices } from "../tool-services.ts";
import { trialChat } from "../trial-chat.ts";
import { echoTool } from "../turn/scripted-turn.ts";

/**
 * Used for images, videos and audio alike, as only its availability matters to the list.
 */
const media: MediaTool = { ...scriptedToolServices.images, available: async () => true };
const noCall = async () => ({ connected: true });

/** A backend that has everything. */
const services: ToolServices = {
  ...scriptedToolServices,
  chatSandboxAvailable: () => true,
  computer: { available: async () => true, call: noCall, where: async () => null },
  browser: { call: noCall },
  images: media,
  videos: media,
  audio: media,
  // Only names matter to these tests, so every memory tool is the echo tool under another name.
  memoryTools: async () =>
    ["MemorySearch", "MemoryView", "MemoryUpdate", "ChatSearch", "ChatRead"].map((name) => ({
      ...echoTool,
      name,
    })),
  // The name shows which arguments arrived: an owner "ada" gives `mcp__ada`, no owner gives
  // `mcp__null`, and no owner with a peer gives `mcp__null__peer`. Returning the tool twice makes
  // each case also check that equal names are reduced to one.
  mcpTools: async (_session, { owner, peer } = {}) => {
    const tool = { ...echoTool, name: `mcp__${owner}${peer ? "__peer" : ""}` };
    // Everybody's connectors and a person's own can have a tool of the same name.
    return [tool, tool];
  },
  lentTools: async ({ name }) => [{ ...echoTool, name: `coop_${name}` }],
  decisions: {
    ...scriptedToolServices.decisions,
    service: { ...scriptedToolServices.decisions.service, ready: () => true },
  },
  usage: { offered: () => true, report: async () => null },
};

/**
 * Whatever a case leaves out falls back to a lasting, unshared chat on the desktop, without a
 * folder and without a parent.
 */
interface Situation {
  readonly mode?: SessionRow["mode"];
  readonly temporary?: boolean;
  /**
   * An empty object already means a folder: a local one on this device. A case names only what
   * differs, such as the kind "codespace".
   */
  readonly folder?: Partial<Workspace>;
  readonly child?: boolean;
  readonly shared?: boolean;
  readonly app?: ClientKind;
  readonly overrides?: SessionRow["overrides"];
  /** For whom a shared session's turn runs. */
  readonly acting?: CoopParticipant;
}

/** The tools of a session in this situation. */
async function toolsIn(situation: Situation) {
  const {
    mode = "chat",
    temporary,
    folder,
    child,
    shared = false,
    app = "desktop",
    acting,
  } = situation;
  // The defaults make a folder that the session can move out of, which is why ChangeDirectory is
  // expected for `folder: {}` but not for a codespace.
  const workspace = folder
    ? ({ root: "/shop", kind: "local", deviceId: null, ...folder } as Workspace)
    : null;
  const { parts, repo, sessionId, chat } = await trialChat(() => [], {
    toolServices: { ...services, workspace: async () => workspace },
    coop: { ...scriptedServices.coop, isShared: () => shared },
    // The agent "reader" both allows and disallows Bash, so its case shows that the ban wins and
    // only Read is left.
    extensions: async () =>
      madeCatalog({
        skills: [{ name: "pdf" }],
        agents: [{ name: "reader", tools: ["Read", "Bash"], disallowedTools: ["Bash"] }],
      }),
  });
  // The app is known from the last contact and not from the row, so it has to be reported before
  // the tools are listed.
  chat.heardFrom(sessionId, app);
  if (acting) {
    const actor = { ...soloActor(null), shared, participant: acting };
    // Puts the participant in place without running a turn. Both the sharing state and the choice
    // of connectors are read from this one actor.
    vi.spyOn(parts.coopTurns, "actingIn").mockReturnValue(actor);
  }
  const row = await repo.getRow(sessionId);
  if (!row) throw new Error("There is no session.");
  // The situation is laid over a copy of the stored row and not saved, so code that reads the
  // session from the repo again would see the plain chat. The user is "ada" only when somebody
  // acts, to tell the host's connectors from those without an owner.
  return parts.tools.list({
    ...row,
    userId: acting ? "ada" : null,
    mode,
    overrides: situation.overrides ?? {},
    temporary: temporary ? "private" : null,
    parentSessionId: child ? "parent" : null,
    workspaceId: folder ? "shop" : null,
  });
}

/**
 * Names are sorted but not made unique, so a tool that is offered twice fails the comparison.
 */
const names = async (situation: Situation) =>
  (await toolsIn(situation)).map(({ name }) => name).toSorted();

/** What of the folder's, Cowork's and the person's things each kind of session has. */
const CODE = ["Bash", "BashOutput", "Edit", "Glob", "Grep", "KillShell", "Read", "Write"];
/**
 * Expected only in "main" sessions that are not shared. That includes a temporary task, but not a
 * temporary chat or a sub-agent.
 */
const COMPUTER = [
  ...["Browser", "ComputerAccess", "ComputerAction", "ComputerApps"],
  ...["FullControl", "OpenApp", "Screenshot"],
];
const MEMORY = ["ChatRead", "ChatSearch", "MemorySearch", "MemoryUpdate", "MemoryView"];
/**
 * Missing in the terminal, in a Code session without a folder and in a temporary task.
 */
const ARTIFACTS = ["ArtifactState", "artifact"];
const VISUAL = ["inline_visual"];
const MAKES = ["GenerateAudio", "GenerateImage", "GenerateVideo"];
/**
 * These write into a folder, so they appear only in cases that have a local one; the codespace
 * case adds them too.
 */
const SAVES = ["SaveAudio", "SaveImage", "SaveVideo"];
const AGENT = ["Agent", "AskUser", "TaskStop", "TodoWrite"];
/**
 * A sub-agent gets SendMessage without ListSessions, so its case names that one by itself.
 */
const OTHERS = ["ListSessions", "SendMessage"];
/**
 * `mcp__null` belongs here because these cases have no user, which leaves the connectors without
 * an owner. The shared chat takes Decide out of this list, and the defined sub-agent has none of
 * it.
 */
const ALWAYS = ["Decide", "Skill", "Time", "WebFetch", "WebSearch", "mcp__null"];
const ALONE = ["AddConnector", "Usage"];

// Each row lists groups of names that together must be the complete set: a tool too many fails
// just as one too few does. A new built-in tool therefore has to be added to every case that
// offers it.
test.each<[string, Situation, readonly string[][]]>([
  ["a chat", {}, [CODE, AGENT, OTHERS, COMPUTER, MEMORY, ARTIFACTS, VISUAL, MAKES, ALONE, ALWAYS]],
  [
    "a Code session in a folder",
    { mode: "code", folder: {} },
    [
      ...[CODE, AGENT, OTHERS, COMPUTER, MEMORY, ARTIFACTS, ALONE, ALWAYS],
      ...[MAKES, SAVES, ["ChangeDirectory", "ExitPlanMode", "Preview"]],
    ],
  ],
  [
    "one in a codespace",
    { mode: "code", folder: { kind: "codespace" }, app: "web" },
    [
      ...[CODE, AGENT, OTHERS, COMPUTER, MEMORY, ARTIFACTS, ALONE, ALWAYS],
      ...[MAKES, SAVES, ["ExitPlanMode"]],
    ],
  ],
  [
    "one without a folder",
    { mode: "code" },
    [AGENT, OTHERS, COMPUTER, MEMORY, MAKES, ALONE, ALWAYS, ["ExitPlanMode"]],
  ],
  [
    "a temporary chat",
    { temporary: true },
    [["Bash", "Read"], MEMORY, ARTIFACTS, VISUAL, MAKES, ALONE, ALWAYS],
  ],
  [
    "a temporary task",
    { mode: "work", temporary: true },
    [AGENT, OTHERS, COMPUTER, MEMORY, VISUAL, MAKES, ALONE, ALWAYS],
  ],
  ["a sub-agent", { child: true }, [CODE, ["SendMessage", "TodoWrite"], ALWAYS]],
  ["a defined sub-agent", { child: true, overrides: { agent: "reader" } }, [["Read"]]],
  [
    "a shared chat",
    { shared: true, folder: {} },
    [CODE, AGENT, ARTIFACTS, VISUAL, MAKES, SAVES, ALWAYS.filter((name) => name !== "Decide")],
  ],
  [
    "a chat in the terminal",
    { app: "cli" },
    [CODE, AGENT, OTHERS, COMPUTER, MEMORY, MAKES, ALONE, ALWAYS],
  ],
])("%s has its tools", async (_, situation, expected) => {
  expect(await names(situation)).toEqual(expected.flat().toSorted());
});

// The same tool name can stand for different inputs. Bash loses its background option in a
// temporary chat, Edit asks for a reason only when changes are to be explained, and an artifact in
// a Code folder takes a path and nothing else.
test("what a session's tools take fits the session", async () => {
  const inputOf = async (situation: Situation, name: string) => {
    const tool = (await toolsIn(situation)).find((each) => each.name === name);
    // `Object(undefined)` is an empty object, so a tool that isn't offered gives an empty list
    // here and no error.
    return Object.keys(Object(tool?.inputSchema.properties));
  };
  expect(await inputOf({ temporary: true }, "Bash")).not.toContain("run_in_background");
  expect(await inputOf({}, "Bash")).toContain("run_in_background");
  const explained = { folder: {}, overrides: { explainChanges: true } };
  expect(await inputOf(explained, "Edit")).toContain("reason");
  expect(await inputOf({ folder: {} }, "Edit")).not.toContain("reason");
  expect(await inputOf({ mode: "code", folder: {} }, "artifact")).toEqual(["file_path"]);
});

// Shows whose connectors a shared turn uses. The host brings those of the session's user, "ada"; a
// guest brings their own only along with their own models; a guest from elsewhere adds the tools
// that are lent to them.
test.each<[string, Partial<CoopParticipant> & { readonly id: string }, string[]]>([
  ["the host", { id: "account:ada", role: "host" }, ["mcp__ada"]],
  ["a guest", { id: "account:bob" }, ["mcp__null"]],
  ["a guest with models of their own", { id: "account:bob", models: "own" }, ["mcp__bob"]],
  ["a guest from elsewhere", { id: "peer:eve" }, ["coop_eve", "mcp__null__peer"]],
])("in a turn of %s, their connectors are offered", async (_, participant, expected) => {
  const acting = madeParticipant(participant);
  const tools = await toolsIn({ shared: true, acting });
  // The built-in tools are dropped by prefix, which leaves connectors and lent tools.
  const connectors = tools.map(({ name }) => name).filter((name) => /^(mcp|coop)_/.test(name));
  expect(connectors.toSorted()).toEqual(expected);
});
