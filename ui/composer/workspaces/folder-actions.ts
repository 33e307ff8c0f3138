import { FolderOpen, GitBranchPlus } from "lucide-react";
import type { IconSource } from "../../kit/icon.tsx";
import type { Environment } from "./environments.ts";

interface FolderAction {
  readonly label: string;
  readonly icon: IconSource;
}

/** How a folder is added in each environment. Other computers offer theirs themselves. */
export const folderActions: Readonly<Record<Environment, FolderAction | undefined>> = {
  local: { label: "Open folder…", icon: FolderOpen },
  cloud: { label: "Open a repository…", icon: GitBranchPlus },
  remote: undefined,
  ssh: { label: "Browse remote folder…", icon: FolderOpen },
};
