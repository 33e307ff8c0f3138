/*
 * Builds the tools that act on the person's computer and browser, together with the controls that
 * let go of both when a turn waits or ends. The tools know a session only by its id, so the
 * callbacks given to them look up whatever else they need at the time of each call: the row, the
 * title, the screenshot size and the person's own words. Either service may be missing; its tools
 * are then left out and its controls do nothing.
 */
import { messageText } from "@velmora/protocol/messages";
import type { SessionRepo } from "../../sessions/session-repo.ts";
import type { SessionRow } from "../../sessions/session-row.ts";
import type { BlobStore } from "../../store/blob-store.ts";
import type { AgentTool } from "../../tools/agent-tool.ts";
import type { Approve } from "../../tools/approve.ts";
import { createBrowserTool } from "../../tools/browser/browser-tool.ts";
import type { ScreenshotSize, Wanted } from "../../tools/computer/computer.ts";
import { createComputerTools } from "../../tools/computer/computer-tools.ts";
import { requireSession } from "../chat/require-session.ts";
import { askerOf } from "../chat/session-kinds.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { ModelSource, ToolsPort } from "../ports.ts";
import type { ToolServices } from "../tool-services.ts";
import { kindOf } from "./session-facts.ts";

export interface PersonComputerDeps {
  readonly toolServices: Pick<ToolServices, "browser" | "computer" | "permissionContext">;
  readonly approve: Approve;
  readonly repo: Pick<SessionRepo, "getRow" | "history">;
  readonly blobs: Pick<BlobStore, "put">;
  readonly coopTurns: Pick<CoopTurns, "hostParticipantId" | "isGuestTurn">;
  readonly models: Pick<ModelSource, "resolve">;
  readonly sessionModels: Pick<SessionModels, "modelRef">;
}

export interface PersonComputer
  extends Pick<ToolsPort, "browserChanged" | "closeSession" | "release"> {
  readonly tools: readonly AgentTool[];
}

/** How many of the person's messages may name the apps that they want to be used. */
const SAID_MESSAGES = 20;

/** Lets agents work in the apps and the browser of the person, for as long as a turn lasts. */
export function personComputer(deps: PersonComputerDeps): PersonComputer {
  const { toolServices, repo, blobs, approve } = deps;
  const { computer, browser } = toolServices;
  const browserTool = browser
    ? createBrowserTool({
        ...browser,
        // The spread copies only own properties, which would miss a method that lives on a
        // prototype. The arrow also keeps `browser` as the receiver of the call.
        call: (id, method, params) => browser.call(id, method, params),
        blobs,
        title: async (id) => (await repo.getRow(id))?.title ?? "",
      })
    : null;
  const computerTools = computer
    ? createComputerTools({
        approve,
        blobs,
        // The computer takes a row where the tools have an id. Reading it at each call means that
        // nothing works with a row kept from when the tools were built.
        call: async (id, method, params) =>
          computer.call(await requireSession(repo, id), method, params),
        size: (id) => screenshotSize(deps, id),
        wanted: (id) => wantedByPerson(deps, id),
        where: async (id) => computer.where(await requireSession(repo, id)),
      })
    : [];

  return {
    tools: browserTool ? [...computerTools, browserTool] : computerTools,
    release: async (sessionId, question) => {
      // Started before the row is read and awaited last, so that the browser and the computer are
      // released side by side. The second argument is true while the turn only waits for an
      // answer, and false when it is over.
      const browserDone = browserTool?.endTurn(sessionId, question !== null);
      const session = await repo.getRow(sessionId);
      if (computer && session && kindOf(session) === "main") {
        // A question of "permission" gives `turn.wait` with that kind; null gives `turn.end` with
        // no parameters. Sub-agents and plain chats skip this, as they are not of the "main" kind.
        const [method, params] = question ? ["turn.wait", { kind: question }] : ["turn.end", {}];
        // Most turns never had the screen, and a computer that is away has let go of it.
        await computer.call(session, method, params).catch(() => {});
      }
      await browserDone;
    },
    browserChanged: async (sessionId, change) => {
      // Every change other than a rename closes the tabs.
      if (change === "renamed") await browserTool?.renamed(sessionId);
      else await browserTool?.closeTabs(sessionId);
    },
    closeSession: async (sessionId) => browserTool?.closeTabs(sessionId),
  };
}

/** Models with short contexts see the screen smaller. */
async function screenshotSize(
  { repo, models, sessionModels }: PersonComputerDeps,
  sessionId: string,
): Promise<ScreenshotSize> {
  const session = await requireSession(repo, sessionId);
  const ref = await sessionModels.modelRef(session);
  // A session without a model, or one whose model can't be resolved, goes on with null and so gets
  // the larger size, 1,280 by 1,280. A screenshot does not fail over this.
  const model = ref ? await models.resolve(ref, session.userId).catch(() => null) : null;
  const side = model?.info.tier === "compact" ? 1_024 : 1_280;
  return { maxWidth: side, maxHeight: side };
}

/** What the person asked for in their own words. A guest's never open the host's apps. */
async function wantedByPerson(
  { repo, coopTurns, toolServices }: PersonComputerDeps,
  sessionId: string,
): Promise<Wanted> {
  const session = await requireSession(repo, sessionId);
  // This has to come before the permission mode is read: in a session set to bypass permissions, a
  // guest's turn would otherwise get `all: true`.
  if (coopTurns.isGuestTurn(session)) return { all: false, said: "" };
  const { mode } = await toolServices.permissionContext(session);
  const said = await personsMessages(repo, session, await coopTurns.hostParticipantId(sessionId));
  return { all: mode === "bypassPermissions", said };
}

/**
 * Joins the host's latest messages, oldest first, one after the other on new lines. Both filters
 * run before the cut, so replies and other people's messages don't use up the limit: of 30
 * messages that qualify, the last 20 remain. A message without an author counts as the host's.
 */
async function personsMessages(
  repo: Pick<SessionRepo, "history">,
  session: SessionRow,
  host: string | null,
): Promise<string> {
  const history = await repo.history(askerOf(session));
  return history
    .filter(({ role, kind }) => role === "user" && kind === "normal")
    .filter(({ author }) => author === undefined || author === host)
    .slice(-SAID_MESSAGES)
    .map(({ parts }) => messageText(parts))
    .join("\n");
}
