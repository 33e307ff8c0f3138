/** What GitHub tells of codespaces and repositories, and what is used of it. */
import type { CodespaceMachine, CodespaceSummary, GitHubRepo } from "@velmora/protocol/codespaces";
import { z } from "zod";

/**
 * Turns a date text into milliseconds since 1970. Null, missing and unreadable texts all end as
 * null, because `Date.parse` gives NaN for them and `NaN || null` is null.
 */
const Time = z
  .string()
  .nullish()
  .transform((text) => Date.parse(text ?? "") || null);

/**
 * Parsing drops the fields that aren't named here, so a field must be added to this schema before
 * `summary` can use it.
 */
export const Codespace = z.object({
  name: z.string(),
  display_name: z.string().nullish(),
  repository: z.object({ name: z.string(), full_name: z.string() }),
  state: z.string(),
  machine: z.object({ display_name: z.string() }).nullish(),
  idle_timeout_minutes: z.number().nullish(),
  last_used_at: Time,
});
export type Codespace = z.infer<typeof Codespace>;

export const CodespaceList = z.object({ codespaces: z.array(Codespace) });

/**
 * The renaming happens within the parse, so the result already holds `CodespaceMachine` values. A
 * machine that lacks one of the four fields fails the whole list.
 */
export const MachineList = z.object({
  machines: z.array(
    z
      .object({
        name: z.string(),
        display_name: z.string(),
        cpus: z.number(),
        memory_in_bytes: z.number(),
      })
      .transform(
        ({ name, display_name, cpus, memory_in_bytes }): CodespaceMachine => ({
          name,
          displayName: display_name,
          cpus,
          memoryBytes: memory_in_bytes,
        }),
      ),
  ),
});

/**
 * `archived` may be missing and then counts as false, so `repos` keeps such a repository.
 */
export const Repository = z.object({
  full_name: z.string(),
  private: z.boolean(),
  archived: z.boolean().default(false),
  default_branch: z.string(),
  pushed_at: Time,
});
export type Repository = z.infer<typeof Repository>;

export const toRepo = (repo: Repository): GitHubRepo => ({
  fullName: repo.full_name,
  private: repo.private,
  defaultBranch: repo.default_branch,
  pushedAt: repo.pushed_at,
});

/**
 * An empty display name falls back to the name as a missing one does, hence `||`; the machine and
 * the timeout become null only when they are missing, so a timeout of 0 stays 0.
 */
export const summary = (codespace: Codespace): CodespaceSummary => ({
  name: codespace.name,
  displayName: codespace.display_name || codespace.name,
  repo: codespace.repository.full_name,
  state: codespace.state,
  machine: codespace.machine?.display_name ?? null,
  idleTimeoutMinutes: codespace.idle_timeout_minutes ?? null,
  lastUsedAt: codespace.last_used_at,
  // There a codespace has its checkout.
  root: `/workspaces/${codespace.repository.name}`,
});
