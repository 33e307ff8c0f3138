/*
 * Connects what a page asks about computer use to the ComputerController, giving each channel a
 * zod schema for its input. Settings are changed through functions that take the old settings and
 * return new ones, so the lists of denied and always allowed apps are rebuilt here, while grants,
 * control and stopping go straight to the controller. Requests about a session name both its
 * backend and its id. The two system permissions take a path of their own, since the app may ask
 * for one of them itself.
 */
import {
  AppTier,
  ComputerApp,
  type ComputerSettings,
  type ComputerStatus,
} from "@velmora/protocol/computer";
import type { ComputerPermission } from "@velmora/protocol/desktop-bridge";
import { z } from "zod";
import type { PageChannels } from "../../runtime/window/page-channels.ts";

/** What decides and does everything when an agent uses this computer. */
export interface ComputerController {
  status(): Promise<ComputerStatus>;
  /**
   * Takes a function of the old settings instead of a finished object, so a caller states its own
   * change and carries the rest over by spreading.
   */
  settings(change: (settings: ComputerSettings) => ComputerSettings): Promise<ComputerSettings>;
  installed(query: string): Promise<readonly ComputerApp[]>;
  grant(
    backend: string,
    sessionId: string,
    grants: readonly { readonly id: string; readonly tier: AppTier }[],
    always: boolean,
  ): Promise<unknown>;
  allowControl(backend: string, sessionId: string, always: boolean): Promise<void>;
  stop(backend: string, sessionId: string): Promise<void>;
  requestPermission(kind: ComputerPermission): Promise<void>;
  available(): Promise<boolean>;
  handle(
    backend: string,
    sessionId: string,
    method: string,
    params: Readonly<Record<string, unknown>>,
  ): Promise<unknown>;
  dispose(): Promise<void>;
}

export interface ComputerNeeds {
  readonly computer: ComputerController;
  /** On macOS the app asks for this one itself, unless another program helps it; else null. */
  readonly askForAccessibility: (() => Promise<void>) | null;
  readonly openPrivacySettings: (pane: string) => Promise<void>;
}

const Nothing = z.undefined();
const AppId = z.string().min(1).max(300);
const Backend = z.string().min(1).max(2048);
const Session = z.object({ backend: Backend, sessionId: z.string().min(1).max(100) });
const Permission = z.enum(["accessibility", "screenRecording"]);
/**
 * Any subset of these four may come, but an unknown key is refused. A patch therefore can't touch
 * "denied" or "always", which have channels of their own.
 */
const Patch = z
  .strictObject({
    enabled: z.boolean(),
    mode: z.enum(["background", "full"]),
    unhideOnFinish: z.boolean(),
    moveAway: z.boolean(),
  })
  .partial();
const Grant = Session.extend({
  grants: z.array(z.object({ id: AppId, tier: AppTier })).max(20),
  always: z.boolean(),
});

/**
 * The keys must match the values of Permission, as the kind that a page sends is looked up here
 * directly.
 */
const PANES = { accessibility: "Privacy_Accessibility", screenRecording: "Privacy_ScreenCapture" };

/** What the person allows agents on this computer. */
export function computerChannels(channels: PageChannels, needs: ComputerNeeds): void {
  const { computer, askForAccessibility, openPrivacySettings } = needs;
  channels.answer("computer:status", Nothing, () => computer.status());
  channels.answer("computer:settings", Patch, (patch) =>
    computer.settings((settings) => ({ ...settings, ...patch })),
  );
  // An older entry with the same id is taken out first, so an app is listed once and with its
  // newest details: denying a again in [a, b] gives [b, a].
  channels.answer("computer:deny", ComputerApp, async (app) => {
    await computer.settings((settings) => ({
      ...settings,
      denied: [...settings.denied.filter(({ id }) => id !== app.id), app],
    }));
  });
  // The id is enough here, and one that isn't in the list leaves the list as it was.
  channels.answer("computer:undeny", AppId, async (appId) => {
    await computer.settings((settings) => ({
      ...settings,
      denied: settings.denied.filter(({ id }) => id !== appId),
    }));
  });
  channels.answer("computer:revoke", z.object({ backend: Backend, id: AppId }), async (grant) => {
    await computer.settings((settings) => {
      // A backend that was never granted anything has no entry, which counts as an empty list.
      const granted = settings.always[grant.backend] ?? [];
      // Only this backend's list gets shorter: if it holds x and y, revoking x leaves y, and the
      // same app stays granted to other backends.
      const left = granted.filter(({ app }) => app.id !== grant.id);
      return { ...settings, always: { ...settings.always, [grant.backend]: left } };
    });
  });
  // A page that sends no query gets the empty one by default.
  channels.answer("computer:apps", z.string().max(200).default(""), (query) =>
    computer.installed(query),
  );
  channels.answer("computer:grant", Grant, ({ backend, sessionId, grants, always }) =>
    computer.grant(backend, sessionId, grants, always),
  );
  channels.answer("computer:allowControl", Session.extend({ always: z.boolean() }), (session) =>
    computer.allowControl(session.backend, session.sessionId, session.always),
  );
  channels.answer("computer:stop", Session, ({ backend, sessionId }) =>
    computer.stop(backend, sessionId),
  );
  channels.answer("computer:requestPermission", Permission, async (kind) => {
    // Screen recording goes to the controller in any case, and so does accessibility when the app
    // has no way of its own to ask.
    if (kind === "accessibility" && askForAccessibility) await askForAccessibility();
    else await computer.requestPermission(kind);
    // Read after the request is through, so the page gets the new state without asking again.
    return await computer.status();
  });
  channels.answer("computer:openPermissionSettings", Permission, (kind) =>
    openPrivacySettings(PANES[kind]),
  );
}
