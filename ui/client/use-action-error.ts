import { useCallback, useState } from "react";
import { toast } from "sonner";
import { describeError } from "./describe-error.ts";

export interface ActionErrorOptions {
  /** Shows a failure as a notice instead of keeping it. */
  toast?: boolean;
  /** Called after every failure. */
  reload?: () => void;
}

/** Runs actions that may fail, and keeps the last failure's message until the next one starts. */
export function useActionError({ toast: asToast = false, reload }: ActionErrorOptions = {}) {
  const [error, setError] = useState<string | null>(null);

  const run = useCallback(
    async (action: () => unknown): Promise<boolean> => {
      setError(null);
      try {
        await action();
        return true;
      } catch (failure) {
        const { message } = describeError(failure);
        if (asToast) toast.error(message);
        else setError(message);
        reload?.();
        return false;
      }
    },
    [asToast, reload],
  );

  return { error, run };
}
