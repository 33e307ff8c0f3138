/** A browser that one of the person's devices offers. */
export interface BrowserCandidate {
  readonly deviceId: string;
  /** A browser extension that is linked by itself, rather than a desktop app that relays some. */
  readonly direct: boolean;
  /** Sessions that are written from elsewhere may use it. */
  readonly remote: boolean;
  /** The installed extensions that it stands for. */
  readonly installIds: readonly string[];
  /** The desktop beside a direct extension. */
  readonly hostDeviceId?: string | undefined;
}

export interface BrowserChoice {
  /** The longest connected first. */
  readonly candidates: readonly BrowserCandidate[];
  /** The device of the browser that was chosen by name for the session. */
  readonly named: string | undefined;
  /** The device of the browser that the session used last. */
  readonly inSession: string | undefined;
  /** Where the person last wrote to the session from. */
  readonly ownDevice: string | undefined;
  /** The device of the browser that the person used last in any session. */
  readonly lastAnywhere: string | undefined;
}

/** The browsers that the session may use, each once, however many ways lead to it. */
export function usableBrowsers({ candidates, ownDevice }: BrowserChoice): BrowserCandidate[] {
  const linkedDirectly = new Set(
    candidates.filter(({ direct }) => direct).flatMap(({ installIds }) => installIds),
  );
  const isDouble = ({ direct, installIds }: BrowserCandidate) =>
    !direct && installIds.length > 0 && installIds.every((id) => linkedDirectly.has(id));
  return candidates.filter(
    (candidate) => !isDouble(candidate) && (candidate.remote || onDevice(candidate, ownDevice)),
  );
}

/** Whether the browser is that device, or runs beside its desktop app. */
export function onDevice(
  { deviceId, hostDeviceId }: BrowserCandidate,
  device: string | undefined,
): boolean {
  return device !== undefined && (deviceId === device || hostDeviceId === device);
}

export function browserDeviceFor(choice: BrowserChoice): string | null {
  const { candidates, named, inSession, ownDevice, lastAnywhere } = choice;
  const usable = usableBrowsers(choice);

  /** A desktop whose browser is linked directly by now stands for that browser. */
  const browserOf = (device: string | undefined) => {
    const relayed = candidates.find(({ deviceId, direct }) => deviceId === device && !direct);
    const sharesInstall = ({ direct, installIds }: BrowserCandidate) =>
      direct && installIds.some((id) => relayed?.installIds.includes(id));
    return usable.find(({ deviceId }) => deviceId === device) ?? usable.find(sharesInstall);
  };
  const hosted = ({ direct, hostDeviceId }: BrowserCandidate) =>
    direct && ownDevice !== undefined && hostDeviceId === ownDevice;

  const chosen =
    browserOf(named) ??
    browserOf(inSession) ??
    browserOf(ownDevice) ??
    usable.find(hosted) ??
    browserOf(lastAnywhere) ??
    usable[0];
  return chosen?.deviceId ?? null;
}
