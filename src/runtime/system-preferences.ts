/** What macOS and Windows know of the person's choices. Elsewhere nothing is set and nobody asks. */
export interface SystemPreferences {
  /** One of the person's defaults on macOS. */
  userDefault(name: string): Promise<boolean | undefined>;
  microphone(): Promise<"granted" | "denied" | "restricted" | "not-determined" | "unknown">;
  askForMicrophone(): Promise<boolean>;
  canAskForTouchId(): Promise<boolean>;
  /** Fails when the person refuses. */
  askForTouchId(reason: string): Promise<void>;
  askForAccessibility(): Promise<void>;
}
