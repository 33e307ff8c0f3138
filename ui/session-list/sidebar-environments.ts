import type { SidebarEnvironment } from "@velmora/protocol/prefs";

export const sidebarEnvironmentLabels = {
  local: "Local",
  cloud: "Cloud",
  remote: "Remote Control",
  ssh: "SSH",
} as const satisfies Record<SidebarEnvironment, string>;

/** In the order in which they are shown and stored. */
export const sidebarEnvironments = ["local", "cloud", "remote", "ssh"] as const;

export function environmentsHint(chosen: readonly SidebarEnvironment[]): string {
  if (chosen.length === sidebarEnvironments.length) return "All";
  const [only] = chosen;
  return only && chosen.length === 1 ? sidebarEnvironmentLabels[only] : `${chosen.length} selected`;
}

/** The last one can't be taken away: the list would be empty for good. */
export function withEnvironment(
  chosen: readonly SidebarEnvironment[],
  environment: SidebarEnvironment,
  on: boolean,
): SidebarEnvironment[] {
  const next = sidebarEnvironments.filter((each) =>
    each === environment ? on : chosen.includes(each),
  );
  return next.length > 0 ? next : [environment];
}
