/*
 * Builds the table that answers each request of one session, with the policy and settings given
 * when it was built. Who has the mouse and keyboard is read from the control anew each time, since
 * that can change between requests and even within one. It also decides how work is done: a
 * session that holds them acts in front, one with a limited policy may work in the background if
 * the helper can, and others are turned away. Asking for control can take two rounds: a request
 * answered with "ask", then the permission, then the request again.
 */
import type { Clock } from "@velmora/core/clock";
import type { ComputerSettings } from "@velmora/protocol/computer";
import type { AppAccess } from "./app-access.ts";
import type { AppPolicy } from "./app-policy.ts";
import { appCategory } from "./apps/app-category.ts";
import type { ActionResult } from "./control/action-result.ts";
import { BackgroundActions } from "./control/background-actions.ts";
import type { ComputerControl } from "./control/computer-control.ts";
import { FrontActions } from "./control/front-actions.ts";
import { TAKEN_BACK } from "./control/taken-back.ts";
import type { ComputerHelper } from "./helper/computer-helper.ts";
import type { InstalledApps } from "./installed-apps.ts";
import type { OverlayControl } from "./overlay/overlay-control.ts";
import type { RequestMethod, RequestParams } from "./requests.ts";
import type { ScreenCaptures } from "./screen/screen-captures.ts";
import { type Screenshot, windowScreenshot } from "./screen/window-screenshot.ts";
import type { ComputerSession } from "./session-state.ts";

/**
 * Cut only after sorting, so running apps are the last to fall off a long list.
 */
const MOST_LISTED = 100;
const NO_APPS = "You may use no apps yet: ask with ComputerAccess first.";

export interface RequestDeps {
  readonly helper: Pick<ComputerHelper, "start" | "call">;
  readonly installed: InstalledApps;
  readonly access: AppAccess;
  readonly control: ComputerControl;
  readonly captures: ScreenCaptures;
  readonly overlay: OverlayControl;
  readonly permissions: () => Promise<{ readonly accessibility: boolean }>;
  readonly allowControl: (session: ComputerSession, always: boolean) => Promise<void>;
  /**
   * Anything but "win32" and "linux" is reported as "darwin" by access.state.
   */
  readonly platform: string;
  readonly clock: Pick<Clock, "now" | "sleep">;
}

type Handlers = {
  /**
   * Every method with a schema needs a handler here, or the table doesn't type-check.
   */
  readonly [Method in RequestMethod]: (params: RequestParams<Method>) => Promise<unknown>;
};

