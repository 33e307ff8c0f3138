/*
 * Turns a session, its folder and the extension catalog into one flat record of facts, from which
 * the offered tools are chosen. The kind of session and whether it is shared come first, because
 * they decide which of the slower questions are asked at all. Those questions then run together,
 * and one that rejects makes the whole lookup reject.
 */
import type { SessionRow } from "../../sessions/session-row.ts";
import { isTemporary } from "../../sessions/temporary.ts";
import { browserConnected } from "../../tools/browser/browser-extension.ts";
import type { Workspace } from "../../workspaces/workspace.ts";
import type { SessionModels } from "../chat/session-models.ts";
import type { CoopTurns } from "../people/coop-turns.ts";
import type { ChatServiceDeps, ExtensionCatalog } from "../ports.ts";
import type { BrowserUse } from "../tool-services.ts";
import type { SessionFacts, SessionKind } from "./offers.ts";

export interface SessionFactsDeps
  extends Pick<ChatServiceDeps, "coop" | "settings" | "toolServices"> {
  readonly coopTurns: Pick<CoopTurns, "actingIn" | "appOf">;
  readonly sessionModels: Pick<SessionModels, "modelRef">;
}

/** Looks up what decides about a session's tools; asks only for what its kind of session can have. */
export async function sessionFacts(
  deps: SessionFactsDeps,
  session: SessionRow,
  folder: Workspace | null,
  { skills }: ExtensionCatalog,
): Promise<SessionFacts> {
  const { coop, coopTurns, settings, toolServices } = deps;
  const { computer, browser, images, videos, audio, decisions } = toolServices;
  const { webSearch, webFetch } = settings().capabilities;
  const kind = kindOf(session);
  // What the acting turn says wins, even when it says false; the general sharing state counts only
  // when nobody acts in the session.
  const shared = coopTurns.actingIn(session)?.shared ?? coop.isShared(session.id);
  const isOpen = kind !== "child";
  const isMainAlone = kind === "main" && !shared;
  // Each `&&` stops before its call when the kind of session rules the answer out, so the list
  // mixes plain false values with promises. For a sub-agent all six are false and no service is
  // asked. The names on the left must stay in the order of the entries.
  const [tells, controls, browses, makesImages, makesVideos, makesSounds] = await Promise.all([
    isOpen && !shared && tellsUsage(deps, session),
    isMainAlone && (computer?.available(session) ?? false),
    isMainAlone && browser !== null && hasBrowser(browser, session.id),
    isOpen && images.available(session),
    isOpen && videos.available(session),
    isOpen && audio.available(session),
  ]);
  return {
    kind,
    shared,
    mode: session.mode,
    temporary: isTemporary(session),
    hasFolder: folder !== null,
    canMove: folder !== null && isMovable(folder),
    app: coopTurns.appOf(session.id),
    webSearch: webSearch.enabled,
    webFetch,
    skills: skills.some(({ disableModelInvocation }) => !disableModelInvocation),
    decisions: decisions.uses().tool && decisions.service.ready(),
    usage: tells,
    computer: controls,
    browser: browses,
    images: makesImages,
    videos: makesVideos,
    sounds: makesSounds,
  };
}

/**
 * The parent is checked first, so a sub-agent is a "child" whatever its mode. Only a temporary
 * session in chat mode is "plain"; a temporary one in work mode is still "main", and so keeps the
 * computer and the browser.
 */
export function kindOf(session: SessionRow): SessionKind {
  if (session.parentSessionId !== null) return "child";
  return session.mode === "chat" && isTemporary(session) ? "plain" : "main";
}

/** Codespaces and folders on people's other computers stay where they are. */
const isMovable = ({ kind, deviceId }: Workspace) =>
  kind === "ssh" || (kind === "local" && deviceId === null);

async function tellsUsage(
  { sessionModels, toolServices }: SessionFactsDeps,
  session: SessionRow,
): Promise<boolean> {
  // Usage is offered per model, so a session without a model reference has none to tell.
  const ref = await sessionModels.modelRef(session);
  return ref !== null && toolServices.usage.offered(ref);
}

const hasBrowser = async (browser: BrowserUse, sessionId: string): Promise<boolean> =>
  (await browserConnected((...args) => browser.call(...args), sessionId)).connected;
