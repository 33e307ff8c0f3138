/*
 * Draws a level's name and plays an animation each time the name changes, with the direction taken
 * from the ranks.
 */
import { type ReactNode, useState } from "react";
import { classNames } from "../../kit/class-names.ts";
import { reducedMotionClass } from "../../kit/motion-classes.ts";

export interface EffortLevelNameProps {
  name: string;
  rank: number;
  featured: boolean;
  children?: ReactNode;
}

/** A level's name, which comes in from the side on which the level lies. */
export function EffortLevelName({ name, rank, featured, children }: EffortLevelNameProps) {
  const [shown, setShown] = useState({ name, rank, from: "up" });
  // Setting state while rendering makes React start over before the stale direction is painted;
  // the name check ends the loop. Rank 1 to 3 gives "up", 3 to 1 "down", as does an equal rank.
  if (shown.name !== name) setShown({ name, rank, from: rank > shown.rank ? "up" : "down" });
  return (
    <span className="inline-flex items-center gap-1 overflow-hidden">
      <span
        key={name}
        className={classNames(
          "font-name",
          featured && "text-pro",
          shown.from === "up" ? "animate-level-up" : "animate-level-down",
          reducedMotionClass,
        )}
      >
        {name}
      </span>
      {children}
    </span>
  );
}
