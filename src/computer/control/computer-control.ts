import { messageOf } from "@velmora/core/message-of";
import type { ComputerSettings } from "@velmora/protocol/computer";
import { appPolicy } from "../app-policy.ts";
import { appCategory } from "../apps/app-category.ts";
import type { ComputerHelper, HelperNotification } from "../helper/computer-helper.ts";
import type { HelperDisplay } from "../helper/helper-types.ts";
import type { EscPhase, OverlayControl } from "../overlay/overlay-control.ts";
import type { ComputerSession, ComputerSessions } from "../session-state.ts";
import type { ShellWindows } from "../shell-windows.ts";

const WAITING = "Velmora is waiting for your answer.";

export interface ControlDeps {
  readonly helper: Pick<ComputerHelper, "call" | "onNotification" | "shutdown">;
  readonly hasHelper: boolean;
  readonly sessions: ComputerSessions;
  readonly overlay: OverlayControl;
  readonly windows: ShellWindows;
  readonly settings: () => Promise<ComputerSettings>;
  /** Tells a session's backend that the person took the computer back. */
  readonly stopped: (session: ComputerSession) => void;
  /** Tells every window that something changed. */
  readonly changed: () => void;
  readonly platform: string;
  readonly now: () => number;
}

/** One session's time with the mouse and keyboard. */
export interface ControlHold {
  readonly session: ComputerSession;
  /** The apps that were hidden for it. */
  hidden: readonly string[];
  /** The person ended it by holding Esc. */
  isStopped: boolean;
  /** When the person last clicked or typed. */
  lastInput: number;
  /** The app to bring to the front before the agent goes on. */
  front: string | null;
}

export interface ControlEnd {
  /** Shows the hidden apps again, whatever the settings say. */
  readonly unhide?: boolean;
  readonly focus?: boolean;
  /** The person has to answer something. */
  readonly waiting?: boolean;
}

/**
 * Lends the mouse and keyboard to one session at a time. The person gets them back at once by holding
 * Esc; everything that follows a wait here therefore looks whether the hold is still the same.
 */
export class ComputerControl {
  readonly #deps: ControlDeps;
  #hold: ControlHold | null = null;
  /** The next hold begins only when the last one is over: they share the overlay and the windows. */
  #ending: Promise<void> = Promise.resolve();
  #movedAway = false;
  #isSecureInput = false;
  /** After an Esc stop the helper refuses all input until it is told to go on. */
  #helperStopped = false;
  #working: HelperDisplay | null = null;

  constructor(deps: ControlDeps) {
    this.#deps = deps;
    deps.helper.onNotification((notification) => void this.#notified(notification));
  }

  get hold(): ControlHold | null {
    return this.#hold;
  }

  /** A password field has the keyboard. */
  get isSecureInput(): boolean {
    return this.#isSecureInput;
  }

  /** The display that was seen last is the one that the next hold works on. */
  sawDisplay(display: HelperDisplay): void {
    this.#working = display;
  }

  /** Fails when the helper can't; nobody holds the computer then. */
  async begin(session: ComputerSession, settings: ComputerSettings): Promise<void> {
    const { helper, overlay, changed, platform } = this.#deps;
    const hold: ControlHold = {
      session,
      hidden: [],
      isStopped: false,
      lastInput: 0,
      front: session.front,
    };
    session.front = null;
    this.#hold = hold;
    const isOver = () => this.#hold !== hold;
    try {
      await this.#ending;
      if (isOver()) return;
      await helper.call("control.resume", {});
      this.#helperStopped = false;
      if (isOver()) return;
      await helper.call("control.begin", {});
      if (platform === "darwin") await this.#ask("bg.cursorHide");
      if (isOver()) return;
      overlay.show();
      changed();
      await this.#clearScreen(hold, settings);
    } catch (error) {
      await this.end(hold);
      throw error;
    }
  }

  async end(hold: ControlHold, options: ControlEnd = {}): Promise<void> {
    if (this.#hold !== hold) return;
    this.#hold = null;
    this.#ending = this.#giveBack(hold, options).catch((error: unknown) => {
      console.warn("Giving the mouse and keyboard back failed:", messageOf(error));
    });
    await this.#ending;
  }

