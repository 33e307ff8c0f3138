/** Where the app finds itself and keeps its files. */
export interface AppPaths {
  /** The shell's own state, apart from the backend's. */
  readonly userData: string;
  /** The system's folder for this app's logs. */
  readonly systemLogs: string;
  readonly home: string;
  readonly downloads: string;
  readonly desktop: string;
  /** What was installed with the app; the sources' folder in a development run. */
  readonly resources: string;
  readonly executable: string;
  /** An installed copy, not one that runs from its sources. */
  readonly isPackaged: boolean;
}
