import { Avatar } from "../../kit/avatar.tsx";

export interface AuthorLineProps {
  name: string;
  avatar: string | null;
  /** This person, who is called "You". */
  me?: boolean | undefined;
  detail?: string | undefined;
}

/** Who wrote a message of a shared session. */
export function AuthorLine({ name, avatar, me, detail }: AuthorLineProps) {
  const shown = me ? "You" : name;
  return (
    <p className="flex max-w-[85%] items-center gap-1.5 text-sm text-muted">
      <Avatar name={name} avatar={avatar} size="xs" />
      <span className="truncate">{detail ? `${shown} · ${detail}` : shown}</span>
    </p>
  );
}
