/** What went wrong, told at once to screen readers too; nothing when nothing did. */
export function ErrorText({ message }: { message: string | null | undefined }) {
  if (!message) return null;
  return (
    <p role="alert" className="text-sm text-danger-text wrap-anywhere">
      {message}
    </p>
  );
}
