import { useEffect, useState } from "react";

/** The time, read again every `interval` ms while `active`; otherwise no timer runs. */
export function useNowTicker(active: boolean, interval = 1000): number {
  const [now, setNow] = useState(() => Date.now());
  useEffect(() => {
    if (!active) return;
    setNow(Date.now());
    const timer = setInterval(() => setNow(Date.now()), interval);
    return () => clearInterval(timer);
  }, [active, interval]);
  return now;
}
