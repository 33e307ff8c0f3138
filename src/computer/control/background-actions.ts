/*
 * Sends an agent's clicks, keys and scrolling to the window of its session's latest screenshot.
 * `run` passes the list to `runActions`, which calls `#act` for one action at a time and ends at
 * the first failure. Except for waits and screenshots, each action looks up the window and the
 * app's tier again. Before input goes out, the helper is asked what is at the point or whether a
 * password field has the keyboard. The session carries the frame, the numbered elements and the
 * drawn pointer from one action to the next.
 */
import type { AppTier, ComputerActionItem } from "@velmora/protocol/computer";
import type { AppPolicy } from "../app-policy.ts";
import { HelperErrorCode, helperMessage, isHelperError } from "../helper/helper-error.ts";
import type { NamedApp, Point } from "../helper/helper-types.ts";
import type { CaptureSize } from "../screen/screen-captures.ts";
import { windowScreenshot } from "../screen/window-screenshot.ts";
import type { ComputerSession, ScreenFrame, WindowId } from "../session-state.ts";
import {
  ActionRefused,
  type ActionResult,
  clickOf,
  type Done,
  runActions,
  screenPoint,
  scrollOf,
  tierForClick,
} from "./action-result.ts";
import type { ActionDeps } from "./front-actions.ts";
import { isArithmetic, parseKeys, selectAll } from "./keys.ts";
import { requireNoLink, requireNoPassword, requireTier, requireTyping } from "./tier-texts.ts";

const SETTLE_MS = 150;

/** The window of the latest screenshot, to which the actions go. */
interface Target {
  readonly frame: ScreenFrame;
  readonly window: WindowId;
  readonly app: NamedApp;
  /**
   * Never null: `#target` refuses an app without a tier.
   */
  readonly tier: AppTier;
}

/** Actions inside one app's window, while the person goes on using the computer. */
export class BackgroundActions {
  readonly #deps: ActionDeps;
  readonly #session: ComputerSession;
  readonly #policy: AppPolicy;
  readonly #size: CaptureSize;

  constructor(deps: ActionDeps, session: ComputerSession, policy: AppPolicy, size: CaptureSize) {
    this.#deps = deps;
    this.#session = session;
    this.#policy = policy;
    this.#size = size;
  }

  async run(actions: readonly ComputerActionItem[]): Promise<ActionResult[]> {
    // After an Esc stop the helper refuses input until it is resumed. This does so only while
    // nobody holds the computer and no session is still marked as taken back; otherwise it returns
    // without a change. A failure here rejects the whole run and doesn't become the result of an
    // action.
    await this.#deps.control.reopen();
    return await runActions(actions, (action) => this.#act(action), describeFailure);
  }

  async #act(given: ComputerActionItem): Promise<Done> {
    const { clock } = this.#deps;
    if (given.action === "wait") {
      // In seconds, 1 when missing and at most 10: a duration of 0.5 sleeps 500 ms, and 30 sleeps
      // 10,000 ms.
      await clock.sleep(Math.min(given.duration ?? 1, 10) * 1000);
      return {};
    }
    // Handled before `#target`, which refuses when no window has been seen yet and tells the agent
    // to take exactly this screenshot.
    if (given.action === "screenshot") {
      const shot = await windowScreenshot(
        this.#deps,
        this.#session,
        this.#policy,
        undefined,
        this.#size,
      );
      const { data, mime, width, height } = shot;
      return { screenshot: { data, mime, width, height } };
    }
    const target = this.#target();
    const item = this.#withCoordinate(given);
    switch (item.action) {
      case "type":
        return await this.#type(target, item);
      case "key":
        // A text that counts as arithmetic is typed as characters, not parsed as a key
        // combination. It is trimmed again because the test was made on the trimmed text. The
        // spread keeps `coordinate` and `replace`, so typing honours them, whereas `#press`
        // ignores both.
        return isArithmetic(item.text?.trim() ?? "")
          ? await this.#type(target, { ...item, text: item.text?.trim() })
          : await this.#press(target, item);
      case "scroll":
        return await this.#scroll(target, item);
      // A note counts as done, so the rest of the list goes on. Dragging and zooming throw
      // instead, which ends the list, since later actions may build on them.
      case "mouse_move":
      case "cursor_position":
        return { note: "The pointer isn’t used in the background." };
      case "left_click_drag":
      case "zoom": {
        const what = item.action === "zoom" ? "Zooming" : "Dragging";
        throw new ActionRefused(
          `${what} needs Full control: ask with FullControl, or take a Screenshot instead.`,
        );
      }
      // Both have returned above. The cases remain so that the type in `default` narrows to the
      // clicks that `#click` accepts.
      case "wait":
      case "screenshot":
        return {};
      default: {
        const fronted = await this.#click(target, item.coordinate, item.action);
        return fronted ? { note: frontedText(target.app) } : {};
      }
    }
  }

  async #type(target: Target, item: ComputerActionItem): Promise<Done> {
    const { text, replace, coordinate } = item;
    // An empty text is refused too, before the click below can change anything.
    if (!text) throw new ActionRefused("Nothing to type.");
    const { call, platform } = this.#deps;
    const { window, app } = target;
    // A click that brought the app forward is only a note elsewhere, but here it is a refusal: the
    // text hasn't been typed, and the agent must not take it for done.
    if (coordinate && (await this.#click(target, coordinate, "left_click"))) {
      throw new ActionRefused(frontedText(app));
    }
    // Has to follow the click, which may have moved the keyboard into a password field.
    await this.#checkKeyboard(target);
    const isMac = platform === "darwin";
    // On macOS the helper replaces the content itself, told by a flag on `bg.type`. Elsewhere the
    // old content is selected by keys first, so that the typed text takes its place.
    if (replace && !isMac) await call("bg.key", { window, keys: selectAll(platform) });
    const how = replace && isMac ? ({ replace: true } as const) : {};
    const { fronted } = await call("bg.type", { window, text, ...how });
    this.#drawCursor(target);
    return fronted ? { note: frontedText(app) } : {};
  }