/** Answers one session's requests, under the settings as they are now. */
export function requestHandlers(
  deps: RequestDeps,
  session: ComputerSession,
  policy: AppPolicy,
  settings: ComputerSettings,
): Handlers {
  const { helper, installed, access, control, captures, platform, clock } = deps;
  // Taken off the helper and called bare, so it has to work without its `this`.
  const { call } = helper;
  // A function and not a value: the hold may come or go while a handler awaits something.
  const heldByThis = () => control.hold?.session === session;
  // The helper is asked last, so a full policy or a held mouse settles it without starting the
  // helper.
  const worksInBackground = async () =>
    !policy.isFull && !heldByThis() && (await helper.start()).background;

  return {
    "access.prepare": ({ names }) => access.prepare(session, names),
    "access.grant": async ({ grants, always }) => ({
      allowed: await access.relayedGrant(session, grants, always),
    }),
    "access.allow": async ({ ids }) => ({ allowed: await access.allowNamed(session, ids) }),

    "access.state": async () => {
      const { displays } = await call("displays.list", {});
      return {
        apps: policy.grants,
        platform: platform === "win32" || platform === "linux" ? platform : "darwin",
        mode: settings.mode,
        background: (await helper.start()).background,
        denied: policy.denied.map(({ name }) => name),
        control: heldByThis(),
        displays: displays.map(({ id, name, primary }) => ({ id, name, primary })),
      };
    },

    "apps.list": async ({ query }) => {
      // Without a query this is the empty string, which every id and name includes, so all apps
      // match.
      const wanted = (query ?? "").trim().toLowerCase();
      const apps = (await installed.list())
        .filter(({ id, name }) => [id, name].some((text) => text.toLowerCase().includes(wanted)))
        .toSorted((a, b) => Number(b.running) - Number(a.running) || a.name.localeCompare(b.name))
        .slice(0, MOST_LISTED);
      return {
        apps: apps.map(({ id, name, running }) => ({
          app: { id, name },
          category: appCategory(id),
          running,
          granted: policy.tier(id),
        })),
      };
    },

    "apps.open": async ({ id }) => {
      if (!policy.tier(id)) throw new Error("That app isn’t one you may use.");
      // The app comes to the front only if this session has the mouse and keyboard; otherwise it
      // opens without being activated. If the call fails, the session's target stays what it was.
      await call("apps.open", { id, activate: heldByThis() });
      installed.changed();
      if (!policy.isFull) {
        session.target = id;
        session.opened = { id, at: clock.now() };
      }
      return {};
    },

    screenshot: async ({ display: asked, app, size }): Promise<Screenshot> => {
      if (!policy.isFull && policy.grants.length === 0) throw new Error(NO_APPS);
      // Here the picture is of a window and the asked display plays no part; on the path below it
      // is the asked app that is ignored.
      if (await worksInBackground()) {
        return await windowScreenshot({ call, clock }, session, policy, app ?? undefined, size);
      }
      const display = await captures.display(asked ?? undefined);
      const { data, mime, width, height, rect } = await captures.whole(display, policy, size);
      // The area on the screen and the size of its picture belong together, as they give the
      // scale: 1920 pixels shown in a picture 960 wide make it 2.
      session.frame = { rect, width, height };
      control.sawDisplay(display);
      const note = policy.isFull
        ? "The screen as the person sees it; their denied apps are left out."
        : "Only the apps you may use are shown.";
      return { data, mime, width, height, display: display.name, note };
    },

    "control.request": async () => {
      const refusal = (reason: string) => ({ granted: false, reason });
      // Null means that nobody has the mouse and keyboard, so the request may go on; otherwise
      // this is already the answer.
      const known = () => {
        if (heldByThis()) return { granted: true };
        if (!control.hold) return null;
        return refusal("Another conversation is using the mouse and keyboard right now.");
      };
      const held = known();
      if (held) return held;
      if (!policy.isFull && policy.grants.length === 0) return refusal(NO_APPS);
      if (!policy.isFull && !session.mayControl) {
        // Remembers that the question was put, as control.allow refuses an answer to a question
        // that never was. The bare reason "ask" stands for that question, unlike the other
        // refusals, which are sentences.
        session.controlAsked = true;
        return refusal("ask");
      }
      if (!(await deps.permissions()).accessibility) {
        return refusal(
          "Velmora needs the Accessibility permission to use the mouse and keyboard: the person turns it on in Settings › Computer use.",
        );
      }
      // Looked up again because another conversation may have taken over while the permissions
      // were being read.
      const taken = known();
      if (taken) return taken;
      await control.begin(session, settings);
      // That begin returned doesn't prove that the session still has the hold, so the hold itself
      // is checked.
      if (heldByThis()) return { granted: true };
      // The person was faster.
      return refusal(session.takenBack ? TAKEN_BACK : "You no longer have the mouse and keyboard.");
    },

    "control.allow": async ({ always }) => {
      if (!session.controlAsked) {
        throw new Error("Taking over the mouse and keyboard wasn’t asked for.");
      }
      // One question allows one answer: cleared before the await, so that a second answer is
      // refused even while the first is being handled.
      session.controlAsked = false;
      await deps.allowControl(session, always);
      return {};
    },

    "control.batch": async ({ actions, size }): Promise<{ results: ActionResult[] }> => {
      const parts = { ...deps, call };
      const { hold } = control;
      // The hold that was compared is the very one handed on, even if the control changes
      // afterwards.
      if (hold?.session === session) {
        const front = new FrontActions(parts, session, policy, size, hold);
        return { results: await front.run(actions) };
      }
      if (await worksInBackground()) {
        const background = new BackgroundActions(parts, session, policy, size);
        return { results: await background.run(actions) };
      }
      throw new Error("You don’t have the mouse and keyboard: take them with FullControl first.");
    },

    "control.release": async () => {
      // Ends only this session's own hold. Releasing without one, or while another session has it,
      // does nothing and still succeeds.
      if (control.hold?.session === session) await control.end(control.hold, { focus: true });
      return {};
    },

    "turn.end": async () => {
      await control.turnEnded(session);
      return {};
    },
    "turn.wait": async ({ kind }) => {
      await control.turnWaits(session, kind, policy.isFull);
      return {};
    },
  };
}
