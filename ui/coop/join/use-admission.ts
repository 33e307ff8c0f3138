/*
 * Learns the host's answer in two ways, by asking for the session's state on a timer and by
 * listening to session events. Both end in one `settle`, where the first answer wins and later
 * ones are dropped.
 */
import { useEffect, useEffectEvent } from "react";
import { rpcClient } from "../../client/rpc-client.ts";

const CHECK_EVERY_MS = 4000;

export interface AdmissionAnswers {
  readonly admitted: () => void;
  readonly declined: () => void;
}

/** While a session is given, waits for its host's answer, and tells it once. */
export function useAdmission(sessionId: string | null, answers: AdmissionAnswers): void {
  // Reads the newest `answers` when called, so a caller may pass a new object on each render
  // without restarting the timer and the listeners.
  const answered = useEffectEvent((answer: keyof AdmissionAnswers) => answers[answer]());
  useEffect(() => {
    if (sessionId === null) return;
    // Cleanup sets this too, so a call still under way when the session changes or the component
    // goes can't report any more.
    let isOver = false;
    const settle = (answer: keyof AdmissionAnswers) => {
      if (isOver) return;
      isOver = true;
      answered(answer);
    };
    const check = async () => {
      // A check that fails says nothing; the next one may.
      const state = await rpcClient.call("coop.state", { sessionId }).catch(() => null);
      if (state) settle("admitted");
    };
    const timer = setInterval(check, CHECK_EVERY_MS);
    const stops = [
      rpcClient.on("sessions.changed", ({ id }) => id === sessionId && void check()),
      rpcClient.on("sessions.removed", ({ id }) => id === sessionId && settle("declined")),
    ];
    return () => {
      isOver = true;
      clearInterval(timer);
      for (const stop of stops) stop();
    };
  }, [sessionId]);
}