  async #press(target: Target, { text, amount }: ComputerActionItem): Promise<Done> {
    const keys = parseKeys(text);
    const { window, app } = target;
    await this.#checkKeyboard(target);
    // A missing amount and 0 both leave `repeat` out.
    const repeat = amount ? { repeat: amount } : {};
    const { fronted } = await this.#deps.call("bg.key", { window, keys, ...repeat });
    this.#drawCursor(target);
    return fronted ? { note: frontedText(app) } : {};
  }

  async #scroll(target: Target, item: ComputerActionItem): Promise<Done> {
    const { frame, window, app } = target;
    const { x, y, width, height } = frame.rect;
    // Without a coordinate it scrolls at the middle of the window: a rect at 100, 50 that is 800
    // by 600 gives 500, 350.
    const point = item.coordinate
      ? screenPoint(frame, item.coordinate)
      : { x: x + width / 2, y: y + height / 2 };
    await this.#checkPoint(target, point, "click");
    const { fronted } = await this.#deps.call("bg.scroll", { window, ...point, ...scrollOf(item) });
    this.#drawCursor(target, point);
    return fronted ? { note: frontedText(app) } : {};
  }

  /** Answers whether the app came to the front by it. */
  async #click(
    target: Target,
    coordinate: ComputerActionItem["coordinate"],
    action: Parameters<typeof clickOf>[0],
  ): Promise<boolean> {
    const { call, clock, platform } = this.#deps;
    const { frame, window } = target;
    // Turns a screenshot pixel into a screen position. With a rect that starts at x 100 and is 800
    // wide, shown 400 pixels wide, pixel 50 becomes 100 + 50 × 800 / 400 = 200.
    const point = screenPoint(frame, coordinate);
    await this.#checkPoint(target, point, tierForClick(action));
    const { fronted } = await call("bg.click", { window, ...point, ...clickOf(action) });
    this.#drawCursor(target, point, true);
    // Also delays the typing that follows a click in `#type`, so the app has a moment to react
    // first.
    if (platform !== "darwin") await clock.sleep(SETTLE_MS);
    return fronted === true;
  }

  /**
   * The tier comes first because it needs no call to the helper. If the inspection fails, the
   * error stops the action before any input is sent.
   */
  async #checkPoint({ window, app, tier }: Target, point: Point, needed: AppTier): Promise<void> {
    requireTier(app, tier, needed);
    requireNoLink(app, (await this.#deps.call("bg.inspect", { window, ...point })).link);
  }

  async #checkKeyboard({ window, app, tier }: Target): Promise<void> {
    requireTyping(app, tier);
    requireNoPassword((await this.#deps.call("bg.focused", { window })).secure);
  }

  #target(): Target {
    const { frame } = this.#session;
    // A frame can exist without a window; it is refused like a missing one, since there is nothing
    // to send the actions to.
    if (!frame?.window) {
      throw new ActionRefused(
        "Take a Screenshot of the app first: in the background your actions go to its window.",
      );
    }
    const { id, app, name } = frame.window;
    const tier = this.#policy.tier(app);
    if (tier === null) {
      throw new ActionRefused(`You may not use ${name}: ask with ComputerAccess first.`);
    }
    return { frame, window: id, app: { id: app, name }, tier };
  }

  /** A control of the latest screenshot may be named by its number. */
  #withCoordinate(item: ComputerActionItem): ComputerActionItem {
    // An element's number takes precedence over a coordinate given with it. A number that isn't in
    // the session's list is refused rather than falling back to that coordinate.
    if (item.element === undefined) return item;
    const element = this.#session.elements.find(({ n }) => n === item.element);
    if (element) return { ...item, coordinate: [element.x, element.y] };
    throw new ActionRefused(
      `The latest Screenshot has no element ${item.element}: take a new one.`,
    );
  }

  /** On macOS the person sees where the agent works. Nothing waits for the drawing. */
  #drawCursor({ window }: Target, point?: Point, isClick = false): void {
    const { call, platform } = this.#deps;
    if (platform !== "darwin") return;
    // A click or scroll stores its point. Typing has none, so it draws the stored pointer again,
    // and draws nothing if that belongs to another window.
    if (point) this.#session.pointer = { window, x: point.x, y: point.y };
    const { pointer } = this.#session;
    if (pointer?.window !== window) return;
    // The input has already gone out by now, so a failed drawing is dropped and can't turn a
    // finished action into a failed one.
    call("bg.cursor", { ...pointer, ...(isClick && { click: true }) }).catch(() => {});
  }
}

const frontedText = ({ name }: NamedApp) =>
  `That brought ${name} to the front, so it was sent behind the person's app again. In the background, avoid what makes an app come forward (a new tab or window): use the window you have.`;

/**
 * Gets the errors that aren't an `ActionRefused`, whose own message is used as it is. Two helper
 * codes also tell the agent what to try next.
 */
function describeFailure(error: unknown): string {
  if (isHelperError(error, HelperErrorCode.NotInBackground)) {
    return `${helperMessage(error)} This app may need Full control: ask with FullControl.`;
  }
  if (isHelperError(error, HelperErrorCode.NoWindow)) {
    return "The window is gone: take a Screenshot of the app again.";
  }
  return helperMessage(error);
}
