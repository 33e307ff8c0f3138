/** Computer use: an agent that sees and operates apps on the person's desktop. */
import { z } from "zod";

/** The desktop's own backend among the keys of `ComputerSettings.always`; a server's key is its URL. */
export const THIS_COMPUTER = "local";

/** Version of the lines that the desktop and its native helper exchange. */
export const COMPUTER_PROTOCOL_VERSION = 1;

/** What the agent may do in an app: look, also click and scroll, everything. */
export const AppTier = z.enum(["view", "click", "full"]);
export type AppTier = z.infer<typeof AppTier>;

export const AppCategory = z.enum([
  "browser",
  "terminal",
  "ide",
  "mail",
  "messaging",
  "password-manager",
  "system",
  "other",
]);
export type AppCategory = z.infer<typeof AppCategory>;

export const ComputerApp = z.object({
  /** As its platform identifies it: bundle identifier, program file or desktop entry. */
  id: z.string().min(1).max(300),
  name: z.string().min(1).max(200),
});
export type ComputerApp = z.infer<typeof ComputerApp>;

export const AppGrant = z.object({ app: ComputerApp, tier: AppTier });
export type AppGrant = z.infer<typeof AppGrant>;

/** Inside one app's window, or with the person's mouse and keyboard. */
export const ComputerMode = z.enum(["background", "full"]);
export type ComputerMode = z.infer<typeof ComputerMode>;

export const ComputerSettings = z.object({
  enabled: z.boolean().default(false),
  mode: ComputerMode.default("background"),
  /** Apps hidden during full control are shown again at its end. */
  unhideOnFinish: z.boolean().default(true),
  /** Our own windows leave the display that the agent works on. */
  moveAway: z.boolean().default(true),
  /** Never used, whatever else is granted. */
  denied: z
    .array(ComputerApp)
    .max(500)
    .default(() => []),
  /** What the person allowed for good, by backend. */
  always: z.record(z.string().max(2048), z.array(AppGrant).max(500)).default(() => ({})),
});
export type ComputerSettings = z.infer<typeof ComputerSettings>;

export const ComputerStatus = z.object({
  available: z.boolean(),
  unavailableReason: z.string().optional(),
  platform: z.enum(["darwin", "win32", "linux"]),
  /** On Linux. Under Wayland only apps that run through XWayland can be used. */
  session: z.enum(["x11", "wayland"]).nullable().optional(),
  permissions: z.object({ accessibility: z.boolean(), screenRecording: z.boolean() }),
  /** The background mode works here. */
  background: z.boolean(),
  settings: ComputerSettings,
  /** The session that holds the mouse and keyboard. */
  control: z.object({ sessionId: z.string(), paused: z.boolean() }).nullable(),
});
export type ComputerStatus = z.infer<typeof ComputerStatus>;

export const ComputerActionKind = z.enum([
  "left_click",
  "right_click",
  "middle_click",
  "double_click",
  "triple_click",
  "mouse_move",
  "left_click_drag",
  "scroll",
  "type",
  "key",
  "wait",
  "screenshot",
  "zoom",
  "cursor_position",
]);
export type ComputerActionKind = z.infer<typeof ComputerActionKind>;

const pixel = z.int().min(0).max(20_000);
const corner = z.int().min(0);

/** x and y in pixels of the latest screenshot. */
export const Coordinate = z.tuple([pixel, pixel]);
export type Coordinate = z.infer<typeof Coordinate>;

export const ComputerActionItem = z.object({
  action: ComputerActionKind,
  /** For a drag, where it ends. */
  coordinate: Coordinate.optional(),
  start: Coordinate.optional(),
  /** What to type, or the keys to press, such as "cmd+s". */
  text: z.string().max(10_000).optional(),
  /** The typed text takes the place of what the field holds. */
  replace: z.boolean().optional(),
  direction: z.enum(["up", "down", "left", "right"]).optional(),
  /** Lines to scroll, or how often the keys are pressed. */
  amount: z.int().min(1).max(200).optional(),
  /** Seconds to wait. */
  duration: z.number().min(0).max(10).optional(),
  /** The corners x0, y0, x1, y1 of what to show at full resolution. */
  region: z.tuple([corner, corner, corner, corner]).optional(),
  summary: z.string().max(200).optional(),
  /** In the background mode: a control's number in the latest screenshot's list. */
  element: z.int().min(1).max(500).optional(),
});
export type ComputerActionItem = z.infer<typeof ComputerActionItem>;

/** An app as a permission card offers it. A tier of null means that it can't be allowed. */
export const PreparedApp = z.object({
  app: ComputerApp,
  category: AppCategory,
  /** Preselected on the card. */
  tier: AppTier.nullable(),
  maxTier: AppTier.nullable(),
  denied: z.boolean(),
  /** What it already has; null for nothing. */
  granted: AppTier.nullable(),
});
export type PreparedApp = z.infer<typeof PreparedApp>;
