import { useState } from "react";
import { readStoredText, storeText } from "./stored-text.ts";
import { formatTime } from "./time-format.ts";

const DAY = 86_400_000;

/** When an allowance is full again: the time left, or on demand the time of the clock. */
export function resetText(resetsAt: number | null, now: number, exact = false): string {
  if (resetsAt === null) return "";
  const left = resetsAt - now;
  if (left <= 0) return "Resets soon";
  if (left < DAY && !exact) {
    const minutes = Math.max(1, Math.round(left / 60_000));
    const [hours, rest] = [Math.floor(minutes / 60), minutes % 60];
    const parts = [hours > 0 && `${hours} hr`, (rest > 0 || hours === 0) && `${rest} min`];
    return `Resets in ${parts.filter(Boolean).join(" ")}`;
  }
  const isToday = new Date(resetsAt).toDateString() === new Date(now).toDateString();
  return `Resets ${formatTime(resetsAt, { weekday: !isToday })}`;
}

const exactKey = "velmora.resetsExact";

/** Whether the person wants clock times, and how that is changed. */
export function useResetsExact(): [exact: boolean, flip: () => void] {
  const [exact, setExact] = useState(() => readStoredText(exactKey) === "1");
  const flip = () => {
    storeText(exactKey, exact ? null : "1");
    setExact(!exact);
  };
  return [exact, flip];
}
