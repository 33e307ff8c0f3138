/*
 * Decides whether an agent's request may go ahead, then hands it to the matching request handler.
 * `handle` reads the settings for each request, refuses when computer use is off or the person
 * took the computer back, and builds the app policy and handlers from what holds at that moment.
 * The sessions are one shared set: `handle` marks them, the grant methods change them, and the
 * control object lends the mouse and keyboard to one of them. Changes to the settings go through
 * `settings`, which also brings the current hold and the existing grants into line.
 */
import type { Clock } from "@velmora/core/clock";
import type {
  AppGrant,
  ComputerApp,
  ComputerSettings,
  ComputerStatus,
} from "@velmora/protocol/computer";
import { KeyedQueue } from "@velmora/protocol/keyed-queue";
import { AppAccess, type AskedGrant } from "./app-access.ts";
import { appPolicy } from "./app-policy.ts";
import { ComputerControl } from "./control/computer-control.ts";
import { TAKEN_BACK } from "./control/taken-back.ts";
import type { ComputerHelper } from "./helper/computer-helper.ts";
import { InstalledApps } from "./installed-apps.ts";
import type { OverlayControl } from "./overlay/overlay-control.ts";
import { type RequestDeps, requestHandlers } from "./request-handlers.ts";
import { isRequestMethod, REQUESTS, USES_COMPUTER } from "./requests.ts";
import { ScreenCaptures } from "./screen/screen-captures.ts";
import { type ComputerSession, ComputerSessions } from "./session-state.ts";
import { changeComputerSettings, readComputerSettings } from "./settings-file.ts";
import type { ShellWindows } from "./shell-windows.ts";

export interface ComputerControllerDeps {
  readonly helper: Pick<
    ComputerHelper,
    "start" | "call" | "onNotification" | "restart" | "shutdown"
  >;
  /** There is a helper for this system. */
  readonly hasHelper: boolean;
  readonly settingsPath: string;
  readonly overlay: OverlayControl;
  readonly windows: ShellWindows;
  readonly event: (backend: string, sessionId: string, event: { readonly type: "stopped" }) => void;
  readonly changed: () => void;
  readonly platform: string;
  /** On Linux. */
  readonly environment?: LinuxSession;
  /** The shell's own view of the permissions, on macOS. */
  readonly permissions?: () => Promise<Permissions>;
  readonly clock: Pick<Clock, "now" | "sleep">;
}

export interface LinuxSession {
  readonly session: "x11" | "wayland";
  /** Why the screen can't be seen, as a sentence. */
  readonly unavailable?: string;
}

type Permissions = ComputerStatus["permissions"];

/**
 * Decides everything that agents may do on this computer's screen. Backends ask by `handle`; the rest
 * is for the person's own windows.
 */
export class ComputerController {
  readonly #deps: ComputerControllerDeps;
  readonly #sessions = new ComputerSessions();
  /**
   * One key for every change, so no two of them go through the queue as unrelated work.
   */
  readonly #writes = new KeyedQueue<"settings">();
  readonly #installed: InstalledApps;
  readonly #access: AppAccess;
  readonly #control: ComputerControl;
  readonly #requests: RequestDeps;

