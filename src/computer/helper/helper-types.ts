/** What the native helper is asked and what it answers, as far as the controller relies on it. */

export interface Point {
  /**
   * Mouse calls and inspect.point expect screen coordinates, so a pixel of a screenshot has to go
   * through screenPoint first.
   */
  readonly x: number;
  readonly y: number;
}

/** In the helper's screen coordinates: points, on Windows physical pixels. */
export interface ScreenRect extends Point {
  /**
   * In the same units as x and y, unlike the width of a shot, which counts picture pixels.
   */
  readonly width: number;
  readonly height: number;
}

/**
 * Is itself a rectangle, so a display can be passed wherever a ScreenRect is wanted.
 */
export interface HelperDisplay extends ScreenRect {
  readonly id: string;
  readonly name: string;
  readonly primary: boolean;
}

/**
 * Has the id and name of a NamedApp, so an entry of the list fits where one is expected.
 */
export interface HelperApp {
  readonly id: string;
  readonly name: string;
  readonly running: boolean;
  readonly hidden: boolean;
}

export interface NamedApp {
  /**
   * Decides the category, the tier and whether the front app has changed; FrontActions uses the
   * name just for messages.
   */
  readonly id: string;
  readonly name: string;
}

export interface HelperShot {
  /** In base64. */
  readonly data: string;
  readonly mime: string;
  /**
   * Can differ from the width of rect: 800 pixels over a rect 1600 wide means that one pixel
   * covers two screen units.
   */
  readonly width: number;
  readonly height: number;
  /** The part of the screen that it shows. */
  readonly rect: ScreenRect;
}

export interface HelperElement {
  readonly rect: ScreenRect;
  readonly role: string;
  readonly name: string;
  readonly value?: string;
  readonly disabled?: boolean;
}

export interface WindowShot extends HelperShot {
  readonly window: string | number;
  readonly title?: string;
  /**
   * Optional even though the window.capture request asks for elements, so a reader must cope
   * without them.
   */
  readonly elements?: readonly HelperElement[];
}

/** A link without a known address is an empty text. */
export interface PointAnswer {
  /**
   * Null makes #checkPoint refuse, whatever the policy says.
   */
  readonly app: NamedApp | null;
  readonly link: string | null;
}

export interface ShotFormat {
  readonly maxWidth: number;
  readonly maxHeight: number;
  readonly format: "jpeg" | "png";
  readonly quality?: number;
}

/**
 * Derived from the capture's answer, so the window it names can be handed back to the bg methods
 * unchanged.
 */
type WindowId = WindowShot["window"];
/**
 * Allows an empty object and nothing else, which is why such calls still pass {}.
 */
type Nothing = Readonly<Record<string, never>>;
/**
 * The names come lowercased from parseKeys or from selectAll, as in ["cmd", "a"].
 */
type Keys = { readonly keys: readonly string[]; readonly repeat?: number };
/**
 * One flat object with the point, so #act can spread the point and the result of clickOf into it.
 */
type Click = Point & {
  readonly button: "left" | "right" | "middle";
  readonly count: number;
  readonly modifiers: readonly string[];
};
/**
 * The place and the distance are separate: x and y say where to scroll, dx and dy how far.
 */
type Scroll = Point & { readonly dx: number; readonly dy: number };
/**
 * Adds the window to the parameters of the ordinary input, so a change to Click or Scroll applies
 * to both ways of working.
 */
type InWindow<Params> = Params & { readonly window: WindowId };
/** The app came to the front, and was sent behind the person's app again. */
type Fronted = { readonly fronted?: boolean };

/** Each method with its parameters and its answer. */
export interface HelperMethods {
  "permissions.status": [Nothing, { accessibility: boolean; screenRecording: boolean }];
  "permissions.request": [{ readonly kind: "accessibility" | "screenRecording" }, unknown];
  "displays.list": [Nothing, { readonly displays: readonly HelperDisplay[] }];
  "apps.list": [{ readonly installed: boolean }, { readonly apps: readonly HelperApp[] }];
  "apps.open": [{ readonly id: string; readonly activate: boolean }, unknown];
  "apps.hide": [{ readonly ids: readonly string[]; readonly display?: string }, unknown];
  "apps.unhide": [{ readonly ids: readonly string[] }, unknown];
  "apps.frontmost": [Nothing, { readonly app: NamedApp | null }];
  "apps.activate": [{ readonly pid: number }, unknown];
  "capture.display": [
    ShotFormat & {
      readonly display: string;
      readonly apps?: readonly string[];
      readonly exclude?: readonly string[];
      readonly region?: ScreenRect;
    },
    HelperShot,
  ];
  "window.capture": [ShotFormat & { readonly app: string; readonly elements: true }, WindowShot];
  "control.begin": [Nothing, unknown];
  "control.end": [Nothing, unknown];
  "control.resume": [Nothing, unknown];
  "input.releaseAll": [Nothing, unknown];
  "inspect.point": [Point, PointAnswer];
  "inspect.focused": [Nothing, { readonly app: NamedApp | null; readonly secure: boolean }];
  "cursor.position": [Nothing, Point];
  "key.press": [Keys, unknown];
  "key.type": [{ readonly text: string }, unknown];
  "mouse.click": [Click, unknown];
  "mouse.drag": [{ readonly from: Point; readonly to: Point; readonly button: "left" }, unknown];
  "mouse.scroll": [Scroll, unknown];
  "mouse.move": [Point, unknown];
  "bg.inspect": [InWindow<Point>, { readonly link: string | null }];
  "bg.focused": [{ readonly window: WindowId }, { readonly secure: boolean }];
  "bg.click": [InWindow<Click>, Fronted];
  "bg.type": [InWindow<{ readonly text: string; readonly replace?: true }>, Fronted];
  "bg.key": [InWindow<Keys>, Fronted];
  "bg.scroll": [InWindow<Scroll>, Fronted];
  "bg.cursor": [InWindow<Point & { readonly click?: true }>, unknown];
  "bg.cursorHide": [Nothing, unknown];
  "bg.end": [Nothing, unknown];
}

/**
 * Follows from the table above, so a new entry there is enough to make a method callable.
 */
export type HelperMethod = keyof HelperMethods;

/**
 * The method name picks the entry: index 0 types the parameters, index 1 the answer. So
 * "cursor.position" takes {} and gives a Point. This holds at compile time only; the table has to
 * agree with what the helper really sends.
 */
export type CallHelper = <Method extends HelperMethod>(
  method: Method,
  params: HelperMethods[Method][0],
) => Promise<HelperMethods[Method][1]>;
