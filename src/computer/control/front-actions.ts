/*
 * Carries out a batch of agent actions with the real mouse, keyboard and screen, as far as the app
 * policy and the hold allow. A run waits until the person's input has paused, may reopen the app
 * noted in the hold, then hands the items to runActions with a callback that checks the hold
 * first. Clicks, drags, scrolls and typed text ask the helper what is at the target just before
 * the input goes out, so a refusal throws ahead of it. A screenshot stores its frame in the shared
 * session; later coordinates are pixels of that frame, so it must come first.
 */
import type { Clock } from "@velmora/core/clock";
import type { AppTier, ComputerActionItem } from "@velmora/protocol/computer";
import type { AppPolicy } from "../app-policy.ts";
import { appCategory } from "../apps/app-category.ts";
import { helperMessage } from "../helper/helper-error.ts";
import type { CallHelper, NamedApp, Point } from "../helper/helper-types.ts";
import type { OverlayControl } from "../overlay/overlay-control.ts";
import type { CaptureSize, ScreenCaptures } from "../screen/screen-captures.ts";
import type { ComputerSession, ScreenFrame } from "../session-state.ts";
import {
  ActionRefused,
  type ActionResult,
  clickOf,
  type Done,
  pictureOf,
  runActions,
  screenPoint,
  scrollOf,
  tierForClick,
} from "./action-result.ts";
import type { ComputerControl, ControlHold } from "./computer-control.ts";
import { parseKeys, selectAll, switchesApp, typedPieces } from "./keys.ts";
import { TAKEN_BACK } from "./taken-back.ts";
import { requireNoLink, requireNoPassword, requireTier, requireTyping } from "./tier-texts.ts";

/**
 * Serves both as the pause after a click and as the polling step while waiting for the person.
 */
const SETTLE_MS = 150;
/** The person is busy for so long after their last click or key. */
const BUSY_MS = 1200;
/**
 * Upper bound for one wait on a busy person; after it the run goes on even if input is still
 * coming.
 */
const LONGEST_WAIT_MS = 5 * 60_000;

export interface ActionDeps {
  readonly call: CallHelper;
  readonly control: ComputerControl;
  readonly captures: ScreenCaptures;
  readonly overlay: OverlayControl;
  readonly platform: string;
  readonly clock: Pick<Clock, "now" | "sleep">;
}

/** Actions with the person's own mouse and keyboard. */
export class FrontActions {
  readonly #deps: ActionDeps;
  /**
   * Its frame outlives this object's runs, so coordinates may refer to a screenshot from an
   * earlier batch.
   */
  readonly #session: ComputerSession;
  readonly #policy: AppPolicy;
  readonly #size: CaptureSize;
  readonly #hold: ControlHold;

  constructor(
    deps: ActionDeps,
    session: ComputerSession,
    policy: AppPolicy,
    size: CaptureSize,
    hold: ControlHold,
  ) {
    this.#deps = deps;
    this.#session = session;
    this.#policy = policy;
    this.#size = size;
    this.#hold = hold;
  }

  async run(actions: readonly ComputerActionItem[]): Promise<ActionResult[]> {
    await this.#waitForPerson();
    await this.#bringBack();
    const { clock } = this.#deps;
    // Input up to this moment has been waited out; only something newer makes the callback below
    // pause again.
    let seenAt = clock.now();
    const before = await this.#frontmost();
    const act = async (action: ComputerActionItem) => {
      if (this.#isHeld && this.#hold.lastInput > seenAt) {
        await this.#waitForPerson();
        seenAt = clock.now();
        const now = await this.#frontmost();
        // An unknown front app (null) doesn't refuse. A lost hold is left to #requireHold, which
        // has the fitting message.
        if (this.#isHeld && now && now.id !== before?.id) {
          throw new ActionRefused(
            `Not done: the person brought ${now.name} to the front meanwhile. Take a Screenshot, then go on.`,
          );
        }
      }
      // The wait above can last minutes and ends early when the hold is lost, so the hold is
      // checked again before acting.
      this.#requireHold();
      return await this.#act(action);
    };
    return await runActions(actions, act, helperMessage);
  }

