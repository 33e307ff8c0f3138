/*
 * Works out in which environment a new session starts, which folders to offer there and where an
 * empty one could be made. The environment comes from the first source that has an answer: the
 * folder the address names, a wish for no folder, the stored choice, then a guess. The folders and
 * the scratch host follow from it, and resolveFolderChoice makes the choice out of them. Only the
 * stored environment is state, and localStorage keeps a copy per mode.
 */
import type { WorkspaceSummary } from "@velmora/protocol/workspaces";
import { useState } from "react";
import { byLastUsed } from "../../client/by-last-used.ts";
import { pickWorkspace } from "../../client/pick-workspace.ts";
import { desktopBridge } from "../../client/platform.ts";
import { type FolderChoice, resolveFolderChoice } from "../../client/resolve-folder-choice.ts";
import { workspaceEnvironmentHere } from "../../client/workspace-environment.ts";
import { useWorkspaces } from "../../client/workspace-queries.ts";
import { type Environment, environmentLabels, useEnvironments } from "./environments.ts";

/** Stands for a folder's id where the person wants none. */
export const noFolder = "none";

type NewSessionMode = "code" | "work";
const storageKey = (mode: NewSessionMode) => `velmora.environment.${mode}`;

function storedEnvironment(mode: NewSessionMode): Environment | null {
  // Reading localStorage can throw, for example where the browser blocks storage; that counts as
  // nothing stored.
  try {
    const stored = localStorage.getItem(storageKey(mode));
    // Storage holds free text, so it is checked against the labels before it is taken for an
    // Environment.
    return stored && stored in environmentLabels ? (stored as Environment) : null;
  } catch {
    return null;
  }
}

export interface EnvironmentChoice {
  readonly environment: Environment;
  /** Those of the environment, without the empty ones that were made for sessions. */
  readonly folders: readonly WorkspaceSummary[];
  readonly choice: FolderChoice | undefined;
  /** Where an empty folder would be made, null being this computer; undefined where it can't. */
  readonly scratchHost: string | null | undefined;
  readonly choose: (environment: Environment) => void;
}

/** Where a new session will work: what the address says, what was chosen last, and what there is. */
export function useEnvironmentChoice(
  mode: NewSessionMode,
  workspace: string | undefined,
  host: string | undefined,
): EnvironmentChoice {
  const [stored, setStored] = useState(() => storedEnvironment(mode));
  const { offered, scratch } = useEnvironments();
  const { data: all = [] } = useWorkspaces();

  const named = all.find(({ id }) => id === workspace);
  // What was stored may not be on offer now. It is passed over but not erased, so it counts again
  // once it is offered.
  const remembered = stored && offered.includes(stored) ? stored : null;
  const environment =
    (named && workspaceEnvironmentHere(named)) ??
    environmentOfNoFolder(workspace, host, scratch) ??
    remembered ??
    usualEnvironment(all);

  // Scratch folders are still in this list: resolveFolderChoice gets them, and the first folder
  // can lend its host below. Only the returned `folders` leaves them out.
  const folders = byLastUsed(all.filter((one) => workspaceEnvironmentHere(one) === environment));
  let scratchHost: string | null | undefined;
  if (environment === "local" && scratch.here) scratchHost = null;
  // The address's host wins, then the named folder's, then that of the first folder. With none of
  // them the result must be undefined, as null would mean this computer.
  if (environment === "ssh" && scratch.ssh)
    scratchHost = host ?? named?.host ?? folders[0]?.host ?? undefined;

  return {
    environment,
    folders: folders.filter((folder) => !folder.scratch),
    choice: resolveFolderChoice(folders, workspace, scratchHost),
    scratchHost,
    choose: (next) => {
      // The state is set first, so the choice holds for now even where storing it fails.
      setStored(next);
      try {
        localStorage.setItem(storageKey(mode), next);
      } catch {
        // Only the next start forgets it.
      }
    },
  };
}

function environmentOfNoFolder(
  workspace: string | undefined,
  host: string | undefined,
  scratch: { here: boolean; ssh: boolean },
): Environment | undefined {
  if (workspace !== noFolder) return undefined;
  // With a host and scratch.ssh this gives ssh; with no host and scratch.here, local. Undefined
  // lets the next source decide.
  if (host) return scratch.ssh ? "ssh" : undefined;
  return scratch.here ? "local" : undefined;
}

function usualEnvironment(all: readonly WorkspaceSummary[]): Environment {
  // The desktop app starts out local. Elsewhere the folder that pickWorkspace gives decides, and
  // without one it is cloud.
  if (desktopBridge) return "local";
  const newest = pickWorkspace(all);
  return newest ? workspaceEnvironmentHere(newest) : "cloud";
}
