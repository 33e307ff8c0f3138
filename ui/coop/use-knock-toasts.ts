import type { CoopState } from "@velmora/protocol/coop";
import { useEffect, useEffectEvent, useRef } from "react";
import { toast } from "sonner";
import { knockToastId } from "../conversation/coop/coop-texts.ts";

export interface KnockReviewState {
  /** The popover shows the knocks already. */
  readonly isOpen: boolean;
  readonly open: () => void;
}

/** Tells once of each person who asks to be let in, until that is seen or answered. */
export function useKnockToasts(
  knocks: CoopState["knocking"],
  { isOpen, open }: KnockReviewState,
): void {
  const announced = useRef(new Set<string>());
  const announce = useEffectEvent(({ id, name, fingerprint }: CoopState["knocking"][number]) => {
    if (announced.current.has(id)) return;
    announced.current.add(id);
    toast(`${name} wants to join`, {
      id: knockToastId(id),
      description: fingerprint.join(" "),
      duration: 15_000,
      action: { label: "Review", onClick: open },
    });
  });
  useEffect(() => {
    for (const knock of knocks) announce(knock);
    const waiting = new Set(isOpen ? [] : knocks.map(({ id }) => id));
    for (const id of announced.current) if (!waiting.has(id)) toast.dismiss(knockToastId(id));
  }, [knocks, isOpen]);
}