  /** Lets the helper take input again once no turn goes on that the person has stopped. */
  async reopen(): Promise<void> {
    const isRefused = this.#deps.sessions.all.some(({ takenBack }) => takenBack);
    if (!this.#helperStopped || this.#hold || isRefused) return;
    await this.#deps.helper.call("control.resume", {});
    this.#helperStopped = false;
  }

  async turnEnded(session: ComputerSession): Promise<void> {
    const { windows, hasHelper, platform } = this.#deps;
    if (this.#hold?.session === session) await this.end(this.#hold, { focus: true });
    session.takenBack = false;
    session.used = false;
    session.front = null;
    if (this.#movedAway && !this.#hold) {
      this.#movedAway = false;
      await windows.moveBack();
    }
    await this.reopen();
    if (platform !== "darwin" || !session.frame || !hasHelper) return;
    session.pointer = null;
    await this.#ask("bg.cursorHide");
    await this.#ask("bg.end");
  }

  /** The run waits for the person, who may have to look at our window for it. */
  async turnWaits(session: ComputerSession, kind: string, isFull: boolean): Promise<void> {
    const isPermission = kind === "permission";
    const hold = this.#hold?.session === session ? this.#hold : null;
    if (hold && !(isFull && isPermission)) {
      await this.end(hold, { focus: true, waiting: true });
    } else if (hold) {
      hold.front = await this.#frontApp();
      await this.#focusOurs(true);
    } else if (session.used && isPermission) {
      this.#deps.windows.attention(WAITING);
    } else if (session.used) {
      session.front = await this.#frontApp();
      await this.#focusOurs(true);
    }
  }

  /** The person asks for the computer in one of our windows. */
  async stop(session: ComputerSession): Promise<void> {
    if (this.#hold?.session !== session) return;
    await this.end(this.#hold);
    this.#deps.stopped(session);
  }

  /** For when the app quits. */
  async dispose(): Promise<void> {
    if (this.#hold) await this.end(this.#hold, { unhide: true });
    if (this.#movedAway) await this.#deps.windows.moveBack();
    this.#movedAway = false;
    await this.#deps.helper.shutdown();
  }

  /** Takes out of the way what the agent may not use, and our own windows. */
  async #clearScreen(hold: ControlHold, settings: ComputerSettings): Promise<void> {
    const { helper, windows } = this.#deps;
    const isOver = () => this.#hold !== hold;
    const display = this.#working ?? (await this.#primaryDisplay());
    if (isOver()) return;
    const movedAway = display !== null && settings.moveAway && (await windows.moveAway(display));
    this.#movedAway ||= movedAway;
    // In full control the screen stays as the person left it.
    if (isOver() || settings.mode === "full") return;
    const { grants } = appPolicy(settings, hold.session);
    const allowed = new Set(grants.map(({ app }) => app.id));
    const { apps } = await helper.call("apps.list", { installed: false });
    if (isOver()) return;
    hold.hidden = apps
      .filter(({ id, running, hidden }) => running && !hidden && !allowed.has(id))
      .filter(({ id }) => appCategory(id) !== "system")
      .map(({ id }) => id);
    if (hold.hidden.length > 0) {
      const where = display ? { display: display.id } : {};
      await helper.call("apps.hide", { ids: hold.hidden, ...where });
    }
    if (isOver() || movedAway) return;
    await windows.hide(display);
    // The hold's end has looked for windows to restore before these had gone.
    if (isOver()) await windows.restore();
  }

  async #giveBack(hold: ControlHold, { unhide, focus, waiting }: ControlEnd): Promise<void> {
    const { helper, overlay, windows, changed } = this.#deps;
    await this.#ask("input.releaseAll");
    await this.#ask("control.end");
    overlay.hide();
    await windows.restore();
    if (hold.hidden.length > 0 && (unhide || (await this.#deps.settings()).unhideOnFinish)) {
      await helper.call("apps.unhide", { ids: hold.hidden }).catch(() => {});
    }
    if (focus) await this.#focusOurs(waiting === true);
    changed();
  }

  async #focusOurs(asking: boolean): Promise<void> {
    const { helper, windows } = this.#deps;
    await windows.focus();
    // A system may ignore an app that asks to come forward by itself.
    await helper.call("apps.activate", { pid: process.pid }).catch(() => {});
    if (asking) windows.attention(WAITING);
  }

  async #frontApp(): Promise<string | null> {
    const answer = await this.#deps.helper.call("apps.frontmost", {}).catch(() => null);
    const id = answer?.app?.id;
    return id === undefined || appCategory(id) === "system" ? null : id;
  }

  async #primaryDisplay(): Promise<HelperDisplay | null> {
    const answer = await this.#deps.helper.call("displays.list", {}).catch(() => null);
    return answer?.displays.find(({ primary }) => primary) ?? null;
  }

  async #notified({ method, params }: HelperNotification): Promise<void> {
    if (method === "control.secureInput") this.#isSecureInput = params.on === true;
    const hold = this.#hold;
    if (!hold || hold.isStopped) return;
    // The pointer may be moved by accident, and the agent's next click moves it anyway.
    if (method === "control.userInput" && params.kind !== "move") {
      hold.lastInput = this.#deps.now();
    }
    if (method !== "control.esc") return;
    this.#deps.overlay.esc(params.phase as EscPhase);
    if (params.phase !== "stopped") return;
    hold.isStopped = true;
    hold.session.takenBack = true;
    this.#helperStopped = true;
    await this.end(hold);
    this.#deps.stopped(hold.session);
  }

  /** For what only tidies up: the person gets the computer back even when the helper has died. */
  async #ask(
    method: "input.releaseAll" | "control.end" | "bg.cursorHide" | "bg.end",
  ): Promise<void> {
    await this.#deps.helper.call(method, {}).catch(() => {});
  }
}
