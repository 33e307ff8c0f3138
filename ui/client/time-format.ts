import { desktopBridge } from "./platform.ts";

const DAY = 86_400_000;

/** Made once: a list of hundreds asks for its headings at each change. */
const shortDay = new Intl.DateTimeFormat(undefined, { month: "short", day: "numeric" });

/** The heading under which a time stands in lists that are grouped by date. */
export function dateBucket(time: number, now = Date.now()): string {
  const midnight = new Date(now).setHours(0, 0, 0, 0);
  if (time >= midnight) return "Today";
  if (time >= midnight - DAY) return "Yesterday";
  if (time >= midnight - 6 * DAY) return shortDay.format(time);
  return time >= midnight - 30 * DAY ? "Previous 30 days" : "Older";
}

const relativeUnits = [
  { below: 3_600, unit: "minute", seconds: 60 },
  { below: 86_400, unit: "hour", seconds: 3_600 },
  { below: 2_592_000, unit: "day", seconds: 86_400 },
  { below: 31_536_000, unit: "month", seconds: 2_592_000 },
  { below: Number.POSITIVE_INFINITY, unit: "year", seconds: 31_536_000 },
] as const;

const relativeFormat = new Intl.RelativeTimeFormat(undefined, { numeric: "auto" });

/** "3 hours ago", in the person's language. */
export function formatRelativeTime(time: number, now = Date.now()): string {
  const seconds = Math.round((time - now) / 1000);
  const distance = Math.abs(seconds);
  const scale = relativeUnits.find(({ below }) => distance < below);
  if (distance < 45 || !scale) return "just now";
  return relativeFormat.format(Math.round(seconds / scale.seconds), scale.unit);
}

/** What the home screen says first. */
export function greeting(name: string, date = new Date()): string {
  const hour = date.getHours();
  if (hour < 5) return "Hello, night owl";
  const part = hour < 12 ? "Morning" : hour < 18 ? "Afternoon" : "Evening";
  return name ? `${part}, ${name}` : `Good ${part.toLowerCase()}`;
}

export function formatDate(time: number): string {
  return new Date(time).toLocaleDateString(undefined, { dateStyle: "medium" });
}

export const formatDateTime = (time: number) =>
  new Date(time).toLocaleString(undefined, { dateStyle: "medium", timeStyle: "short" });

/** In the desktop app, clocks follow the system's 12 or 24 hours. */
export function formatTime(
  time: number,
  { weekday = false, hourCycle = desktopBridge?.hourCycle } = {},
): string {
  return new Date(time).toLocaleTimeString(undefined, {
    hour: "numeric",
    minute: "2-digit",
    ...(weekday ? { weekday: "short" } : {}),
    ...(hourCycle ? { hourCycle } : {}),
  });
}
