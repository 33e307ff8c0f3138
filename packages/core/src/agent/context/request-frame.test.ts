/*
 * Checks what RequestFrames gives a run: its system prompt, its tools and its token limits. The
 * tests change `offered`, `settings` and `deps` between calls of `frame`, and the one
 * RequestFrames reads them at each call. Snapshots stay in the test's own database and blob store,
 * so the order of calls matters: what one call stores, the next reports as `previous`.
 */
import { defaultUserPrefs } from "@velmora/protocol/prefs";
import { SettingsSchema } from "@velmora/protocol/settings";
import { beforeEach, describe, expect, test } from "vitest";
import { FileRepo } from "../../files/file-repo.ts";
import { ProjectRepo } from "../../projects/project-repo.ts";
import { type NewSession, SessionRepo } from "../../sessions/session-repo.ts";
import { BlobStore } from "../../store/blob-store.ts";
import { openDatabase } from "../../store/open-database.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import { trialFolder } from "../../trial-folder.ts";
import { madeCatalog } from "../chat/made-catalog.ts";
import { madeModel } from "../chat/made-model.ts";
import { requireSession } from "../chat/require-session.ts";
import type { CoopParticipant } from "../ports.ts";
import { scriptedServices } from "../scripted-services.ts";
import { echoTool } from "../turn/scripted-turn.ts";
import { LearnedWindows } from "./learned-windows.ts";
import type { RequestContext } from "./request-context.ts";
import { RequestFrames, type RequestFramesDeps } from "./request-frame.ts";

/**
 * Lets a test replace single dependencies after RequestFrames was made. It holds this same object,
 * so a new value takes effect with the next call.
 */
type Mutable<Record> = { -readonly [Key in keyof Record]: Record[Key] };

/**
 * As a clock value in UTC this is 1970-01-02, and nine of them are 1970-01-10.
 */
const DAY = 86_400_000;
const signal = new AbortController().signal;
const tool = (name: string, description = `Does ${name}.`): AgentTool => ({
  ...echoTool,
  name,
  description,
});

let folder: string;
let repo: SessionRepo;
let projects: ProjectRepo;
let files: FileRepo;
let offered: AgentTool[];
let settings: SettingsSchema;
let warnings: string[];
let deps: Mutable<RequestFramesDeps>;
let frames: RequestFrames;
// `offered` and `settings` have to be new for each test, since some tests push into the one and
// assign into the other.
beforeEach(() => {
  folder = trialFolder();
  const database = openDatabase(":memory:");
  const blobs = new BlobStore(database, folder);
  repo = new SessionRepo(database);
  projects = new ProjectRepo(database);
  files = new FileRepo(database, blobs);
  offered = [tool("mcp__cal__list"), tool("Read")];
  settings = SettingsSchema.parse({});
  warnings = [];
  deps = {
    ...scriptedServices,
    repo,
    blobs,
    projects,
    files,
    windows: new LearnedWindows(),
    settings: () => settings,
    promptOverrides: () => new Map(),
    warn: (message) => warnings.push(message),
    toolsFor: async () => offered,
    effortOptions: () => ({}),
    inSandbox: async () => true,
    isRunning: () => true,
    actorOf: () => undefined,
    now: () => DAY,
    timeZone: "UTC",
  };
  frames = new RequestFrames(deps);
});

async function start(session: Partial<NewSession> = {}): Promise<string> {
  const { id } = await repo.create({ mode: "code", ...session });
  return id;
}

/**
 * Each call stands for the start of another run. By default it may replace a stored prompt that no
 * longer fits; with `rebuild` false the stored one is kept whatever changed.
 */
async function frame(
  sessionId: string,
  facts: Parameters<typeof madeModel>[1] = {},
  rebuild = true,
): Promise<RequestContext> {
  const session = await requireSession(repo, sessionId);
  return frames.requestContext(
    session,
    madeModel(() => [], facts),
    signal,
    rebuild,
  );
}

const promptOf = ({ system }: RequestContext) => system.map(({ text }) => text).join("\n");

