import { z } from "zod";
import { Mode, SettingsLayer } from "./settings.ts";

/** A folder in which sessions can work. */
export const WorkspaceSummary = z.object({
  id: z.string(),
  kind: z.enum(["local", "ssh", "codespace"]),
  /** The last segment of `root`. */
  name: z.string(),
  root: z.string(),
  /** The SSH host or the codespace's name. */
  host: z.string().nullable(),
  /** The linked computer that holds the folder. */
  deviceId: z.string().nullable(),
  /** Whether tools can run there right now. */
  available: z.boolean(),
  /** An empty folder made for one session; it isn't listed among the person's folders. */
  scratch: z.boolean(),
  /**
   * Whether the folder's own settings, instructions and skills count. Servers that leave it out
   * apply those of every folder, so it has no default.
   */
  trusted: z.boolean().optional(),
  lastUsedAt: z.number(),
});
export type WorkspaceSummary = z.infer<typeof WorkspaceSummary>;

/** Conversations with shared instructions and knowledge files. */
export const Project = z.object({
  id: z.string(),
  name: z.string(),
  description: z.string(),
  instructions: z.string(),
  pinnedAt: z.number().nullable(),
  createdAt: z.number(),
  updatedAt: z.number(),
});
export type Project = z.infer<typeof Project>;

export const FileRef = z.object({
  id: z.string(),
  name: z.string(),
  mime: z.string(),
  size: z.int().min(0),
  /** The hex SHA-256 of its bytes. */
  blob: z.string(),
  kind: z.enum(["upload", "generated", "output", "project"]),
  /** An estimate; null when no text can be taken from the file. */
  tokens: z.int().min(0).nullable(),
  createdAt: z.number(),
});
export type FileRef = z.infer<typeof FileRef>;

export const PROJECT_FILE_BUDGET_TOKENS = 60_000;

/** The project files that go into a prompt: each in turn that still fits, none cut or moved. */
export function projectFilesInPrompt(
  files: readonly FileRef[],
  budget = PROJECT_FILE_BUDGET_TOKENS,
): FileRef[] {
  let left = budget;
  return files.filter(({ tokens }) => {
    if (tokens === null || tokens > left) return false;
    left -= tokens;
    return true;
  });
}

export const ArtifactType = z.enum(["html", "react", "svg", "mermaid", "markdown", "code"]);
export type ArtifactType = z.infer<typeof ArtifactType>;

/** The longest state that an artifact's page may report. */
export const ARTIFACT_STATE_MAX = 20_000;

/** One version of an artifact, without its content. */
export const ArtifactSummary = z.object({
  id: z.string(),
  sessionId: z.string(),
  /** Its name within the session, by which the assistant refers to it. */
  identifier: z.string(),
  type: ArtifactType,
  title: z.string(),
  language: z.string().nullable(),
  version: z.int().min(1),
  /** How many there are; they are numbered from 1 without gaps. */
  versions: z.int().min(1),
  updatedAt: z.number(),
});
export type ArtifactSummary = z.infer<typeof ArtifactSummary>;

/** An artifact in the person's library across their conversations. */
export const ArtifactListItem = ArtifactSummary.extend({
  sessionTitle: z.string(),
  sessionMode: Mode,
});
export type ArtifactListItem = z.infer<typeof ArtifactListItem>;

export const ArtifactVersion = z.object({
  artifactId: z.string(),
  version: z.int().min(1),
  content: z.string(),
  messageId: z.string().nullable(),
  createdAt: z.number(),
});
export type ArtifactVersion = z.infer<typeof ArtifactVersion>;

/** The identifier of a file that is shown as an artifact: at most 64 of a-z, 0-9 and dashes. */
export function artifactIdForPath(path: string): string {
  const dashed = path.toLowerCase().replace(/[^a-z0-9]+/g, "-");
  return dashed.slice(-64).replace(/^-|-$/g, "") || "file";
}

/** A stored secret without its value, which never leaves the backend. */
export const SecretSummary = z.object({
  id: z.string(),
  label: z.string(),
  kind: z.enum(["api_key", "token", "mcp_oauth", "github", "oidc"]),
  masked: z.string(),
  /** The settings that refer to it, as dotted paths. */
  usedBy: z.array(z.string()),
  createdAt: z.number(),
  rotatedAt: z.number().nullable(),
  lastUsedAt: z.number().nullable(),
});
export type SecretSummary = z.infer<typeof SecretSummary>;

/** The system settings as a client receives them; people who aren't admins get a reduced copy. */
export const SettingsSnapshot = z.object({
  /** The settings in force, with every default filled in. */
  effective: z.unknown(),
  /** For each path that a project's settings file sets, the file that wins there. */
  origins: z.record(z.string(), SettingsLayer),
  projectRoot: z.string().nullable(),
  errors: z.array(z.object({ layer: SettingsLayer, message: z.string() })),
});
export type SettingsSnapshot = z.infer<typeof SettingsSnapshot>;
