import { Avatar } from "../../kit/avatar.tsx";

export interface AuthorLineProps {
  name: string;
  avatar: string | null;
  detail?: string | undefined;
}

/** Who wrote a message of a shared session. */
export function AuthorLine({ name, avatar, detail }: AuthorLineProps) {
  return (
    <p className="flex max-w-[85%] items-center gap-1.5 text-sm text-muted">
      <Avatar name={name} avatar={avatar} size="xs" />
      <span className="truncate">{detail ? `${name} · ${detail}` : name}</span>
    </p>
  );
}