describe("the system prompt", () => {
  test("stays as it was until something important changes, and while nobody may replace it", async () => {
    const id = await start();
    // Even without `rebuild` a prompt is made and stored here, because there is none yet.
    const first = await frame(id, {}, false);
    expect(first.previous).toBeNull();
    expect(promptOf(first)).toContain("Friday, 1970-01-02");

    deps.now = () => 9 * DAY;
    // Neither the date nor the skills are among the compared facts, so the second frame still
    // sends the prompt of the first day.
    deps.extensions = async () => madeCatalog({ skills: [{ name: "x" }] });
    const second = await frame(id);
    expect(second.system).toEqual(first.system);
    expect(second.previous).toEqual(first.snapshot);

    // Another tool changes the hash of the toolset. That alone isn't enough without `rebuild`;
    // once it is allowed, the new snapshot also picks up the date and the skill that had changed
    // before.
    offered = [...offered, tool("Write")];
    expect((await frame(id, {}, false)).system).toEqual(first.system);
    expect((await frame(id)).snapshot).toMatchObject({ date: "1970-01-10", skills: ["x"] });
  });

  const none = () => {};
  // A row changes either the facts of the model, which go into the second frame, or something in
  // the surroundings, through its function.
  test.each<[string, Parameters<typeof madeModel>[1], () => void]>([
    ["the model", { ref: "test/other" }, none],
    ["its tier", { tier: "compact" }, none],
    ["its prompt's size", { promptSize: "max" }, none],
    ["the tools", {}, () => offered.push(tool("Write"))],
    ["the safeguards", {}, () => Object.assign(settings.safeguards, { enabled: true })],
    ["the memory", {}, () => Object.assign(deps, { memory: { digest: async () => "Tea." } })],
    [
      "what the administrator tells the model",
      {},
      () => Object.assign(settings.models.overrides, { "test/model": { systemPrompt: " Hi. " } }),
    ],
  ])("is made anew when %s changed, and only once", async (_what, facts, change) => {
    const id = await start();
    const first = await frame(id);
    change();
    const second = await frame(id, facts);
    expect(second.snapshot).not.toEqual(first.snapshot);
    // The clock moves on, so a prompt made once more would show by its date.
    deps.now = () => 9 * DAY;
    expect((await frame(id, facts)).snapshot).toEqual(second.snapshot);
  });

  test("of a guest's turns is one of its own", async () => {
    const id = await start();
    // No actor is known yet, so this snapshot is stored with the session itself.
    const ofHost = await frame(id);
    const guest = { id: "guest", role: "editor" } as CoopParticipant;
    deps.actorOf = () => ({ shared: true, participant: guest });
    // The guest's lane is still empty, so the host's snapshot doesn't count as the previous one.
    expect((await frame(id, { ref: "test/guests" })).previous).toBeNull();
    // The guest's second turn finds what their first one stored, and replaces it since the model
    // is another.
    expect((await frame(id)).previous?.modelRef).toBe("test/guests");
    // Without a running turn there is no lane, and the session's own snapshot shows up again,
    // untouched by the guest's two turns.
    deps.isRunning = () => false;
    expect((await frame(id)).previous).toEqual(ofHost.snapshot);
  });

  test("is made anew when its file is lost", async () => {
    const id = await start();
    // The blob store has nothing under this hash, so reading fails. That gives one warning and
    // counts as no stored prompt, which is why a new one is made even without `rebuild`.
    await repo.patchQuietly(id, { systemSnapshot: "0".repeat(64) });
    expect((await frame(id, {}, false)).previous).toBeNull();
    expect(warnings).toHaveLength(1);
    expect((await frame(id)).previous).not.toBeNull();
  });

  test("tells of the person and their project, except where others read along", async () => {
    const { id: projectId } = await projects.create({ name: "Garden", description: "" });
    const upload = (name: string, text: string) =>
      files.upload({
        name,
        mime: "text/plain",
        kind: "project",
        bytes: Buffer.from(text),
        projectId,
      });
    // Too long to fit into a prompt, so none of it may turn up, while the short file beside it
    // does.
    await upload("huge.txt", "x".repeat(300_000));
    await upload("plan.txt", "Plant beans");
    const prefs = { ...defaultUserPrefs(), callMe: "Kim" };
    deps.person = async () => ({ prefs, name: "kim42", safeguards: "inherit" });
    const told = async (session: Partial<NewSession>) => {
      const prompt = promptOf(await frame(await start({ projectId, ...session })));
      // Gives back which of the three texts the prompt contains, in this order.
      return ["Kim", "Plant beans", "xxx"].filter((text) => prompt.includes(text));
    };
    expect(await told({})).toEqual(["Kim", "Plant beans"]);
    expect(await told({ temporary: "fresh" })).toEqual([]);
    // Sharing alone takes away the name and the project, though the session isn't temporary.
    deps.coop = { ...scriptedServices.coop, isShared: () => true };
    expect(await told({})).toEqual([]);
  });

  test("has safeguards as soon as one participant is under them", async () => {
    settings.safeguards.enabled = false;
    deps.person = async (userId) => ({
      prefs: defaultUserPrefs(),
      name: "",
      safeguards: userId === "child" ? "on" : "off",
    });
    const id = await start();
    expect((await frame(id)).snapshot.safeguardsHash).toBe("");
    deps.coop = {
      ...scriptedServices.coop,
      isShared: () => true,
      // The list gives no more than an id. The user behind it, and with them the safeguards, is
      // found through `participant`.
      list: () => [{ id: "guest" }] as ReturnType<RequestFramesDeps["coop"]["list"]>,
      participant: () => ({ userId: "child" }) as CoopParticipant,
    };
    // The owner is still "off" and the settings don't enable safeguards, so the hash can come from
    // the child alone.
    expect((await frame(id)).snapshot.safeguardsHash).not.toBe("");
  });
});