  async #act(item: ComputerActionItem): Promise<Done> {
    const { call, clock, platform } = this.#deps;
    switch (item.action) {
      case "screenshot":
        return { screenshot: await this.#screenshot() };
      case "zoom":
        return await this.#zoom(item.region);
      case "wait":
        await this.#wait(item.duration ?? 1);
        return {};
      case "cursor_position":
        return { note: this.#describe(await call("cursor.position", {})) };
      case "type":
        await this.#type(item);
        return {};
      case "key": {
        const keys = parseKeys(item.text);
        // Under a full policy, app-switching keys skip the keyboard check; otherwise the agent
        // couldn't leave an app it may not type in. On darwin "command+tab" becomes "cmd+tab" and
        // counts, elsewhere it becomes "ctrl+tab" and doesn't.
        const isFree = this.#policy.isFull && switchesApp(keys, platform);
        if (!isFree) await this.#checkKeyboard();
        this.#requireHold();
        // A missing or zero amount leaves repeat out of the call altogether.
        await call("key.press", { keys, ...(item.amount && { repeat: item.amount }) });
        return {};
      }
      case "left_click_drag": {
        const [from, to] = [this.#point(item.start), this.#point(item.coordinate)];
        // Both ends need the full tier, since a drop can change the app it lands in as much as the
        // one it started from.
        await this.#checkPoint(from, "full");
        await this.#checkPoint(to, "full");
        await call("mouse.drag", { from, to, button: "left" });
        return {};
      }
      case "scroll": {
        // Without a coordinate the pointer's own position is used. It is already in screen points,
        // so no frame is needed and no conversion takes place.
        const point = item.coordinate
          ? this.#point(item.coordinate)
          : await call("cursor.position", {});
        // Scrolling over a link doesn't follow it, so the link check is switched off.
        await this.#checkPoint(point, "click", { clicks: false });
        await call("mouse.scroll", { x: point.x, y: point.y, ...scrollOf(item) });
        return {};
      }
      case "mouse_move":
        await call("mouse.move", this.#point(item.coordinate));
        return {};
      default: {
        const point = this.#point(item.coordinate);
        await this.#checkPoint(point, tierForClick(item.action));
        await call("mouse.click", { ...point, ...clickOf(item.action) });
        // Gives the app a moment to react before the next item, such as a screenshot, looks at it.
        await clock.sleep(SETTLE_MS);
        return {};
      }
    }
  }

  async #type({ text, replace }: ComputerActionItem): Promise<void> {
    if (!text) throw new ActionRefused("Nothing to type.");
    const { call, platform } = this.#deps;
    // Select-all leaves the old text selected, so the first typed piece takes its place. It is a
    // key press of its own and needs its own keyboard check.
    if (replace) {
      await this.#checkKeyboard();
      await call("key.press", { keys: selectAll(platform) });
    }
    // Another window may take the keyboard in the middle of a long text.
    for (const piece of typedPieces(text)) {
      // With pieces of 400 characters, a text of 1000 goes out as 400, 400 and 200, with three
      // checks. A refusal in between leaves the earlier pieces typed.
      await this.#checkKeyboard();
      await call("key.type", { text: piece });
    }
  }

  async #screenshot() {
    const { captures, control } = this.#deps;
    const display = await captures.display();
    const shot = await captures.whole(display, this.#policy, this.#size);
    control.sawDisplay(display);
    // Replaced only after the capture succeeded, so a failed one leaves the earlier coordinates
    // usable.
    this.#session.frame = { rect: shot.rect, width: shot.width, height: shot.height };
    return pictureOf(shot);
  }

  async #zoom(region: ComputerActionItem["region"]): Promise<Done> {
    const { frame } = this.#session;
    if (!frame || !region) {
      throw new ActionRefused("It needs a region of a screenshot taken before.");
    }
    const [x0, y0, x1, y1] = region;
    // The corners may come in either order: [300, 200, 100, 50] is read as 100, 50 to 300, 200.
    // The session's frame stays as it is, which is why the note says so.
    const from = screenPoint(frame, [Math.min(x0, x1), Math.min(y0, y1)]);
    const to = screenPoint(frame, [Math.max(x0, x1), Math.max(y0, y1)]);
    // A region without width or height still gets one screen unit, so the capture isn't asked for
    // an empty area.
    const size = { width: Math.max(1, to.x - from.x), height: Math.max(1, to.y - from.y) };
    const { captures } = this.#deps;
    const display = await captures.display();
    const shot = await captures.part(display, this.#policy, this.#size, { ...from, ...size });
    const note = "Coordinates still refer to the screenshot before.";
    return { note, screenshot: pictureOf(shot) };
  }

  /** Ends early with the hold. */
  async #wait(seconds: number): Promise<void> {
    const { clock } = this.#deps;
    // Capped at ten seconds: a duration of 30 waits 10. Sleeping in steps of at most 100 ms lets a
    // lost hold end the wait soon.
    const end = clock.now() + Math.min(seconds, 10) * 1000;
    while (this.#isHeld && clock.now() < end) {
      await clock.sleep(Math.min(100, end - clock.now()));
    }
  }

  /** Whether the agent may click what is under the point right now. */
  async #checkPoint(point: Point, needed: AppTier, { clicks = true } = {}): Promise<void> {
    const { app, link } = await this.#deps.call("inspect.point", point);
    if (!app) throw new ActionRefused("Nothing you may use is there.");
    const { id, name } = app;
    // Comes before the policy, so system apps stay refused whatever tier the policy would give
    // them.
    if (appCategory(id) === "system") {
      throw new ActionRefused(`${name} is part of the system or Velmora: never used.`);
    }
    const tier = this.#policy.tier(id);
    if (tier === null) {
      throw new ActionRefused(
        this.#policy.isFull
          ? `${name} is on the person's denied list: never used.`
          : `${name} is there, which you may not use.`,
      );
    }
    requireTier(app, tier, needed);
    if (clicks) requireNoLink(app, link);
    // The hold may have been lost while the helper was answering; throwing here keeps the input
    // from being sent.
    this.#requireHold();
  }

