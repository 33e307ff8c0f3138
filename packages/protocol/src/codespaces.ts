import { z } from "zod";

export const CodespaceSummary = z.object({
  name: z.string(),
  displayName: z.string(),
  /** `owner/name`. */
  repo: z.string(),
  /** In GitHub's words; "Available" means ready to work in. */
  state: z.string(),
  machine: z.string().nullable(),
  idleTimeoutMinutes: z.number().nullable(),
  lastUsedAt: z.number().nullable(),
  /** The checkout's path inside the codespace. */
  root: z.string(),
});
export type CodespaceSummary = z.infer<typeof CodespaceSummary>;

export const GitHubRepo = z.object({
  /** `owner/name`. */
  fullName: z.string(),
  private: z.boolean(),
  defaultBranch: z.string(),
  pushedAt: z.number().nullable(),
});
export type GitHubRepo = z.infer<typeof GitHubRepo>;

/** A machine type on which a repository's codespaces can run. */
export const CodespaceMachine = z.object({
  name: z.string(),
  displayName: z.string(),
  cpus: z.number(),
  memoryBytes: z.number(),
});
export type CodespaceMachine = z.infer<typeof CodespaceMachine>;
