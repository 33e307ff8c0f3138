/*
 * Takes a picture of one granted app's window and makes that window the place where the session's
 * next actions go. The app is chosen first, then the helper is asked for the window, with a wait
 * while the app is still opening and one unhide if the app is hidden. The session's target, frame
 * and elements change together once there is a picture, so a failed call leaves the earlier ones
 * in force.
 */
import type { Clock } from "@velmora/core/clock";
import type { AppGrant } from "@velmora/protocol/computer";
import { windowOfApp } from "@velmora/protocol/tool-texts";
import type { AppPolicy } from "../app-policy.ts";
import {
  HelperError,
  HelperErrorCode,
  helperMessage,
  isHelperError,
} from "../helper/helper-error.ts";
import type { CallHelper, WindowShot } from "../helper/helper-types.ts";
import { matchApp } from "../installed-apps.ts";
import type { ComputerSession, ScreenElement } from "../session-state.ts";
import { type CaptureSize, PICTURE } from "./screen-captures.ts";

/** A new app may take so long to show its window. */
const OPEN_MS = 5000;
const RETRY_MS = 200;

export interface Screenshot {
  readonly data: string;
  readonly mime: string;
  readonly width: number;
  readonly height: number;
  /** What it shows. */
  readonly display: string;
  readonly note: string;
  readonly elements?: readonly ScreenElement[];
}

export interface WindowScreenshotDeps {
  readonly call: CallHelper;
  readonly clock: Pick<Clock, "now" | "sleep">;
}

/** Shows one allowed app's window, to which the session's next actions go. */
export async function windowScreenshot(
  { call, clock }: WindowScreenshotDeps,
  session: ComputerSession,
  policy: AppPolicy,
  asked: string | undefined,
  size: CaptureSize,
): Promise<Screenshot> {
  const { app } = appToShow(session, policy, asked);
  const capture = async (): Promise<WindowShot> => {
    for (;;) {
      try {
        const how = { ...size, ...PICTURE, elements: true } as const;
        return await call("window.capture", { app: app.id, ...how });
      } catch (error) {
        const { opened } = session;
        // The wait holds for the app that the session itself opened less than OPEN_MS ago. An
        // opening 4900 ms old still gets one more sleep and try; at 5000 ms the missing window is
        // thrown.
        const isOpening = opened?.id === app.id && clock.now() - opened.at < OPEN_MS;
        if (!isOpening || !isHelperError(error, HelperErrorCode.NoWindow)) throw error;
        await clock.sleep(RETRY_MS);
      }
    }
  };
  // Unhiding is tried once. If the second capture says "hidden" again, that error goes on to the
  // last catch and becomes the message.
  const shot = await capture()
    .catch(async (error: unknown) => {
      if (!(error instanceof HelperError) || error.data.reason !== "hidden") throw error;
      await call("apps.unhide", { ids: [app.id] });
      return await capture();
    })
    .catch((error: unknown) => {
      const message = isHelperError(error, HelperErrorCode.NoWindow)
        ? `${app.name} has no window open: open it with OpenApp first.`
        : helperMessage(error);
      throw new Error(message, { cause: error });
    });
  const { data, mime, width, height, rect, title } = shot;
  // Later calls without `asked` find this app again through the target.
  session.target = app.id;
  session.frame = {
    rect,
    width,
    height,
    window: { id: shot.window, app: app.id, name: app.name },
  };
  session.elements = screenElements(shot);
  return {
    data,
    mime,
    width,
    height,
    display: windowOfApp(app.name, title),
    note: "Only this window, as it is, even where others cover it. Your actions go to it; coordinates are pixels of this image.",
    ...(session.elements.length > 0 && { elements: session.elements }),
  };
}

function appToShow(
  session: ComputerSession,
  { grants }: AppPolicy,
  asked: string | undefined,
): AppGrant {
  const find = (id: string | undefined) => grants.find(({ app }) => app.id === id);
  // An empty string counts as no app named. A name that matches no granted app gives an undefined
  // id, which no grant has.
  if (asked) {
    const named = find(
      matchApp(
        grants.map(({ app }) => app),
        asked,
      )?.id,
    );
    if (!named) throw new Error(`You may not use ${asked}: ask with ComputerAccess first.`);
    return named;
  }
  // The app last shown comes first, if it is still granted; a sole grant needs no name. With
  // several grants and no target, the caller must choose.
  const working =
    find(session.target ?? undefined) ?? (grants.length === 1 ? grants[0] : undefined);
  if (working) return working;
  const names = grants.map(({ app }) => app.name).join(", ");
  throw new Error(
    `Say which app to look at: Screenshot with \`app\` (in the background you work in one app at a time). You may use ${names}.`,
  );
}

/** Those whose middle is in the picture. They keep their numbers, which may then have gaps. */
function screenElements({ elements = [], rect, width, height }: WindowShot): ScreenElement[] {
  // Numbers are given before the filter. With a window at x 100, y 0 of 2000 by 1000 and a picture
  // of 1000 by 500, a 20 by 20 button at 200, 100 has its middle at 210, 110 and lands on 55, 55.
  return elements
    .map(({ rect: own, role, name, value, disabled }, at) => ({
      n: at + 1,
      role,
      name,
      ...(value && { value }),
      x: Math.round(((own.x + own.width / 2 - rect.x) * width) / rect.width),
      y: Math.round(((own.y + own.height / 2 - rect.y) * height) / rect.height),
      ...(disabled && { disabled: true as const }),
    }))
    .filter(({ x, y }) => x >= 0 && y >= 0 && x < width && y < height);
}