describe("the tools", () => {
  const names = ({ tools }: RequestContext) => tools.map(({ name }) => name);

  test("of connectors keep their wording until one comes or goes", async () => {
    const id = await start();
    await frame(id);
    const wordings = async () => (await frame(id)).toolDefs.map(({ description }) => description);
    offered = [tool("mcp__cal__list", "Reworded."), tool("Read")];
    // The names are the same as in the stored snapshot, so its wording wins over the new one.
    expect(await wordings()).toEqual(["Does Read.", "Does mcp__cal__list."]);
    offered.push(tool("mcp__cal__add"));
    // One known tool against two live ones: the stored wording is given up for both, and the
    // rewording from before appears as well.
    expect(await wordings()).toEqual(["Does Read.", "Does mcp__cal__add.", "Reworded."]);
  });

  test("are fewer for models with short contexts and for side chats, and none for some models", async () => {
    offered = ["Time", "Write", "BashOutput", "Read", "inline_visual"].map((name) => tool(name));
    const compact = { tier: "compact" } as const;
    // In code mode the compact tier loses `Time`; in chat mode, below, `BashOutput` and
    // `inline_visual` go too.
    expect(names(await frame(await start(), compact))).toEqual([
      ...["Read", "Write", "BashOutput", "inline_visual"],
    ]);
    const main = await start({ mode: "chat" });
    expect(names(await frame(main, compact))).toEqual(["Read", "Write"]);
    const none = await frame(main, { capabilities: { tools: "none" } });
    expect([names(none), none.toolDefs]).toEqual([[], []]);

    // What makes a side chat here is the override together with the parent. In code mode it keeps
    // `Read`, in chat mode nothing.
    const side = { parentSessionId: main, overrides: { sideChat: true } };
    expect(await frame(await start(side))).toMatchObject({ mainSessionId: main });
    expect(names(await frame(await start(side)))).toEqual(["Read"]);
    expect(names(await frame(await start({ ...side, mode: "chat" })))).toEqual([]);
  });

  test("of connectors are loaded on demand when they take too much room", async () => {
    offered = [tool("Read"), tool("mcp__a__b", "x".repeat(25_000))];
    const { tools, toolDefs, availableTools, fixedTokens } = await frame(await start());
    // `tools` has whatever the run knows, including the search for more, while `toolDefs` has what
    // the next request sends. The long description is therefore missing from `fixedTokens`.
    expect(tools.map(({ name }) => name)).toEqual(["Read", "mcp__a__b", "ToolSearch"]);
    expect(toolDefs.map(({ name }) => name)).toEqual(["Read", "ToolSearch"]);
    expect(availableTools?.()).toHaveLength(2);
    expect(fixedTokens).toBeLessThan(6_000);
  });
});

// The model could write 100,000 tokens. Medium effort is capped at 32,000 and high at 64,000,
// ultracode has no cap, and for mistral the cap is skipped even at low effort. The threshold is
// the same in the four rows, though the limits for a reply differ.
test.each([
  [{ effort: "medium" as const }, {}, 32_000],
  [{ effort: "high" as const }, {}, 64_000],
  [{ effort: "ultracode" as const }, {}, 100_000],
  [{ effort: "low" as const }, { type: "mistral" }, 100_000],
])("%j gives %j %i tokens for a reply", async (session, facts, maxOutputTokens) => {
  const model = {
    contextLength: 200_000,
    maxOutput: 100_000,
    capabilities: { reasoning: "effort" as const },
    effortLevels: ["low", "medium", "high", "xhigh"],
  };
  expect(await frame(await start(session), { ...model, ...facts })).toMatchObject({
    maxOutputTokens,
    threshold: 170_000,
    ultracode: session.effort === "ultracode",
  });
});
