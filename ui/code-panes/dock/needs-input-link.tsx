/*
 * Draws a link that moves focus to the first element marked `data-ask`, and does nothing when
 * there is none.
 */
import { ChevronRight, CircleDot } from "lucide-react";
import { Icon } from "../../kit/icon.tsx";

/** Leads to the question that waits for the person. */
export function NeedsInputLink() {
  const show = () => {
    const question = document.querySelector<HTMLElement>("[data-ask]");
    // Focus alone would scroll too; here the next line does it, and only as far as needed.
    question?.focus({ preventScroll: true });
    question?.scrollIntoView({ block: "nearest" });
  };
  return (
    <button
      type="button"
      onClick={show}
      className="flex items-center gap-1.5 rounded-sm text-warning-text hover:underline"
    >
      <Icon icon={CircleDot} className="size-3.5" />
      Needs your input
      <Icon icon={ChevronRight} className="size-3.5" />
    </button>
  );
}
