/*
 * Calls `lock.lock` when the latest known activity is at least `minutes` old. Input moves a
 * window's own clock, a broadcast channel passes the time on to the other windows, and a timer
 * compares that clock with the limit.
 */
import { useEffect } from "react";
import { rpcClient } from "./rpc-client.ts";

const ANNOUNCE_MS = 10_000;
/**
 * A lock can come this much after the limit: with one minute, the check that locks falls some 60
 * to 75 seconds after the last touch.
 */
const CHECK_MS = 15_000;
const activities = ["pointerdown", "pointermove", "keydown", "wheel", "touchstart"] as const;
/**
 * Capturing on the window hears events even when an element stops them from bubbling.
 */
const listening = { passive: true, capture: true } as const;

/** Locks the app once nobody has touched any of its windows for so many minutes; 0 is never. */
export function useAutoLock(minutes: number, active: boolean): void {
  useEffect(() => {
    if (active && minutes > 0) return watchActivity(minutes * 60_000);
  }, [minutes, active]);
}

function watchActivity(limit: number): () => void {
  const channel =
    typeof BroadcastChannel === "undefined" ? null : new BroadcastChannel("velmora-activity");
  let lastActivity = Date.now();
  let lastAnnounced = 0;

  const acted = () => {
    lastActivity = Date.now();
    // Pointer moves come in floods, so other windows hear of them at most once in `ANNOUNCE_MS`.
    if (lastActivity - lastAnnounced < ANNOUNCE_MS) return;
    lastAnnounced = lastActivity;
    channel?.postMessage(lastActivity);
  };
  const actedElsewhere = ({ data }: MessageEvent) => {
    if (typeof data === "number") lastActivity = Math.max(lastActivity, data);
  };
  const check = () => {
    if (Date.now() - lastActivity < limit) return;
    // The next check tries again.
    rpcClient.call("lock.lock", {}).catch(() => {});
  };

  channel?.addEventListener("message", actedElsewhere);
  for (const activity of activities) window.addEventListener(activity, acted, listening);
  const timer = setInterval(check, CHECK_MS);
  return () => {
    clearInterval(timer);
    for (const activity of activities) window.removeEventListener(activity, acted, listening);
    channel?.close();
  };
}
