import { useEffect, useEffectEvent, useRef, useState } from "react";
import { queryClient } from "../../client/query-client.ts";
import { useActionError } from "../../client/use-action-error.ts";

interface OwnSignIn<Answer> {
  /** Of the status that tells how it gets on. */
  readonly queryKey: readonly string[];
  readonly start: () => Promise<Answer>;
  /** The service answered, and the person is still here. */
  readonly onStarted?: (answer: Answer) => void;
  readonly cancel: () => Promise<unknown>;
  /** It came to its end, so there is nothing left to cancel. */
  readonly isDone: boolean;
}

/** A sign-in that belongs to what shows it, and is cancelled when that goes away. */
export function useOwnSignIn<Answer>(signIn: OwnSignIn<Answer>) {
  const { queryKey, start, onStarted, cancel, isDone } = signIn;
  const [isStarting, setIsStarting] = useState(false);
  const { error, run } = useActionError();
  const isOpen = useRef(false);
  const isShown = useRef(false);

  const readStatus = () => queryClient.invalidateQueries({ queryKey });
  // One that can't be cancelled runs out by itself.
  const end = () => cancel().then(readStatus, readStatus);
  const leave = useEffectEvent(() => {
    if (isOpen.current && !isDone) void end();
  });
  useEffect(() => {
    isShown.current = true;
    return () => {
      isShown.current = false;
      leave();
    };
  }, []);

  const begin = async () => {
    if (isStarting) return;
    setIsStarting(true);
    isOpen.current = true;
    isOpen.current = await run(async () => {
      const answer = await start();
      // A cancellation that came before the service's answer had nothing to end yet.
      if (!isShown.current) return end();
      onStarted?.(answer);
      await readStatus();
    });
    setIsStarting(false);
  };
  return { isStarting, error, begin, run };
}
