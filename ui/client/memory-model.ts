import { useSyncExternalStore } from "react";
import { useModels } from "./model-queries.ts";
import { createSignal } from "./signal.ts";

const storageKey = "velmora.memoryModel";
const changed = createSignal();

function stored(): string | null {
  try {
    return sessionStorage.getItem(storageKey);
  } catch {
    return null;
  }
}
let chosen = stored();

function choose(ref: string | null): void {
  chosen = ref;
  try {
    if (ref === null) sessionStorage.removeItem(storageKey);
    else sessionStorage.setItem(storageKey, ref);
  } catch {
    // Without storage the choice lasts as long as the page.
  }
  changed.emit();
}

/** The model that changes the memory in this window; null leaves the choice to the server. */
export function useMemoryModel() {
  const ref = useSyncExternalStore(changed.on, () => chosen);
  const model = useModels().data?.find((one) => one.ref === ref && !one.hidden);
  return { model: model?.ref ?? null, label: model?.displayName ?? "Default", choose };
}
