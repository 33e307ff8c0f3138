/*
 * Overlaps small avatars and dims those who are offline. People after the fourth are dropped
 * without a count, so the caller's order decides who shows; screen readers skip the whole stack.
 */
import { Avatar } from "./avatar.tsx";
import { classNames } from "./class-names.ts";

export interface AvatarStackProps {
  people: readonly { id: string; name: string; avatar: string | null; online: boolean }[];
}

/** Up to four people, one behind the other. */
export function AvatarStack({ people }: AvatarStackProps) {
  return (
    <span aria-hidden className="flex -space-x-1.5">
      {people.slice(0, 4).map(({ id, name, avatar, online }) => (
        <span key={id} className={classNames("flex", !online && "opacity-60")}>
          <Avatar name={name} avatar={avatar} online={online} />
        </span>
      ))}
    </span>
  );
}
