import { progressAttributes } from "../../kit/fraction.ts";

/** A thin line along the lower edge of what is being made. */
export function MediaProgressBar({ fraction, label }: { fraction: number; label: string }) {
  const told = { ...progressAttributes(fraction), "aria-label": label };
  return (
    <div {...told} className="absolute inset-x-0 bottom-0 h-0.5 bg-progress-track">
      <div
        style={{ scale: `${fraction} 1` }}
        className="size-full origin-left bg-accent transition-[scale] duration-500 ease-linear"
      />
    </div>
  );
}