  /** Whether the agent may type in what has the keyboard right now. */
  async #checkKeyboard(): Promise<void> {
    const { call, control } = this.#deps;
    // Known without asking the helper, so it is tested first.
    if (control.isSecureInput) {
      throw new ActionRefused(
        "A password field has the keyboard (secure input is on): nothing is typed.",
      );
    }
    const { app, secure } = await call("inspect.focused", {});
    if (app && appCategory(app.id) === "system") {
      // Pressing cmd+tab works from here only under a full policy, because #act then skips this
      // check for it.
      const hint = this.#policy.isFull
        ? " Bring the app you need to the front first (OpenApp, or cmd+tab)."
        : "";
      throw new ActionRefused(
        `The keyboard goes to ${app.name}, part of the system or Velmora: never used.${hint}`,
      );
    }
    const tier = app && this.#policy.tier(app.id);
    if (!app || !tier) {
      const name = app?.name ?? "an app";
      throw new ActionRefused(`The keyboard goes to ${name}, which you may not use.`);
    }
    requireTyping(app, tier);
    requireNoPassword(secure);
    this.#requireHold();
  }

  get #isHeld(): boolean {
    // Compares identity: a newer hold makes this one count as lost, even though the computer is
    // held again.
    return this.#deps.control.hold === this.#hold;
  }

  #requireHold(): void {
    if (this.#isHeld) return;
    const lost = "You no longer have the mouse and keyboard.";
    throw new ActionRefused(this.#hold.isStopped ? TAKEN_BACK : lost);
  }

  #point(coordinate: ComputerActionItem["coordinate"]): Point {
    return screenPoint(this.#frame(), coordinate);
  }

  #frame(): ScreenFrame {
    const { frame } = this.#session;
    if (frame) return frame;
    throw new ActionRefused("Take a screenshot first: coordinates are its pixels.");
  }

  #describe({ x, y }: Point): string {
    const { frame } = this.#session;
    if (!frame) return `${x}, ${y} (screen points; take a screenshot for pixels)`;
    const { rect, width, height } = frame;
    // The reverse of screenPoint: with a frame 800 pixels wide over a rect 1600 wide starting at
    // 0, screen x 400 gives 200. A pointer outside the rect gives numbers outside the picture.
    const across = Math.round(((x - rect.x) * width) / rect.width);
    return `${across}, ${Math.round(((y - rect.y) * height) / rect.height)}`;
  }

  async #waitForPerson(): Promise<void> {
    const { clock, overlay } = this.#deps;
    const giveUpAt = clock.now() + LONGEST_WAIT_MS;
    // Polled every 150 ms: if the last input was 1000 ms ago, the wait ends after two sleeps, at
    // 1300 ms. Fresh input prolongs it, up to giveUpAt.
    const isBusy = () =>
      this.#isHeld && clock.now() - this.#hold.lastInput < BUSY_MS && clock.now() < giveUpAt;
    if (!isBusy()) return;
    overlay.paused(true);
    while (isBusy()) await clock.sleep(SETTLE_MS);
    overlay.paused(false);
  }

  /** The app in which the agent worked before the person had to answer something in ours. */
  async #bringBack(): Promise<void> {
    const { front } = this.#hold;
    // Cleared before anything can fail, so the app is brought back at most once.
    this.#hold.front = null;
    if (front === null || !this.#isHeld) return;
    const now = await this.#frontmost();
    // If an ordinary app is already in front, it is left there. A system app or an unknown one
    // gives way to the noted app.
    if (!this.#isHeld || (now && appCategory(now.id) !== "system")) return;
    // A failure here is ignored: the run continues, and the checks before input still decide what
    // may be used.
    await this.#deps.call("apps.open", { id: front, activate: true }).catch(() => {});
  }

  async #frontmost(): Promise<NamedApp | null> {
    // A failed call counts as "unknown" rather than ending the run.
    const answer = await this.#deps.call("apps.frontmost", {}).catch(() => null);
    return answer?.app ?? null;
  }
}
