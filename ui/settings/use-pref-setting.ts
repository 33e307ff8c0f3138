import { usePrefs, useResetPref, useSetPref } from "../client/prefs-queries.ts";
import { useActionError } from "../client/use-action-error.ts";
import { getAtPath } from "../client/value-path.ts";
import type { SettingBinding } from "./setting-binding.ts";

/** One of the person's own preferences. The caller names the type that the path leads to. */
export function usePrefSetting<Value = unknown>(path: string[]): SettingBinding<Value | undefined> {
  const { prefs } = usePrefs();
  const { mutateAsync: setPref } = useSetPref();
  const { mutateAsync: resetPref } = useResetPref();
  const { error, run } = useActionError();
  const clear = () => run(() => resetPref(path));

  return {
    path,
    value: getAtPath(prefs, path) as Value | undefined,
    error,
    set: (value) => run(() => setPref({ path, value })),
    clear,
    reset: clear,
  };
}
