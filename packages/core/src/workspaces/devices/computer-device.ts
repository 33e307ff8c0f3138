export interface ComputerChoice {
  /** The device that holds the session's folder. */
  readonly folderDevice: string | null;
  /** Where the person last wrote to this session from, and to any. */
  readonly lastInSession: string | undefined;
  readonly lastAnywhere: string | undefined;
  /** The person's linked devices, the longest connected first. */
  readonly devices: readonly string[];
}

/** Which computer serves a session's computer use; only those count that lend it. */
export function computerDeviceFor(
  { folderDevice, lastInSession, lastAnywhere, devices }: ComputerChoice,
  lends: (deviceId: string) => boolean,
): string | null {
  // Whoever works in a folder expects the apps beside it, never those of another computer.
  if (folderDevice !== null) return lends(folderDevice) ? folderDevice : null;
  const inOrder = [lastInSession, lastAnywhere, ...devices];
  return inOrder.find((device) => device !== undefined && lends(device)) ?? null;
}
