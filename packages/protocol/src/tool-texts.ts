/**
 * The sentences by which tools tell a model how a call went. The transcript reads them back, to show a
 * command's exit code or a search's count instead of a wall of text. Each is written and read by what
 * stands here; conversations that are stored already hold them, so a change must keep reading the old.
 */

export const COMMAND_NO_OUTPUT = "(no output)";
export const COMMAND_TIMED_OUT = "Timed out";
export const exitCodeSentence = (code: number | null) => `Exit code ${code}.`;
export const EXIT_CODE_LINE = /^Exit code (-?\d+)\.$/m;

const IN_BACKGROUND = "Started in the background with ID ";
export const startedInBackground = (id: string) => `${IN_BACKGROUND}${id}.`;
export const BACKGROUND_ID = new RegExp(`${IN_BACKGROUND}(\\S+?)\\.`);

export const NO_FILES_FOUND = "No files found";
export const NO_MATCHES_FOUND = "No matches found";
export const filesFound = (files: number) => `Found ${files} files`;
export const FILES_FOUND = /^Found (\d+) files/;
export const matchingLines = (lines: number, files: number) =>
  `${lines} matching lines in ${files} files.`;
export const MATCHING_LINES = /(\d+) matching lines in (\d+) files/;

export const folderListed = (path: string) => `${path} is a directory:`;
export const folderEmpty = (path: string) => `${path} is an empty directory.`;
export const LISTING_CUT = "[Only the first";

export const FILE_CREATED = "Created";
export const FILE_UPDATED = "Updated";

export const NO_SEARCH_RESULTS = "No results";
export const searchedVia = (engine: string, results: number, cached: boolean) =>
  `(via ${engine} · ${results} result${results === 1 ? "" : "s"}${cached ? " · cached" : ""})`;
export const SEARCH_VIA_LINE = /^\(via (.+) · \d+ results?( · cached)?\)$/;
export const SEARCH_PUBLISHED = "Published: ";
export const SEARCH_SOURCE = "Source: ";
export const SEARCH_PAGE = "Page: ";

/** An error result of a sub-agent that begins so is no failure: somebody ended it. */
export const SUB_AGENT_STOPPED = "The sub-agent was stopped";

export type SentMessageKind = "another session" | "a sub-agent" | "the parent session";
const receivers = {
  "another session": "the session",
  "a sub-agent": "the sub-agent",
  "the parent session": "your parent session",
} as const;

export function sentSentence(kind: SentMessageKind, title: string, id: string): string {
  const idName = kind === "a sub-agent" ? "task" : "id";
  return `Sent to ${receivers[kind]} "${title}" (${idName} ${id}).`;
}

export interface SentMessage {
  readonly kind: SentMessageKind;
  readonly title: string;
  readonly id: string;
  /** When the receiver reads the message. */
  readonly status: string;
}

export function parseSendMessageResult(text: string): SentMessage | null {
  const shape =
    /^Sent to (the session|the sub-agent|your parent session) "(.*)" \((?:id|task) ([^\s)]+)\)\.\s*(.*)$/s;
  const [, receiver, title = "", id = "", status = ""] = shape.exec(text) ?? [];
  const kinds = Object.keys(receivers) as SentMessageKind[];
  const kind = kinds.find((name) => receivers[name] === receiver);
  return kind ? { kind, title, id, status: status.trim() } : null;
}

/** An app's window, as a screenshot names what it shows. */
export const windowOfApp = (app: string, title = "") => `${app}’s window${title && ` “${title}”`}`;
export const screenshotSentence = (display: string, width: number, height: number) =>
  `Screenshot of ${display}, ${width}×${height} pixels.`;

/** The app whose window a screenshot shows, empty for a whole screen; null where the text tells of none. */
export function screenshotApp(text: string): string | null {
  const display = /Screenshot of (.+?), \d+×\d+ pixels/.exec(text)?.[1];
  if (display === undefined) return null;
  return /^(.+?)’s window(?: “.*”)?$/.exec(display)?.[1] ?? "";
}

/** Which page an answer of the browser tool is about; it begins with this. */
export const tabSentence = (tab: number, title: string, url: string) =>
  `Tab ${tab} · ${title || "(untitled)"} · ${url}`;

/** Titles hold the same dots, but what follows them is no address. */
export const tabTitle = (text: string): string | null =>
  /^Tab \d+ · (.+?) · [a-z][a-z\d+.-]*:\S/i.exec(text)?.[1] ?? null;

/** What the person who looks over the agent's shoulder in a shared session says of an edit. */
export const navigatorNote = (name: string, text: string) =>
  `<navigator name="${name}">\n${text}\n</navigator>`;
export const NAVIGATOR_NOTES = /<navigator name="([^"]*)">\n?(.*?)\n?<\/navigator>/gs;

/** What a call answers that never began, since the person stopped the run. */
export const CALL_CANCELLED = "Cancelled before the tool ran.";
export const callFailed = (tool: string, reason: string) => `${tool} failed: ${reason}`;

/**
 * Ends of the media tools' failures. They tell the model what to do next, so people aren't shown them:
 * each stands at the end of what people do read.
 */
export const refusalIsFinal = (asked: "prompt" | "request") =>
  ` That is final: tell the person, and don't reword the ${asked} to get past it.`;
export const STOP_AND_TELL =
  " Stop here and tell the person; they can ask for more in their next message.";
export const ADMIN_CAN_CHANGE = " Tell the person; an admin can change it.";
export const TELL_THE_PERSON = " Tell the person.";

/** Begins the line that says why fewer pictures came back than were asked for. */
export const ONLY_THESE_CAME_BACK = "Only these came back: ";
