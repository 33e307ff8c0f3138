/*
 * Finds the clock's style from the system's settings: macOS preferences, the Windows registry, or
 * the locale variables elsewhere. Where only a locale is known, `Intl` supplies that locale's
 * custom.
 */
import type { RunProgram } from "../../runtime/run-program.ts";

export type HourCycle = "h12" | "h23";

export interface HourCycleSources {
  readonly platform: string;
  readonly run: RunProgram;
  readonly env: Readonly<Record<string, string | undefined>>;
}

/** Whether the system's clock counts to 12 or to 24; null when it doesn't say. */
export async function systemHourCycle(sources: HourCycleSources): Promise<HourCycle | null> {
  // The `await` in each return matters: without it, a rejected command would pass by this `catch`.
  try {
    if (sources.platform === "darwin") return await ofMac(sources);
    if (sources.platform === "win32") return await ofWindows(sources);
    return ofEnvironment(sources);
  } catch {
    return null;
  }
}

async function ofMac({ run }: HourCycleSources): Promise<HourCycle | null> {
  const preference = async (name: string) =>
    (await run("/usr/bin/defaults", ["read", "-g", name])).stdout.trim();
  // The forced settings are asked first because they overrule the locale's custom.
  if ((await preference("AppleICUForce24HourTime")) === "1") return "h23";
  if ((await preference("AppleICUForce12HourTime")) === "1") return "h12";
  // Like "en_DE", "zh-Hans_CN" or "ar_AE@calendar=gregorian".
  const [locale = ""] = (await preference("AppleLocale")).split("@", 1);
  // The last part is taken as the country, so `zh-Hans_CN` becomes `zh-CN` and the script is
  // dropped.
  const [language, ...rest] = locale.split(/[-_]/);
  const country = rest.at(-1);
  return language && country ? ofLocale(`${language}-${country}`) : null;
}

async function ofWindows({ run }: HourCycleSources): Promise<HourCycle | null> {
  const args = ["query", String.raw`HKCU\Control Panel\International`, "/v", "sShortTime"];
  const { stdout } = await run("reg", args, { timeoutMs: 3000 });
  const [, pattern = ""] = /sShortTime\s+REG_SZ\s+(.*)/.exec(stdout) ?? [];
  // Case decides: `HH:mm` gives `h23`, `h:mm tt` gives `h12`.
  if (pattern.includes("H")) return "h23";
  return pattern.includes("h") ? "h12" : null;
}

function ofEnvironment({ env }: HourCycleSources): HourCycle | null {
  // `||` also skips variables that are set but empty. `de_DE.UTF-8` is cut to `de_DE`.
  const [locale = ""] = (env.LC_ALL || env.LC_TIME || env.LANG || "").split(/[.@]/, 1);
  if (["", "C", "POSIX"].includes(locale)) return null;
  return ofLocale(locale.replace("_", "-"));
}

function ofLocale(tag: string): HourCycle | null {
  // Throws on a malformed tag, which the caller's `catch` turns into null.
  const { hourCycle } = new Intl.DateTimeFormat(tag, { hour: "numeric" }).resolvedOptions();
  if (!hourCycle) return null;
  return hourCycle === "h11" || hourCycle === "h12" ? "h12" : "h23";
}
