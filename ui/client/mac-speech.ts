import { useQuery } from "@tanstack/react-query";
import { useSyncExternalStore } from "react";
import { createStore } from "zustand/vanilla";
import { desktopBridge } from "./platform.ts";

const ENGINE_KEY = "velmora.dictation.engine";

let answer: Promise<boolean> | undefined;

/** Whether this computer can write down speech by itself; it is asked once. */
export function macSpeechAvailable(): Promise<boolean> {
  answer ??= (async () => {
    try {
      return (await desktopBridge?.speech.available())?.available ?? false;
    } catch {
      return false;
    }
  })();
  return answer;
}

/** The same; undefined while it isn't known yet. */
export function useMacSpeechAvailable(): boolean | undefined {
  const hasBridge = Boolean(desktopBridge?.speech);
  const { data } = useQuery({
    queryKey: ["macSpeech"],
    queryFn: macSpeechAvailable,
    enabled: hasBridge,
    staleTime: Number.POSITIVE_INFINITY,
    retry: false,
  });
  return hasBridge ? data : false;
}

/** Whether dictation uses the app's speech model although the system has one. */
export function dictationEngineFlag(): boolean {
  try {
    return localStorage.getItem(ENGINE_KEY) === "velmora";
  } catch {
    return false;
  }
}

const flag = createStore(() => ({ isOn: dictationEngineFlag() }));

export function setDictationEngineFlag(isOn: boolean): void {
  try {
    if (isOn) localStorage.setItem(ENGINE_KEY, "velmora");
    else localStorage.removeItem(ENGINE_KEY);
  } catch {
    // A storage that refuses leaves the flag off.
  }
  flag.setState({ isOn: dictationEngineFlag() });
}

export const useDictationEngineFlag = () =>
  useSyncExternalStore(flag.subscribe, () => flag.getState().isOn);
