/*
 * Shows a finished share code with a copy button and a countdown. The time left is worked out
 * again from the ticking clock at each render, and at zero the countdown gives way to an alert
 * that asks for a new code.
 */
import { useNowTicker } from "../../../../client/use-now-ticker.ts";
import { Button } from "../../../../kit/button.tsx";
import { CopyButton } from "../../../../kit/copy-button.tsx";
import { DialogClose, DialogFooter } from "../../../../kit/dialog.tsx";

interface ShareCodeProps {
  code: string;
  codeExpiresAt: number;
  /** Whom it is for. */
  label: string;
}

/** The code that was made; it works once, and not for long. */
export function ShareCode({ code, codeExpiresAt, label }: ShareCodeProps) {
  const now = useNowTicker(true);
  // Both times are in milliseconds. With 125,000 ms to go, left is 125 and the clock reads 2:05.
  // Rounding makes anything under half a second count as expired, and the lower bound of 0 keeps a
  // passed expiry from giving negative digits.
  const left = Math.max(0, Math.round((codeExpiresAt - now) / 1000));
  const clock = `${Math.floor(left / 60)}:${String(left % 60).padStart(2, "0")}`;
  return (
    <>
      <p>
        {`Send this code to ${label || "them"}. In their Velmora: Settings › Providers › Add provider › Redeem a share code.`}
      </p>
      <div className="mt-3 flex items-start gap-2 rounded-lg bg-fill-ghost-hover py-2.5 pr-2 pl-3.5">
        <output
          aria-label="Share code"
          className="min-w-0 flex-1 font-mono text-sm leading-6 break-all select-all"
        >
          {code}
        </output>
        <CopyButton text={code} label="Copy code" />
      </div>
      {left > 0 ? (
        <p role="timer" aria-live="polite" className="mt-2 text-sm text-muted tabular-nums">
          {`Works once, for ${clock} more.`}
        </p>
      ) : (
        <p role="alert" className="mt-2 text-sm text-danger-text">
          The code has expired unused. Make a new one.
        </p>
      )}
      <DialogFooter>
        <DialogClose render={<Button variant="primary">Done</Button>} />
      </DialogFooter>
    </>
  );
}
