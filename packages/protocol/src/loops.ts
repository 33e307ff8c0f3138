/** A loop sends one prompt into a session again and again while the session is idle. */
const SECOND = 1000;
const MINUTE = 60 * SECOND;
const HOUR = 60 * MINUTE;
const DAY = 24 * HOUR;

export const LOOP_DEFAULT_INTERVAL_MS = 10 * MINUTE;
/** The loop service raises a shorter interval to this. */
export const LOOP_MIN_INTERVAL_MS = MINUTE;
export const LOOP_MAX_INTERVAL_MS = DAY;
export const LOOP_MAX_RUNS = 500;
export const LOOP_MAX_AGE_MS = 7 * DAY;
export const LOOP_MAX_PER_SESSION = 5;
export const LOOP_MAX_PER_USER = 20;

export type LoopAction =
  | { readonly action: "list" }
  /** `target` is a loop's number or id; null stops all. */
  | { readonly action: "stop"; readonly target: string | null }
  | { readonly action: "start"; readonly intervalMs: number; readonly prompt: string }
  | { readonly action: "error"; readonly message: string };

/** Reads what stands after `/loop`. */
export function parseLoopCommand(argument: string): LoopAction {
  const text = argument.trim();
  if (text === "" || text.toLowerCase() === "list") return { action: "list" };
  const stop = /^stop(?:\s+(\S+))?$/i.exec(text);
  if (stop) return { action: "stop", target: stop[1] ?? null };

  const [first = ""] = text.split(/\s/, 1);
  const intervalMs = parseLoopInterval(first);
  if (intervalMs === null) {
    return { action: "start", intervalMs: LOOP_DEFAULT_INTERVAL_MS, prompt: text };
  }
  const prompt = text.slice(first.length).trim();
  const problem = problemOf(first, intervalMs, prompt);
  return problem ? { action: "error", message: problem } : { action: "start", intervalMs, prompt };
}

function problemOf(typed: string, intervalMs: number, prompt: string): string | null {
  if (prompt === "") {
    const every = formatInterval(intervalMs);
    return `Add what to send every ${every}, like “/loop ${typed} check the deploy”.`;
  }
  if (intervalMs === 0) return "The interval has to be longer than zero.";
  if (intervalMs > LOOP_MAX_INTERVAL_MS) {
    return `The longest interval is ${formatInterval(LOOP_MAX_INTERVAL_MS)}.`;
  }
  return null;
}

/** The milliseconds of a text like "1h30m"; null when it is no interval. */
export function parseLoopInterval(token: string): number | null {
  const match = /^(?:(\d+)d)?(?:(\d+)h)?(?:(\d+)m)?(?:(\d+)s)?$/i.exec(token);
  if (token === "" || !match) return null;
  const [, days = 0, hours = 0, minutes = 0, seconds = 0] = match;
  return (
    Number(days) * DAY + Number(hours) * HOUR + Number(minutes) * MINUTE + Number(seconds) * SECOND
  );
}

/** A duration like "1h 30m". */
export function formatInterval(milliseconds: number): string {
  let rest = Math.max(0, Math.round(milliseconds / SECOND)) * SECOND;
  const pieces: string[] = [];
  for (const [unit, length] of Object.entries({ d: DAY, h: HOUR, m: MINUTE, s: SECOND })) {
    const count = Math.floor(rest / length);
    rest -= count * length;
    if (count > 0) pieces.push(`${count}${unit}`);
  }
  return pieces.join(" ") || "0s";
}
