/*
 * Turns the collected facts into a plain text of fixed order. Short values pass through the
 * `safe…` helpers, while the log and the last error, which are free text, go through
 * `scrubForReport`. Helpers that return a list of lines can return none, and so drop their line
 * without leaving a gap.
 */
import type { DiagnosticsFacts } from "./collect-diagnostics.ts";
import {
  formatAgo,
  formatProviderTypes,
  safeCount,
  safeLabel,
  safeRatio,
  safeVersion,
} from "./safe-values.ts";
import { scrubForReport } from "./scrub-for-report.ts";

const MODE_LABELS = {
  "desktop-local": "desktop app, running on this computer",
  "desktop-server": "desktop app, connected to a server",
  web: "web browser, connected to a server",
};
const PLATFORM_NAMES: Readonly<Record<string, string>> = {
  darwin: "macOS",
  win32: "Windows",
  linux: "Linux",
};

/** The facts as a text that people can read and paste wherever they ask for help. */
export function formatDiagnostics(facts: DiagnosticsFacts): string {
  const { now, features, screen, theme } = facts;
  // Cuts the milliseconds: "17:09:59.123Z" becomes "17:09:59Z".
  const time = new Date(now).toISOString().replace(/\.\d+Z$/, "Z");
  const { computerUse } = features;
  const lines = [
    "Velmora diagnostics",
    `Copied ${time}. Velmora sent this nowhere; it is only on your clipboard. Read it before you share it.`,
    "",
    `App: Velmora ${safeVersion(facts.appVersion)}${buildKind(facts)}`,
    `System: ${systemName(facts)}`,
    `Mode: ${MODE_LABELS[facts.mode]}`,
    ...serverLine(facts),
    ...engineLine(facts),
    `Screen: ${safeCount(screen.width)}x${safeCount(screen.height)} at ${safeRatio(screen.ratio)}x, ${theme} theme`,
    `Providers: ${safeCount(features.providers)}${formatProviderTypes(facts.providerTypes)}`,
    `Image providers: ${safeCount(features.imageProviders)}${formatProviderTypes(facts.imageProviderTypes)}`,
    `Connectors: ${safeCount(features.connectors)}`,
    `Computer use: ${computerUse === null ? "not available here" : computerUse ? "on" : "off"}`,
    "",
    ...lastErrorLines(facts),
    "",
    ...logLines(facts),
  ];
  return `${lines.join("\n")}\n`;
}

/**
 * Without knowing the kind of build nothing is said, not even the channel. An installed beta gives
 * " (installed build, beta channel)", with the leading space that the caller relies on.
 */
function buildKind({ packaged, channel }: DiagnosticsFacts): string {
  if (packaged === null) return "";
  const kind = packaged ? "installed build" : "development build";
  return ` (${kind}${channel === null ? "" : `, ${safeLabel(channel, 12)} channel`})`;
}

function systemName({ platform, arch }: DiagnosticsFacts): string {
  // Cleaned before the lookup, so a platform that has no entry in the table still prints as a safe
  // label.
  const name = safeLabel(platform, 16);
  const system = PLATFORM_NAMES[name] ?? name;
  return arch === null ? system : `${system} ${safeLabel(arch, 12)}`;
}

function serverLine({ mode, serverAddress, serverVersion }: DiagnosticsFacts): string[] {
  if (mode === "desktop-local") return [];
  const scheme = /^(https?):/i.exec(serverAddress ?? "")?.[1]?.toLowerCase();
  const version = serverVersion === null ? "" : `, version ${safeVersion(serverVersion)}`;
  return [`Server: ${scheme ? `${scheme}://server` : "server"}${version}`];
}

function engineLine({ shellVersion, engineVersion, browser }: DiagnosticsFacts): string[] {
  // One known version is enough for the desktop line, which then takes the place of the browser's.
  if (shellVersion || engineVersion)
    return [
      `Node.js ${safeVersion(shellVersion ?? "")}, Chrome ${safeVersion(engineVersion ?? "")}`,
    ];
  return browser ? [`Browser: ${safeLabel(browser)}`] : [];
}

function lastErrorLines(facts: DiagnosticsFacts): string[] {
  const { lastError, now } = facts;
  if (!lastError) return ["Last error: none since this window opened"];
  // The facts double as the scrubbing options, since they carry the private strings and the app
  // folders.
  const message = scrubForReport(lastError.message, facts);
  return [`Last error (${formatAgo(now - lastError.at)}):`, `  ${message || "(empty)"}`];
}

function logLines(facts: DiagnosticsFacts): string[] {
  // Null means a browser, while an empty list is a desktop log without lines and gets "Main log:
  // empty" below.
  if (!facts.log) {
    return [
      "Log: a browser keeps none. For a server, the operator can run `docker compose logs velmora` and share the lines around the time it happened.",
    ];
  }
  // The last 100 are taken before blank results are dropped, so the heading counts the lines that
  // are really printed, which may be fewer.
  const lines = facts.log
    .slice(-100)
    .map((line) => scrubForReport(line, facts))
    .filter((line) => line !== "");
  if (lines.length === 0) return ["Main log: empty"];
  return [`Main log (last ${lines.length} lines):`, ...lines.map((line) => `  ${line}`)];
}
