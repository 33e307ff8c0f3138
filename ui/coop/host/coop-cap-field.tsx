/*
 * Edits one cap as free text and hands it on when the field loses focus. While the field is in
 * use, `typed` holds the draft; otherwise the text comes from `value` through `capText`. Enter and
 * Escape both work by blurring, so `leave` is the one place that decides whether to save.
 */
import { useRef, useState } from "react";
import { toast } from "sonner";
import { TextInput } from "../../kit/text-input.tsx";
import { capText, readCap } from "./cap-text.ts";

export interface CoopCapFieldProps {
  label: string;
  before: string;
  after: string;
  value: number | null;
  integer?: boolean;
  onChange: (value: number | null) => void;
}

/** So much per guest and day; empty for no cap. Saved when the field is left. */
export function CoopCapField(props: CoopCapFieldProps) {
  const { label, before, after, value, integer = false, onChange } = props;
  const shown = capText(value, integer);
  const [typed, setTyped] = useState<string | null>(null);
  // A ref and not state, because `blur()` runs `leave` before another render could deliver a new
  // state value.
  const isCancelled = useRef(false);

  const leave = () => {
    setTyped(null);
    // `typed` is still this render's draft here, although the line above has already asked for
    // null.
    if (isCancelled.current || typed === null || typed.trim() === shown) return;
    // Null clears the cap while undefined rejects the text, so the check below must be against
    // undefined. In a dollar field "2.499" saves 2.5, an emptied field saves null, and "0" only
    // brings the toast.
    const cap = readCap(typed, integer);
    if (cap !== undefined) onChange(cap);
    else if (integer) toast.error("Enter a whole number of requests, or leave it empty.");
    else toast.error("Enter an amount in dollars, or leave it empty.");
  };

  return (
    <div className="flex items-center gap-1.5 text-secondary">
      {before}
      <TextInput
        aria-label={label}
        placeholder="No cap"
        inputMode={integer ? "numeric" : "decimal"}
        autoComplete="off"
        value={typed ?? shown}
        onFocus={() => {
          isCancelled.current = false;
          setTyped(shown);
        }}
        onChange={({ target }) => setTyped(target.value)}
        onBlur={leave}
        onKeyDown={(event) => {
          if (event.key !== "Enter" && event.key !== "Escape") return;
          // Escape would close the popover around it too.
          event.stopPropagation();
          // Must be set before `blur()`, or Escape would save the draft.
          isCancelled.current = event.key === "Escape";
          event.currentTarget.blur();
        }}
        className="h-7 w-18 text-center tabular-nums"
      />
      {after}
    </div>
  );
}
