/** What finds, fetches and installs new versions of a packaged app, on systems where it can. */
export interface AppUpdater {
  /** Downloads what a check finds without being asked. */
  automaticDownload: boolean;
  /** Installs what it downloaded when the app quits. */
  installOnQuit: boolean;
  /** Fetches only what changed since the running version. */
  differentialDownload: boolean;
  /** Where it looks from now on, and what it sends with each request there. */
  setFeed(base: string, headers: Readonly<Record<string, string>>): void;
  /** Tells what it finds in events. Answers false when it can't update this copy at all. */
  check(): Promise<boolean>;
  /** Fetches the version that it found last, and checks its files against the feed's digests. */
  download(): Promise<void>;
  /** Quits, installs silently, and starts the new version. */
  install(): void;
  onEvent(listener: (event: UpdaterEvent) => void): () => void;
}

export type UpdaterEvent =
  | { readonly kind: "checking" }
  | { readonly kind: "available"; readonly update: UpdateInfo }
  | { readonly kind: "nothing newer" }
  | { readonly kind: "progress"; readonly percent: number }
  | { readonly kind: "downloaded"; readonly version: string }
  | { readonly kind: "failed"; readonly failure: UpdaterFailure };

export interface UpdateInfo {
  readonly version: string;
  readonly files: readonly UpdateFile[];
}

export interface UpdateFile {
  /** Absolute, or relative to the feed. */
  readonly url: string;
  /** In base64. */
  readonly sha512: string;
  readonly size: number;
}

export interface UpdaterFailure {
  readonly message: string;
  /** The feed has no list of versions for this system. */
  readonly noChannelFile?: boolean;
  /** The HTTP status of the failed request. */
  readonly status?: number;
}

/** Stands where no updater can be had: it finds nothing and says that it can't update this copy. */
export function inertUpdater(): AppUpdater {
  return {
    automaticDownload: false,
    installOnQuit: false,
    differentialDownload: false,
    setFeed: () => {},
    check: async () => false,
    download: async () => {},
    install: () => {},
    onEvent: () => () => {},
  };
}
