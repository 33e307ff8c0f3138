/*
 * Finds a display and takes its picture through the helper, whole as a JPEG or a region of it as a
 * PNG. Both kinds go through one private method, which turns the policy into a filter of apps and
 * keeps our overlay out of the picture for as long as the helper works.
 */
import type { AppPolicy } from "../app-policy.ts";
import { helperMessage } from "../helper/helper-error.ts";
import type { CallHelper, HelperDisplay, HelperShot, ScreenRect } from "../helper/helper-types.ts";
import type { OverlayControl } from "../overlay/overlay-control.ts";

/** The largest picture that the session's model should get. */
export interface CaptureSize {
  readonly maxWidth: number;
  readonly maxHeight: number;
}

export const PICTURE = { format: "jpeg", quality: 0.8 } as const;

/** Pictures of whole displays, in which only what the agent may use is shown. */
export class ScreenCaptures {
  readonly #call: CallHelper;
  readonly #overlay: OverlayControl;

  constructor(call: CallHelper, overlay: OverlayControl) {
    this.#call = call;
    this.#overlay = overlay;
  }

  /** By its name or id; the primary one without either. */
  async display(asked?: string): Promise<HelperDisplay> {
    const { displays } = await this.#call("displays.list", {});
    // A blank name ends up as the empty string and counts as none, so it gives the primary
    // display.
    const wanted = asked?.trim().toLowerCase();
    const display = displays.find(({ id, name, primary }) =>
      wanted ? [id, name].some((text) => text.toLowerCase() === wanted) : primary,
    );
    if (display) return display;
    if (!wanted) throw new Error("No display.");
    const names = displays.map(({ name }) => name).join(", ");
    throw new Error(`No display called ${asked}: ${names}.`);
  }

  async whole(display: HelperDisplay, policy: AppPolicy, size: CaptureSize): Promise<HelperShot> {
    return await this.#capture(display, policy, { ...size, ...PICTURE });
  }

  /** A part at its full resolution. */
  async part(
    display: HelperDisplay,
    policy: AppPolicy,
    size: CaptureSize,
    region: ScreenRect,
  ): Promise<HelperShot> {
    return await this.#capture(display, policy, { ...size, format: "png", region });
  }

  async #capture(
    display: HelperDisplay,
    { isFull, denied, grants }: AppPolicy,
    how: CaptureSize & { readonly format: "jpeg" | "png"; readonly region?: ScreenRect },
  ): Promise<HelperShot> {
    // A full policy names what to leave out, a limited one only what to show, so an app in neither
    // list is visible under the first and missing under the second.
    const shown = isFull
      ? { exclude: denied.map(({ id }) => id) }
      : { apps: grants.map(({ app }) => app.id) };
    await this.#overlay.capturing?.(true);
    try {
      // The await matters: without it the overlay would return while the picture is still being
      // taken, and a failure would slip past the catch.
      return await this.#call("capture.display", { display: display.id, ...shown, ...how });
    } catch (error) {
      throw new Error(helperMessage(error), { cause: error });
    } finally {
      await this.#overlay.capturing?.(false);
    }
  }
}
