import { useAppInfo } from "./app-info.ts";

/** Whether the server can use image and sound servers on people's own computers. */
export function usePersonalMediaAvailable(): boolean {
  const { data: info } = useAppInfo();
  return Boolean(info?.imageGeneration && info.deviceLink?.services.includes("ws"));
}
