/*
 * Builds the choices of the comparison menu, in the order they are shown, with the branch names in
 * their labels.
 */
import type { DiffCompare } from "@velmora/protocol/workspace-view";

export interface CompareOption {
  readonly value: DiffCompare;
  readonly label: string;
  readonly description: string;
}

/** What the folder's files can be compared with; outside a repository, only with the session's start. */
export function compareOptions(
  isRepository: boolean,
  branch: string | null,
  defaultBranch: string | null | undefined,
): CompareOption[] {
  // On a detached head there is no branch name, so the labels say HEAD.
  const current = branch ?? "HEAD";
  const session: CompareOption = {
    value: "session",
    label: "Session start → working tree",
    description: "What this session’s edits changed",
  };
  if (!isRepository) return [session];
  // On `feature` with default `main` this gives four: head, staged, base and session. On `main`
  // itself, or before the default branch is known, base is left out.
  return [
    {
      value: "head",
      label: `${current} → working tree`,
      description: "Changes not committed yet",
    },
    { value: "staged", label: `${current} → staged`, description: "What the next commit takes" },
    ...(defaultBranch && defaultBranch !== branch
      ? ([
          {
            value: "base",
            label: `${defaultBranch} → working tree`,
            description: `Everything since this branch left ${defaultBranch}`,
          },
        ] as const)
      : []),
    session,
  ];
}
