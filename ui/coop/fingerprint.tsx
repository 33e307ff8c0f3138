import { classNames } from "../kit/class-names.ts";

const sizes = { md: "text-[24px] leading-8", lg: "text-[32px] leading-10" };

export interface FingerprintProps {
  /** Four emoji, the same on both people's screens. */
  emoji: readonly string[];
  size?: keyof typeof sizes;
}

export function Fingerprint({ emoji, size = "md" }: FingerprintProps) {
  const text = emoji.join(" ");
  return (
    <p
      role="img"
      aria-label={`Fingerprint: ${text}`}
      // The spacing after the last one would push the row out of the middle.
      className={classNames("-mr-[0.2em] tracking-[0.2em]", sizes[size])}
    >
      {text}
    </p>
  );
}
