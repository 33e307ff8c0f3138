/** Whether the system opens the app at login. Linux has none: an autostart entry does it there. */
export interface LoginItems {
  isOn(): Promise<boolean>;
  set(on: boolean): Promise<void>;
}
