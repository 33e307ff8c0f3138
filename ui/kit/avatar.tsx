/*
 * Shows a round picture, or a letter in its place, with an optional presence dot whose size
 * follows the avatar's.
 */
import { avatarSource } from "./avatar-source.ts";
import { classNames } from "./class-names.ts";

const sizes = {
  xs: "size-4 text-[9px]",
  sm: "size-5 text-[10px]",
  md: "size-6 text-xs",
};

export interface AvatarProps {
  name: string;
  avatar?: string | null;
  size?: keyof typeof sizes;
  /** Shown as a dot; absent where it doesn't matter. */
  online?: boolean | undefined;
}

/** A person's picture, or the first letter of their name. */
export function Avatar({ name, avatar, size = "sm", online }: AvatarProps) {
  // Null for a missing avatar or one in a form that `avatarSource` does not accept; both fall back
  // to the letter. The name is spread by code points, so a leading emoji is not cut in half, and a
  // blank name gives "?".
  const source = avatarSource(avatar);
  return (
    <span className={classNames("relative inline-block shrink-0", sizes[size])}>
      {source ? (
        <img src={source} alt="" className="size-full rounded-full object-cover" />
      ) : (
        <span
          aria-hidden
          className="grid size-full place-items-center rounded-full bg-accent font-semibold text-on-accent"
        >
          {[...name.trim()][0]?.toUpperCase() ?? "?"}
        </span>
      )}
      {online !== undefined && (
        <span
          className={classNames(
            "absolute right-0 bottom-0 rounded-full ring-2 ring-background",
            size === "xs" ? "size-1.5" : "size-2",
            online ? "bg-success" : "border border-stronger bg-background",
          )}
        />
      )}
    </span>
  );
}
