import { z } from "zod";
import { DictationLanguage } from "./dictation.ts";
import { TemporaryMode } from "./domain.ts";
import { PersonalConnector } from "./mcp.ts";
import { Personality } from "./personality.ts";
import { Mode, ModelOverride } from "./settings.ts";
import { ShortcutPrefs } from "./shortcuts.ts";
import { SshConnection } from "./ssh.ts";

export const SyntaxTheme = z.string().regex(/^[a-z0-9-]{1,64}$/, "Not a syntax theme id");
export type SyntaxTheme = z.infer<typeof SyntaxTheme>;

/** How a Code session's transcript opens; each further value expands more. */
export const TranscriptView = z.enum(["normal", "thinking", "verbose"]);
export type TranscriptView = z.infer<typeof TranscriptView>;

/** Where a session works: on this computer, in a codespace, on a linked device, on an SSH host. */
export const SidebarEnvironment = z.enum(["local", "cloud", "remote", "ssh"]);
export type SidebarEnvironment = z.infer<typeof SidebarEnvironment>;

export const SidebarView = z.object({
  status: z.enum(["active", "archived", "all"]).default("active"),
  environments: z.array(SidebarEnvironment).default(["local", "cloud", "remote", "ssh"]),
  groupBy: z.enum(["date", "folder", "state", "custom", "none"]).default("folder"),
  sortBy: z.enum(["name", "created", "activity"]).default("activity"),
  /** The person's own groups show even when they hold no session. */
  showEmptyGroups: z.boolean().default(false),
});
export type SidebarView = z.infer<typeof SidebarView>;

const Appearance = z.object({
  theme: z.enum(["system", "light", "dark"]).default("system"),
  chatFont: z.enum(["serif", "sans", "system", "dyslexic"]).default("serif"),
  interfaceFont: z.enum(["sans", "system", "dyslexic"]).default("sans"),
  textSize: z.enum(["s", "m", "l"]).default("m"),
  transcriptWidth: z.enum(["narrow", "medium", "wide"]).default("medium"),
  motion: z.enum(["system", "reduced"]).default("system"),
});

const CodeView = z.object({
  /** An installed font; empty for the app's own. It goes into a style rule between quotes. */
  font: z
    .string()
    .max(100)
    .regex(/^[^"\\\p{Cc}]*$/u, "Use the font’s name, without quotes")
    .default(""),
  syntaxTheme: z
    .object({
      light: SyntaxTheme.default("velmora-light"),
      dark: SyntaxTheme.default("velmora-dark"),
    })
    .prefault({}),
  transcriptView: TranscriptView.default("normal"),
  /** The message box proposes a likely next message. */
  suggestions: z.boolean().default(true),
  /** A finished reply goes on by itself while its to-do list makes progress. */
  permanentGoalMode: z.boolean().default(false),
  /** Permission cards for edits show the model's reason. */
  explainChanges: z.boolean().default(false),
});

export const PERSONAL_INSTRUCTIONS_MAX = 60_000;

const Personalization = z.object({
  instructions: z.string().max(20_000).default(""),
  responseStyle: z.enum(["default", "concise", "explanatory", "formal"]).default("default"),
  personality: Personality.prefault({}),
  /** The person's own instruction file; where a project's disagrees, this one wins. */
  velmoraMd: z.string().max(PERSONAL_INSTRUCTIONS_MAX).default(""),
});

/** Model refs. An absent one leaves the choice to the server. */
const PreferredModels = z.object({
  chat: z.string().optional(),
  work: z.string().optional(),
  code: z.string().optional(),
  image: z.string().optional(),
  video: z.string().optional(),
  speech: z.string().optional(),
  music: z.string().optional(),
  sound: z.string().optional(),
  /** The model picked in a conversation becomes the next one's. */
  rememberLast: z.boolean().optional(),
});

const AppVersion = z.string().max(40).nullable().default(null);

/**
 * One person's preferences. Only what the person chose is stored, so a default that changes later
 * reaches everyone who never chose otherwise.
 */
export const UserPrefs = z.object({
  appearance: Appearance.prefault({}),
  code: CodeView.prefault({}),
  sidebar: SidebarView.prefault({}),
  /** The person's sessions on a server may be used from their other browsers and devices. */
  remoteControl: z.boolean().default(true),
  thinking: z.boolean().default(true),
  language: z.string().default("en"),
  defaultMode: Mode.default("chat"),
  notifications: z
    .object({
      taskFinished: z.boolean().default(true),
      permissionNeeded: z.boolean().default(true),
    })
    .prefault({}),
  /** How the assistant addresses the person; blank for the account's display name. */
  callMe: z.string().max(80).default(""),
  personalization: Personalization.prefault({}),
  models: PreferredModels.prefault({}),
  /** By the ref of a model of the person's own providers. */
  personalModels: z.record(z.string(), ModelOverride.pick({ toolCalling: true })).default({}),
  /** Whether a chat reply that used the sandbox offers to go on in Cowork. */
  chat: z.object({ coworkOffer: z.boolean().default(true) }).prefault({}),
  /** Rules from "Always allow", on top of the system's. */
  permissions: z.object({ allow: z.array(z.string()).default([]) }).prefault({}),
  privacy: z
    .object({
      /** Conversations untouched for longer are deleted, except pinned ones; null keeps all. */
      historyRetentionDays: z.int().min(1).max(3650).nullable().default(null),
      temporaryChats: TemporaryMode.default("private"),
    })
    .prefault({}),
  /** The author of commits; an empty field leaves it to the repository's configuration. */
  git: z
    .object({
      authorName: z.string().max(200).default(""),
      authorEmail: z.string().max(320).default(""),
    })
    .prefault({}),
  memory: z
    .object({
      searchChats: z.boolean().default(true),
      generate: z.boolean().default(true),
      sensitive: z.boolean().default(false),
    })
    .prefault({}),
  ssh: z.object({ connections: z.array(SshConnection).default([]) }).prefault({}),
  /** The release notes last shown, and those before: an update may have skipped versions. */
  whatsNew: z.object({ seen: AppVersion, from: AppVersion }).prefault({}),
  shortcuts: ShortcutPrefs.prefault({}),
  /** Without the values of their variables and headers, which are secrets. */
  connectors: z.array(PersonalConnector).max(50).default([]),
  dictation: z
    .object({
      language: DictationLanguage.default("auto"),
      /** Holding the microphone button records until it is let go; a click toggles either way. */
      holdToRecord: z.boolean().default(true),
    })
    .prefault({}),
  /** Plugins switched on or off by the person, over the admin's choice. */
  plugins: z.object({ enabled: z.record(z.string(), z.boolean()).default({}) }).prefault({}),
});
export type UserPrefs = z.infer<typeof UserPrefs>;

export function defaultUserPrefs(): UserPrefs {
  return UserPrefs.parse({});
}
