/*
 * Runs an attempt and keeps its phase, result or error message as state, with a counter that tells
 * the latest try from older ones.
 */
import { useRef, useState } from "react";
import { describeError } from "../../client/describe-error.ts";

export type Trial<Result> =
  | { phase: "idle" | "running" }
  | { phase: "done"; result: Result }
  | { phase: "failed"; message: string };

/** Tries something out. An answer counts only until the next try, or until what was tried changes. */
export function useTrial<Result>() {
  const [trial, setTrial] = useState<Trial<Result>>({ phase: "idle" });
  // A ref, so that a run that is still waiting reads the newest number and not the one of its own
  // render.
  const current = useRef(0);

  const show = (next: Trial<Result>) => {
    current.current++;
    setTrial(next);
  };
  const run = async (attempt: () => Promise<Result>) => {
    show({ phase: "running" });
    // Read after show has counted up. If a second run starts, the first holds 1 while the counter
    // is 2, and its late answer is dropped. reset and fail count up too, so they also outdate a
    // running attempt.
    const mine = current.current;
    const outcome = await attempt().then(
      (result): Trial<Result> => ({ phase: "done", result }),
      (error): Trial<Result> => ({ phase: "failed", message: describeError(error).message }),
    );
    if (mine === current.current) setTrial(outcome);
  };
  return {
    trial,
    run,
    reset: () => show({ phase: "idle" }),
    fail: (message: string) => show({ phase: "failed", message }),
  };
}
