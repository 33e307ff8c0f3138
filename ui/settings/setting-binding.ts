import type { SettingsPath } from "@velmora/protocol/settings";

/** One value that a row shows and changes. Its operations never throw: they tell whether they worked. */
export interface SettingBinding<Value = unknown> {
  readonly path: SettingsPath;
  readonly value: Value;
  /** The project's settings file that sets the value, over everybody's. */
  readonly origin?: "project" | "local";
  /** Why the last change failed, until the next one starts. */
  readonly error: string | null;
  set(value: unknown): Promise<boolean>;
  /** Goes back to the default. */
  clear(): Promise<boolean>;
  /** Takes the value out of the project's file that sets it. */
  reset(): Promise<boolean>;
}
