/*
 * Tells the admin how to pass on a temporary password, and offers it for copying. New accounts and
 * password resets both use it; the dialog around it is theirs.
 */
import { CopyField } from "./copy-field.tsx";

interface TemporaryPasswordNoteProps {
  user: { name: string; username: string };
  password: string;
}

export function TemporaryPasswordNote({ user, password }: TemporaryPasswordNoteProps) {
  return (
    <div className="flex flex-col gap-3">
      <p className="text-secondary">
        Give this to {user.name} privately. They sign in as{" "}
        <span className="font-mono text-sm">{user.username}</span> and choose their own password. It
        won’t be shown again.
      </p>
      <CopyField label="Temporary password" text={password} copyLabel="Copy password" />
    </div>
  );
}