  constructor(deps: ComputerControllerDeps) {
    const { helper, overlay, clock } = deps;
    this.#deps = deps;
    // Passed as a function, not as a value: whoever holds it reads the file again when it needs
    // the settings, so a change needs no handing round.
    const settings = () => this.#read();
    // `call` and `now` are passed without their objects here, so their implementations must work
    // without `this`.
    this.#installed = new InstalledApps(helper.call, clock.now);
    this.#access = new AppAccess({
      installed: this.#installed,
      settings,
      change: (change) => this.settings(change),
      changed: deps.changed,
    });
    this.#control = new ComputerControl({
      ...deps,
      sessions: this.#sessions,
      settings,
      // The control object knows sessions; the backend only knows its own ids, so the session is
      // turned back into them here.
      stopped: ({ backend, id }) => deps.event(backend, id, { type: "stopped" }),
      now: clock.now,
    });
    this.#requests = {
      ...deps,
      installed: this.#installed,
      access: this.#access,
      control: this.#control,
      captures: new ScreenCaptures(helper.call, overlay),
      // Has to come after the spread, which brings in the shell's own `permissions`. Handlers need
      // the answer that is compared with the helper's.
      permissions: () => this.#permissions(),
      allowControl: (session, always) => this.#allowControl(session, always),
    };
  }

  /**
   * Without a helper the settings file isn't read at all.
   */
  async available(): Promise<boolean> {
    return this.#deps.hasHelper && (await this.#read()).enabled;
  }

  /** Starts the helper, which alone knows what it can do. */
  async status(): Promise<ComputerStatus> {
    const { helper, hasHelper, environment, platform } = this.#deps;
    const { unavailable, session } = environment ?? {};
    // A helper that can't start doesn't fail the status: it becomes null, and `background` is then
    // reported as false.
    const abilities = hasHelper ? await helper.start().catch(() => null) : null;
    // Read before the permissions and settings are awaited, so the answer names whoever held the
    // computer at this point.
    const { hold } = this.#control;
    return {
      available: hasHelper && unavailable === undefined,
      ...(unavailable !== undefined && { unavailableReason: unavailable }),
      platform: platform === "win32" || platform === "linux" ? platform : "darwin",
      ...(session && { session }),
      permissions: await this.#permissions(),
      background: abilities?.background === true,
      settings: await this.#read(),
      control: hold && { sessionId: hold.session.id, paused: false },
    };
  }

  /** Changes the settings, and answers what they are from then on. */
  async settings(
    change: (settings: ComputerSettings) => ComputerSettings,
  ): Promise<ComputerSettings> {
    const { settingsPath, platform, changed } = this.#deps;
    const settings = await this.#writes.run("settings", () =>
      changeComputerSettings(settingsPath, change, platform),
    );
    const { hold } = this.#control;
    // Switching computer use off takes the mouse and keyboard back at once. `unhide` shows the
    // hidden apps again even when `unhideOnFinish` is off.
    if (!settings.enabled && hold) await this.#control.end(hold, { unhide: true });
    // A denial also reaches grants that sessions were given earlier. Grants are keyed by app id,
    // and deleting one that isn't there does nothing.
    for (const { grants } of this.#sessions.all) {
      for (const { id } of settings.denied) grants.delete(id);
    }
    // Comes last, so a window that looks again on this signal finds the hold ended and the grants
    // removed.
    changed();
    return settings;
  }

  installed(query: string): Promise<ComputerApp[]> {
    return this.#installed.find(query);
  }

  grant(
    backend: string,
    sessionId: string,
    grants: readonly AskedGrant[],
    always: boolean,
  ): Promise<AppGrant[]> {
    return this.#access.grant(this.#sessions.of(backend, sessionId), grants, always);
  }

  allowControl(backend: string, sessionId: string, always: boolean): Promise<void> {
    return this.#allowControl(this.#sessions.of(backend, sessionId), always);
  }

  /** Only macOS has something to ask the person. */
  async requestPermission(kind: "accessibility" | "screenRecording"): Promise<void> {
    const { helper, hasHelper, platform } = this.#deps;
    if (platform === "darwin" && hasHelper) await helper.call("permissions.request", { kind });
  }

  /**
   * Does nothing unless this session holds the computer at the moment.
   */
  stop(backend: string, sessionId: string): Promise<void> {
    return this.#control.stop(this.#sessions.of(backend, sessionId));
  }

  dispose(): Promise<void> {
    return this.#control.dispose();
  }

  /** Answers a backend. The message of a failure is for the agent. */
  async handle(
    backend: string,
    sessionId: string,
    method: string,
    params: unknown,
  ): Promise<unknown> {
    // Read for each request and not kept, so switching computer use off already counts for the
    // next one.
    const settings = await this.#read();
    if (!this.#deps.hasHelper || !settings.enabled) {
      throw new Error(
        "Computer use is off on this computer: turn it on in Settings › Computer use.",
      );
    }
    if (!isRequestMethod(method)) throw new Error(`Unknown computer use request ${method}.`);
    // Looked up only after the method is known to exist, so an unknown request never touches a
    // session.
    const session = this.#sessions.of(backend, sessionId);
    // After the person holds Esc, `takenBack` stays set until the control object's `turnEnded`
    // clears it. Until then a request for control gets an ordinary "not granted" answer, while
    // other methods that use the computer fail with the same text. Methods outside the set still
    // work.
    if (USES_COMPUTER.has(method)) {
      if (session.takenBack && method === "control.request") {
        return { granted: false, reason: TAKEN_BACK };
      }
      if (session.takenBack) throw new Error(TAKEN_BACK);
      // `turnWaits` reads this to decide whether a waiting run should call for the person's
      // attention, so requests that don't use the computer must not set it.
      session.used = true;
    }
    const policy = appPolicy(settings, session);
    const handlers = requestHandlers(this.#requests, session, policy, settings);
    // Each handler takes what its own schema gives.
    const handler = handlers[method] as (params: unknown) => Promise<unknown>;
    return await handler(REQUESTS[method].parse(params));
  }

  #read(): Promise<ComputerSettings> {
    return readComputerSettings(this.#deps.settingsPath, this.#deps.platform);
  }

  async #allowControl(session: ComputerSession, always: boolean): Promise<void> {
    // Set before the settings are written, so this session has control even if saving the choice
    // fails. With `always`, the mode becomes "full" in the settings and so isn't tied to this
    // session.
    session.mayControl = true;
    if (always) await this.settings((settings) => ({ ...settings, mode: "full" }));
  }

  /**
   * Combines two views: the helper's, which counts as nothing granted when the call fails, and the
   * shell's, which wins where there is one.
   */
  async #permissions(): Promise<Permissions> {
    const { helper, hasHelper, permissions } = this.#deps;
    const none = { accessibility: false, screenRecording: false };
    if (!hasHelper) return none;
    const ofHelper = await helper.call("permissions.status", {}).catch(() => none);
    const ofShell = await permissions?.();
    if (!ofShell) return ofHelper;
    // If the shell sees accessibility granted and the helper doesn't, the helper is restarted and
    // the shell's answer is returned without waiting for it. If the helper's call failed but the
    // shell has neither permission, both are false and nothing restarts. During a hold the restart
    // is put off, because the agent is working through that helper.
    const isOutdated =
      ofShell.accessibility !== ofHelper.accessibility ||
      ofShell.screenRecording !== ofHelper.screenRecording;
    // A running helper never learns of a permission that it was given since.
    if (isOutdated && !this.#control.hold) helper.restart();
    return ofShell;
  }
}
